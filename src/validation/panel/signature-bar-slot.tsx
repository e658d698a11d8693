/** Stands above every document, and fetches the code that checks signatures only for one that has any. */

import { latePart } from '../../ui/late-view.tsx';
import { hasByteRange } from '../../workspace/documents/file-marks.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';

const SignatureStatusBar = latePart(async () => (await import('./signature-status-bar.tsx')).SignatureStatusBar);

export function SignatureBarSlot({ doc }: DocumentProps) {
  return hasByteRange(doc.bytes) && <SignatureStatusBar doc={doc} />;
}

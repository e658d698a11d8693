/** Shown before a document goes out that still holds what people may take for gone. */

import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { Note } from '../../ui/controls/note.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { stayingTextWarnings } from './staying-text.ts';

export function StayingTextNotes({ doc: { bytes, password } }: DocumentProps) {
  const { value: warnings = [] } = useLoaded(
    (signal) => pdfDocumentCache(bytes, password).then((pdf) => stayingTextWarnings(pdf, signal)),
    [bytes, password],
  );
  return warnings.map((warning) => (
    <Note key={warning} tone="warn">
      {warning}
    </Note>
  ));
}

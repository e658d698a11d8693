/** The dialog for a kind of page marks. */

import type { PageMarkKind } from '../mark-tables.ts';
import { BatesDialog } from './bates-dialog.tsx';
import type { MarkDialogProps } from './mark-dialog-frame.tsx';
import { WatermarkDialog } from './watermark-dialog.tsx';

/**
 * Every kind but watermark opens the Bates dialog, so a further kind would land there too unless
 * it gets its own branch.
 */
export function PageMarkDialog({ kind, ...props }: MarkDialogProps & { kind: PageMarkKind }) {
  return kind === 'watermark' ? <WatermarkDialog {...props} /> : <BatesDialog {...props} />;
}

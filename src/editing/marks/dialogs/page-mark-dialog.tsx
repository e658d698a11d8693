/** The dialog for a kind of page marks. */

import type { PageMarkKind } from '../mark-tables.ts';
import { BatesDialog } from './bates-dialog.tsx';
import { HeaderFooterDialog } from './header-footer-dialog.tsx';
import type { MarkDialogProps } from './mark-dialog-frame.tsx';
import { WatermarkDialog } from './watermark-dialog.tsx';

export function PageMarkDialog({ kind, ...props }: MarkDialogProps & { kind: PageMarkKind }) {
  if (kind === 'watermark') return <WatermarkDialog {...props} />;
  if (kind === 'bates') return <BatesDialog {...props} />;
  return <HeaderFooterDialog {...props} numbersOnly={kind === 'pageNumbers'} />;
}

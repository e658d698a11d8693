/** Tells of what people may take for gone and what goes along with pages that leave their document. */

import type { PDFPage } from '@cantoo/pdf-lib';
import { pageAnnots } from '../pdf/annotations/annotation-look.ts';
import { hasName } from '../pdf/objects/dict-entries.ts';
import { croppedWarning } from '../protection/sanitising/cropped-text.ts';
import { MARKED_TEXT_WARNING } from '../protection/sanitising/staying-text.ts';
import { notify } from '../ui/notify.ts';

const isMarked = (page: PDFPage) => pageAnnots(page).some((annot) => hasName(annot, 'Subtype', 'Redact'));

/** Empty for pages without marks. */
export const markedNote = (going: readonly PDFPage[]) => (going.some(isMarked) ? MARKED_TEXT_WARNING : '');

/** Looking at scans takes a while, for which no task needs to wait. */
export async function noteStayingText(going: readonly PDFPage[]): Promise<void> {
  const marked = markedNote(going);
  if (marked) notify.info(marked);
  const cropped = await croppedWarning(going).catch(() => undefined);
  if (cropped) notify.info(cropped);
}

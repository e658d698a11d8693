/** Page numbers that were written onto the pages don't change when pages are deleted. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { pageNumberTexts } from '../editing/marks/earlier-marks.ts';

/** As in "Seite 3 von 8". The total can be missing. */
function numberOn(doc: PDFDocument, index: number): [number: number, total?: number] | undefined {
  if (index < 0 || index >= doc.getPageCount()) return undefined;
  const [text] = pageNumberTexts(doc, index);
  const [number, total] = text?.match(/\d+/g)?.map(Number) ?? [];
  return number === undefined ? undefined : [number, total];
}

/** Call it when the pages are gone. `deleted` are the indices they had. */
export function pageNumbersNote(doc: PDFDocument, deleted: readonly number[]): string {
  const gap = Math.min(...deleted);
  // A few pages tell it, and a long document isn't read for them.
  const [above, below, last] = [gap - 1, gap, doc.getPageCount() - 1].map((index) => numberOn(doc, index));
  // A title page without a number may not have been counted, and the next part may begin anew.
  const isSkipped = below !== undefined && (gap === 0 || above !== undefined) && below[0] > (above?.[0] ?? 0) + 1;
  const isCut = above !== undefined && (below === undefined || below[0] <= above[0]);
  const isWrong =
    isSkipped || [isCut ? above : undefined, last].some((end) => end?.[1] !== undefined && end[0] !== end[1]);
  return isWrong ? ' Die Seitenzahlen zählen sie noch mit: Erneuere sie unter „Bearbeiten“, „Seitenzahlen“.' : '';
}

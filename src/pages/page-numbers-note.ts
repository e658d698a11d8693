/** Page numbers that were written onto the pages don't change when pages are deleted. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { pageNumberTexts } from '../editing/marks/earlier-marks.ts';

const HAS_TOTAL = /\d\s*(?:von|of|\/)\s*\d/i;

/** Call it when the pages are gone. `deleted` are the indices they had. */
export function pageNumbersNote(doc: PDFDocument, deleted: readonly number[]): string {
  const gap = Math.min(...deleted);
  const last = doc.getPageCount() - 1;
  // Numbers stand on nearly all pages: a few tell it, and a long document isn't read for them.
  const looked = [...new Set([gap - 1, gap, gap + 1, last])].filter((index) => index >= 0 && index <= last);
  const isWrong = looked.some((index) =>
    pageNumberTexts(doc, index).some((text) => index >= gap || HAS_TOTAL.test(text)),
  );
  return isWrong ? ' Die Seitenzahlen zählen sie noch mit: Erneuere sie unter „Bearbeiten“, „Seitenzahlen“.' : '';
}

/**
 * How large a page is printed since it was brought to another paper. A scale that is written on it doesn't hold there
 * any more, and whoever measures must know.
 */

import { type PDFDocument, PDFNumber, type PDFPage } from '@cantoo/pdf-lib';
import { numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';

const PRINTED_SIZE = 'PVPrinted';

/** 0.5 when all lengths are half as long as they were at first. */
const printedSize = ({ node }: PDFPage): number => numberAt(node, PRINTED_SIZE) || 1;

/** For each page. */
export const printedSizes = (doc: PDFDocument): number[] => doc.getPages().map(printedSize);

/** `times`: how many times as long its lengths have become. */
export function notePrintedSize(page: PDFPage, times: number): void {
  const size = printedSize(page) * times;
  if (Math.abs(size - 1) < 0.001) page.node.delete(pdfName(PRINTED_SIZE));
  else page.node.set(pdfName(PRINTED_SIZE), PDFNumber.of(Number(size.toFixed(6))));
}

/** A report of 50 pages: a coloured head, running text and a ruled table on each. */

import { PDFDocument, rgb, StandardFonts } from '@cantoo/pdf-lib';

/**
 * One-based numbers, 1 to 50. The report's loop and the export both take their pages from here, so
 * they can't disagree about the count.
 */
export const PAGE_NUMBERS = Array.from({ length: 50 }, (_, index) => index + 1);
const LINE = 'Der Vertrag regelt die Lieferung von Waren und Leistungen zwischen den Parteien.';

export async function reportDocument({ withText } = { withText: true }): Promise<Uint8Array> {
  const doc = await PDFDocument.create({ updateMetadata: false });
  const font = doc.embedStandardFont(StandardFonts.Helvetica);
  for (const number of PAGE_NUMBERS) {
    const page = doc.addPage();
    // Without text the && stops before drawText, so the rectangle and the rules are still drawn at
    // the same places.
    const write = (text: string, x: number, y: number) =>
      withText && page.drawText(text, { font, size: 10, lineHeight: 15, x, y });
    page.drawRectangle({ x: 50, y: 790, width: 495, height: 24, color: rgb(0.2, 0.3, 0.9) });
    // 30 lines with a lead of 15 go from 760 down to 325, which keeps them above the table's first
    // row at 290.
    write(Array.from({ length: 30 }, (_, line) => `${number}.${line + 1} ${LINE}`).join('\n'), 50, 760);
    for (let row = 0; row < 12; row++) {
      const y = 290 - 18 * row;
      page.drawLine({ start: { x: 50, y: y - 5 }, end: { x: 545, y: y - 5 } });
      // Page 2, row 3, column 1 gives 2 * (3 + 1 + 7), so "22,50 €" at x 180.
      for (const column of [0, 1, 2, 3]) write(`${number * (row + column + 7)},50 €`, 55 + 125 * column, y);
    }
  }
  return doc.save();
}

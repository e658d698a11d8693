/** A document full of text. */

import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib';

const LINE = 'Der Vertrag regelt die Lieferung von Waren und Leistungen zwischen den Parteien.';

/**
 * Callers that name no count get 300 pages.
 */
export async function longDocument(pages = 300): Promise<Uint8Array> {
  const doc = await PDFDocument.create({ updateMetadata: false });
  const font = doc.embedStandardFont(StandardFonts.Helvetica);
  for (let number = 1; number <= pages; number++) {
    const lines = Array.from({ length: 48 }, (_, index) => `${number}.${index + 1} ${LINE}`);
    // 48 lines with a lead of 15 go from 780 down to 75, so the text fills the page without
    // running off it.
    doc.addPage().drawText(lines.join('\n'), { font, size: 10, lineHeight: 15, x: 50, y: 780 });
  }
  return doc.save();
}

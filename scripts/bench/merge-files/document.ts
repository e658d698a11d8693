/** A generated report: text on every page, and a logo that all pages share. */

import { drawObject, ParseSpeeds, PDFDocument, StandardFonts } from '@cantoo/pdf-lib';

export const BARE_LOAD = { parseSpeed: ParseSpeeds.Fastest, updateMetadata: false };
export const BARE_SAVE = { objectsPerTick: ParseSpeeds.Fastest };

export async function report(pageCount: number): Promise<Uint8Array> {
  const doc = await PDFDocument.create();
  const font = doc.embedStandardFont(StandardFonts.Helvetica);
  // Registered once in the document. Each page's resources refer to this same object, so a merge
  // has something shared to carry over.
  const logo = doc.context.register(
    doc.context.stream('40 800 80 20 re f', { Subtype: 'Form', BBox: [0, 0, 595, 842] }),
  );
  for (let number = 1; number <= pageCount; number++) {
    const page = doc.addPage();
    // Page 1 takes the sine of 45 to 89, page 2 of 90 to 134, so no two lines of a report share a
    // number.
    const lines = Array.from(
      { length: 45 },
      (_, line) => `Seite ${number}, Posten ${line}: ${Math.sin(number * 45 + line)} Euro laut Beleg`,
    );
    page.drawText(lines.join('\n'), { font, size: 11, lineHeight: 16, x: 50, y: 780 });
    page.pushOperators(drawObject(page.node.newXObject('Logo', logo)));
  }
  return doc.save(BARE_SAVE);
}

/**
 * Builds twenty separate byte arrays with the same content, 1,000 pages together.
 */
export const twentyReports = () => Promise.all(Array.from({ length: 20 }, () => report(50)));

/*
 * Builds a form of 20 pages with 25 rows of four fields directly from PDF objects, without the
 * library's form classes. Each field is its own widget, so one reference goes both to the page and
 * to the form's field list.
 */
import { PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';

const PAGES = 20;
const ROWS = 25;

/** 2,000 fields: rows of an amount, a price, a discount and their product. Only the first product is out of date. */
export async function bigForm(): Promise<Uint8Array> {
  const doc = await PDFDocument.create();
  const { context } = doc;
  const text = PDFString.of;
  const Fields = [];
  for (let pageIndex = 0; pageIndex < PAGES; pageIndex++) {
    const page = doc.addPage([595, 842]);
    for (let line = 0; line < ROWS; line++) {
      const row = pageIndex * ROWS + line;
      const JS = text(`AFSimple_Calculate("PRD", new Array("a${row}", "b${row}", "c${row}"));`);
      for (const [column, letter] of [...'abcd'].entries()) {
        // The last column ends at 425 + 115 = 540 and the last line stands at 780 - 28 * 24 = 108,
        // both within the page.
        const [x, y] = [50 + 125 * column, 780 - 28 * line];
        const N = context.register(context.formXObject([], { BBox: [0, 0, 115, 20] }));
        // 2 * 2 * 2 = 8 is already stored in every row but row 0.
        const own = letter === 'd' ? { V: text(row ? '8' : ''), AA: { C: { S: 'JavaScript', JS } } } : { V: text('2') };
        const widget = {
          Type: 'Annot',
          Subtype: 'Widget',
          F: 4,
          P: page.ref,
          Rect: [x, y, x + 115, y + 20],
          AP: { N },
        };
        const ref = context.register(context.obj({ ...widget, FT: 'Tx', T: text(letter + row), ...own }));
        page.node.addAnnot(ref);
        Fields.push(ref);
      }
    }
  }
  doc.catalog.set(PDFName.of('AcroForm'), context.obj({ Fields, DA: text('/Helv 10 Tf 0 g') }));
  return doc.save({ updateFieldAppearances: false });
}

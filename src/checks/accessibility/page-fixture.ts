/** Small documents for the tests of checking and tagging, written operator by operator. */

import type { PDFContext, PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { createPdf } from '../../pdf/document.ts';

export type Entries = Record<string, unknown>;

export function setEntries(dict: PDFDict, entries: Entries): void {
  for (const [key, value] of literal(dict.context, entries).entries()) dict.set(key, value);
}

export const literal = (context: PDFContext, entries: Entries) => context.obj(entries as Record<string, string>);

/** F is the plain font, B the bold one. */
export const show = (text: string, x: number, y: number, font = 'F 10') =>
  `BT /${font} Tf ${x} ${y} Td (${text}) Tj ET\n`;

/** One page for each content. All can draw the picture Im, and the form Fm with a text and an old id. */
export async function documentOf(...contents: string[]): Promise<PDFDocument> {
  const doc = await createPdf();
  const { context } = doc;
  const font = (BaseFont: string) => context.register(context.obj({ Type: 'Font', Subtype: 'Type1', BaseFont }));
  const Font = { F: font('Helvetica'), B: font('Helvetica-Bold') };
  const picture = { Subtype: 'Image', Width: 1, Height: 1, ColorSpace: 'DeviceGray', BitsPerComponent: 8 };
  const form = { Subtype: 'Form', BBox: [0, 0, 600, 800], Resources: { Font }, StructParents: 0 };
  const XObject = {
    Im: context.register(context.stream('x', picture)),
    Fm: context.register(context.stream(`/P <</MCID 0>> BDC ${show('Im Formular', 50, 400)} EMC`, form)),
  };
  for (const content of contents) {
    setEntries(doc.addPage().node, {
      Contents: context.register(context.stream(content)),
      Resources: { Font, XObject },
    });
  }
  return doc;
}

/** A heading, two columns of text, a table, a picture, a list and a link; no title, language or tags. */
export async function untaggedArticle(): Promise<PDFDocument> {
  const columns = [
    ['Links steht der Anfang des Textes und', 'er geht in der zweiten Zeile weiter.'],
    ['Rechts steht das Ende von dem Text, das', 'erst nach dem Anfang gelesen wird.'],
  ];
  const rows = [
    ['Ware', 'Farbe'],
    ['Tisch', 'Braun'],
  ];
  const doc = await documentOf(
    [
      show('Bericht', 50, 780, 'B 24'),
      ...[0, 1].flatMap((line) =>
        columns.map((lines, column) => show(lines[line], 50 + 230 * column, 740 - 12 * line)),
      ),
      show(
        'Diese Zeile reicht von der einen Seite des Blattes bis zu der anderen und trennt die Spalten von der Tabelle.',
        50,
        680,
      ),
      ...rows.flatMap((cells, row) =>
        cells.map((text, column) => show(text, 50 + 90 * column, 640 - 14 * row, row ? 'F 10' : 'B 10')),
      ),
      'q 80 0 0 40 50 540 cm /Im Do Q 50 530 m 300 530 l S\n',
      ...['Erstens kommt dies', 'Zweitens kommt das'].map(
        (text, item) => show(`${item + 1}.`, 50, 480 - 14 * item) + show(text, 72, 480 - 14 * item),
      ),
    ].join(''),
  );
  const link = { Type: 'Annot', Subtype: 'Link', Rect: [50, 675, 90, 690], Border: [0, 0, 0], StructParent: 7 };
  setEntries(doc.getPage(0).node, { Annots: [doc.context.register(doc.context.obj(link))] });
  return doc;
}

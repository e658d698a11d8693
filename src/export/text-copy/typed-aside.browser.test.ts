/*
 * Types four texts onto one page, exports it to txt and checks which of them leave their line. The
 * word across an amount has to get a line of its own, while those over a blank, a hint and a
 * covered amount have to stay with their labels. The same checks run for text in the page's
 * content and for text boxes, as these are moved in different ways.
 */
import { type PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { addOwnText } from '../../editing/own-text/own-text.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { bytesOf, pdfOf, textAt } from '../export-fixture.ts';
import { exportPages } from '../export-pages.ts';

const ROWS = [0, 1, 2, 3].map(
  (row) => textAt(`Holz ${row}`, 60, 700 - row * 18) + textAt(`${row}12,50`, 300, 700 - row * 18),
);
const FORM = textAt('Name: ______________', 60, 600) + textAt('Datum: TT.MM.JJJJ', 60, 580);
/**
 * The white box is drawn after 999,99 and reaches from x 295 to 355, so these digits count as
 * covered and 111,11 may stay on them.
 */
const COVERED = `${textAt('Summe', 60, 560)}${textAt('999,99', 300, 560)}1 g 295 555 60 16 re f 0 g\n`;
const STYLE = { font: { family: 'sans', bold: true, italic: false }, size: 12, color: [1, 0, 0] } as const;

const typeText = (doc: PDFDocument, at: Point, text: string) =>
  addOwnText(doc, 0, at, text, { ...STYLE, color: [1, 0, 0] });

function addTextBox(doc: PDFDocument, [x, y]: Point, text: string): void {
  // Without a C entry the box has no filling, and so it isn't taken for a correction that hides
  // what lies beneath.
  const entries = { Type: 'Annot', Subtype: 'FreeText', F: 4, Rect: [x, y - 6, x + 80, y + 14] };
  const strings = { Contents: PDFString.of(text), DA: PDFString.of('/Helv 12 Tf 1 0 0 rg') };
  doc.getPage(0).node.addAnnot(doc.context.register(doc.context.obj({ ...entries, ...strings })));
}

test.each([
  ['added to the page', typeText],
  ['in a text box', addTextBox],
])('a word across an amount is read by itself: %s', async (_, type) => {
  const bytes = await pdfOf([{ content: ROWS.join('') + FORM + COVERED }], async (doc) => {
    await type(doc, [305, 679], 'Bezahlt');
    await type(doc, [105, 602], 'Anna');
    await type(doc, [104, 580], '12.05.1980');
    await type(doc, [298, 560], '111,11');
  });
  const { blob } = await exportPages({ bytes, baseName: 'Rechnung', pageNumbers: [1] }, 'txt');
  const text = new TextDecoder().decode(await bytesOf(blob));
  expect(text).toMatch(/Holz 0 012,50\nHolz 1 112,50\nHolz 2 212,50\nHolz 3 312,50\n/);
  expect(text).toMatch(/^Bezahlt$/m);
  expect(text).toMatch(/^Name:.*Anna/m);
  expect(text).toMatch(/^Datum:.*12\.05\.1980/m);
  expect(text).toMatch(/^Summe.*111,11/m);
});

/*
 * Draws two small forms in memory and presses each of their texts to see which ones printedEntryAt
 * takes for filled in. The first form has its entries in a font of their own, the second shares
 * one font between print and entries, so that only places can tell them apart. Both are saved,
 * opened again for rendering and asked text by text. As the expected lists hold nothing but
 * entries, a heading taken for an entry fails a test just as a missed entry does.
 */
import { rgb, StandardFonts } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { printedEntryAt } from './printed-entry.ts';

test('the entries of a half filled form are told from its headings, names and captions', async () => {
  const pdf = await createPdf();
  const fonts = [StandardFonts.Helvetica, StandardFonts.HelveticaBold, StandardFonts.Courier];
  const [regular, bold, courier] = await Promise.all(fonts.map((font) => pdf.embedFont(font)));
  const page = pdf.addPage([500, 500]);
  const borders = { borderWidth: 1, borderColor: rgb(0, 0, 0) };
  const texts: [text: string, x: number, y: number, font: typeof bold, size?: number][] = [
    ['Stundenzettel', 60, 460, bold, 16],
    ['Tag', 65, 406, bold],
    ['von', 165, 406, bold],
    ['Montag', 65, 386, regular],
    ['08:00', 165, 386, courier],
    ['Dienstag', 65, 366, regular],
    ['Name des Kindes', 63, 324, regular, 6],
    ['Weiss', 65, 307, courier],
  ];
  // Nine cells, with the heading row from y 400 to 420. '08:00' stands in the middle column beside
  // 'Montag', and the cell below it stays free.
  for (const x of [60, 160, 260]) {
    for (const y of [400, 380, 360]) page.drawRectangle({ x, y, width: 100, height: 20, ...borders });
  }
  page.drawRectangle({ x: 60, y: 300, width: 300, height: 32, ...borders });
  for (const [text, x, y, font, size = 10] of texts) page.drawText(text, { x, y, size, font });
  const bytes = await savePdf(pdf);
  const record = { bytes, proxy: await openRenderDocument(bytes) } as OpenDocument;
  const found: (string | undefined)[] = [];
  // The point lies just inside the first letters: '08:00' is pressed at (170, 388). Waiting for
  // each answer in turn keeps the results in drawing order.
  for (const [, x, y] of texts) found.push((await printedEntryAt(record, 1, [x + 5, y + 2]))?.line.text);
  expect(found.filter(Boolean)).toEqual(['08:00', 'Weiss']);
});

test('entries in the font of the form are told from its print by their places', async () => {
  const pdf = await createPdf();
  const font = await pdf.embedFont(StandardFonts.Helvetica);
  const bold = await pdf.embedFont(StandardFonts.HelveticaBold);
  const page = pdf.addPage([500, 500]);
  const borders = { borderWidth: 1, borderColor: rgb(0, 0, 0) };
  const print: [text: string, x: number, y: number, size?: number][] = [
    ['Anmeldung', 60, 460, 16],
    ['Name:', 60, 430],
    ['Tag', 65, 386],
    ['von', 165, 386],
    ['Montag', 65, 366],
    ['Dienstag', 65, 346],
    ['Geburtsdatum', 63, 324, 6],
    ['Ort, Datum', 60, 240, 7],
    ['Klasse: ______', 60, 220],
    ['Das ist', 60, 200],
    ['wichtig', 102, 200],
    ['Hinweis: Bitte gut leserlich und in Druckbuchstaben ausfüllen', 60, 180],
    ['Angaben zum Konto', 62, 143],
    ['Bitte vollständig', 60, 130, 7],
    ['Erziehungsberechtigte', 62, 45],
    ['Bitte beide nennen', 60, 32, 7],
    ['Stufe', 65, 106],
    ['Beitrag', 165, 106],
    ['Kinder', 65, 86],
    ['4,50', 165, 86],
  ];
  const entries: typeof print = [
    ['Weiss', 120, 430],
    ['08:00', 165, 366],
    ['3.4.1980', 66, 307],
    ['Bonn, 3.5.2026', 62, 253],
    ['4b', 104, 221],
    ['Klassenlehrer: Otto', 300, 220],
  ];
  // The third line merely underlines 'wichtig': it is 33 points long and the word about 31, which
  // leaves less than the 8 points of room an entry needs. The last two carry headings with small
  // print beneath.
  for (const [x1, x2, y] of [
    [110, 300, 428],
    [60, 250, 250],
    [102, 135, 198],
    [60, 400, 140],
    [60, 400, 42],
  ]) {
    page.drawLine({ start: { x: x1, y }, end: { x: x2, y } });
  }
  // The upper grid keeps a free cell below '08:00'. The lower one is full, so its '4,50' counts as
  // print.
  for (const x of [60, 160])
    for (const y of [380, 360, 340, 100, 80]) page.drawRectangle({ x, y, width: 100, height: 20, ...borders });
  page.drawRectangle({ x: 60, y: 300, width: 300, height: 32, ...borders });
  for (const [text, x, y, size = 10] of [...print, ...entries])
    page.drawText(text, { x, y, size, font: text.startsWith('Angaben') ? bold : font });
  const bytes = await savePdf(pdf);
  const record = { bytes, proxy: await openRenderDocument(bytes) } as OpenDocument;
  const found: (string | undefined)[] = [];
  // Pressed near the end, as an answer behind a colon counts only there: for the 19 characters of
  // 'Klassenlehrer: Otto' that is 90 points along, while its label ends at about 68.
  for (const [text, x, y] of [...print, ...entries])
    found.push((await printedEntryAt(record, 1, [x + 5 * text.length - 5, y + 2]))?.line.text);
  expect(found.filter(Boolean)).toEqual(entries.map(([text]) => text));
});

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
  for (const x of [60, 160, 260]) {
    for (const y of [400, 380, 360]) page.drawRectangle({ x, y, width: 100, height: 20, ...borders });
  }
  page.drawRectangle({ x: 60, y: 300, width: 300, height: 32, ...borders });
  for (const [text, x, y, font, size = 10] of texts) page.drawText(text, { x, y, size, font });
  const bytes = await savePdf(pdf);
  const record = { bytes, proxy: await openRenderDocument(bytes) } as OpenDocument;
  const found: (string | undefined)[] = [];
  for (const [, x, y] of texts) found.push((await printedEntryAt(record, 1, [x + 5, y + 2]))?.line.text);
  expect(found.filter(Boolean)).toEqual(['08:00', 'Weiss']);
});

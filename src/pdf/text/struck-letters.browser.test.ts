/*
 * Draws one line with each letter struck twice and one drawn plainly, then checks that
 * inkedTextItems returns each text once but keeps the ink of both strikes.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../document.ts';
import { openRenderDocument } from '../render-document.ts';
import { inkedTextItems } from './measured-text-items.ts';

/** In Courier, where each letter is 0.6 of its size wide. */
const struckTwice = (text: string) =>
  Array.from(text, (letter) => `(${letter}) Tj 0.4 0 Td (${letter}) Tj 5.6 0 Td`).join(' ');

test('bold letters that are each drawn twice read as one, and both are hit', async () => {
  const doc = await createPdf();
  const page = doc.addPage();
  const font = doc.context.obj({ Type: 'Font', Subtype: 'Type1', BaseFont: 'Courier' });
  page.node.setFontDictionary(PDFName.of('F1'), doc.context.register(font));
  // The copies lie 0.4 apart, and 0.4 + 5.6 is the 6 points of one letter, so the next begins in
  // its usual place.
  const stream = doc.context.stream(`BT /F1 10 Tf 50 700 Td ${struckTwice('Anna Hallig')} 0 -20 Td (Kaffee) Tj ET`);
  page.node.set(PDFName.of('Contents'), doc.context.register(stream));
  const proxy = await openRenderDocument(await savePdf(doc));
  const items = (await inkedTextItems(await proxy.getPage(1))).filter(({ str }) => str.trim());
  await proxy.loadingTask.destroy();
  expect(items.map(({ str }) => str)).toEqual(['Anna Hallig', 'Kaffee']);
  // Stops enclose the letters: 11 characters, blank included, have 12.
  expect(items[0].letterStops).toHaveLength('Anna Hallig'.length + 1);
  const [twice, once] = items.map(({ letterInk }) => letterInk?.[1]?.length ?? 0);
  // The plain line is the measure: its second letter has one strike, that of the first line two.
  expect(twice).toBe(2 * once);
});

/*
 * Puts raw text operators on a page, saves and reopens it, and checks what measuredTextItems makes
 * of letters set apart. Each case supplies only what follows the font and starting position. The
 * strings are joined without a separator, so blanks must come from the items themselves.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../document.ts';
import { openRenderDocument } from '../render-document.ts';
import { measuredTextItems } from './measured-text-items.ts';

/** In Courier, where each letter is 0.6 of its size wide. */
const letterByLetter = (text: string, step: number) =>
  Array.from(text, (letter) => `(${letter}) Tj ${step} 0 Td`).join(' ');

// At size 10 a Courier letter is 6 points wide: a step of 7.5 leaves 1.5 between letters, and -333
// in a TJ array leaves 3.33. Td counts from the start of the line, so 39 behind the 30 points of
// "Name:" leaves 9.
test.each<[name: string, content: string, text: string]>([
  ['by the spacing of the text', '1.5 Tc (Herr Thaler) Tj', 'Herr Thaler'],
  ['far apart', '4 Tc (Herr Thaler) Tj', 'Herr Thaler'],
  ['by steps between the letters', '[(H)-150(a)-80(u)-150(s)-150( )-150(T)-70(o)-150(r)] TJ', 'Haus Tor'],
  ['letter by letter, as browsers print', letterByLetter('Herr Thaler', 7.5), 'Herr Thaler'],
  ['a number behind a word', `${letterByLetter('Datum ', 9)} ${letterByLetter('12.3.', 9)}`, 'Datum 12.3.'],
  ['where a word may be divided, as office programs print', '[(an Mitglie)-140(dern)] TJ', 'an Mitgliedern'],
  ['but not numbers without drawn blanks', '[(1)-333(2)-333(3)-333(4)-333(5)] TJ', '1 2 3 4 5'],
  ['nor texts beside each other', '(Name:) Tj 39 0 Td (Haus) Tj', 'Name: Haus'],
])('letters set apart stay one word: %s', async (_, content, text) => {
  const doc = await createPdf();
  const page = doc.addPage();
  const font = doc.context.obj({ Type: 'Font', Subtype: 'Type1', BaseFont: 'Courier' });
  page.node.setFontDictionary(PDFName.of('F1'), doc.context.register(font));
  const stream = doc.context.stream(`BT /F1 10 Tf 50 700 Td ${content} ET`);
  page.node.set(PDFName.of('Contents'), doc.context.register(stream));
  const proxy = await openRenderDocument(await savePdf(doc));
  const items = await measuredTextItems(await proxy.getPage(1));
  await proxy.loadingTask.destroy();
  expect(items.map(({ str }) => str).join('')).toBe(text);
  // Blank items may lack stops; comparing with an empty list shows the failing items.
  expect(items.filter(({ str, letterStops }) => str.trim() && !letterStops)).toEqual([]);
});

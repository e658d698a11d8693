/*
 * Draws four letters that reach beyond the usual box of their text, searches for them in the
 * rendered document and checks the mark from both sides: it has to cover all the ink, yet end
 * within 4 points above and below it.
 */
import { expect, test } from 'vitest';
import { savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { rawDocument } from '../secrets-fixture.ts';
import { searchSensitiveText } from './finding/search-sensitive-text.ts';

type Raw = Awaited<ReturnType<typeof rawDocument>>;

/** A font of boxes twice as high as the text size, which hang below the line and lean out to the left. */
function boxFont({ add, stream }: Raw) {
  // At size 10 a letter reaches from 4 left to 5 right of its origin and from 5 below to 15 above
  // the line. Four of them, 6 apart from x = 60, fill 56 to 83.
  const CharProcs = { M: stream('60 0 -40 -50 50 150 d1 -40 -50 90 200 re f') };
  const Encoding = { Type: 'Encoding', Differences: [77, 'M'] };
  const sizes = { FontBBox: [0, 0, 60, 70], FontMatrix: [0.01, 0, 0, 0.01, 0, 0], FirstChar: 77, LastChar: 77 };
  return add({ Type: 'Font', Subtype: 'Type3', CharProcs, Encoding, Widths: [60], ...sizes });
}

test.each([
  ['with a wide outline', '60 300 Td 1 Tr 6 w (MMMM) Tj', [57.5, 297.5, 97, 309.5]],
  ['of a font that draws beyond its lines', '/Box 10 Tf 60 300 Td (MMMM) Tj', [56, 295, 83, 315]],
])('a mark covers letters %s', async (_, shown, [left, bottom, right, top]) => {
  const raw = await rawDocument();
  const Font = { ...raw.fonts, Box: boxFont(raw) };
  raw.page(`BT /Times 10 Tf 20 300 Td (Herr ) Tj ET BT /Times 10 Tf ${shown} ET`, { Resources: { Font } });
  const proxy = await openRenderDocument(await savePdf(raw.doc));
  const { hits } = await searchSensitiveText({ proxy, doc: raw.doc }, [], ['MMMM']);
  await proxy.loadingTask.destroy();
  // Upper corners come first, then the lower ones.
  const [x1, y2, , , , y1, x2] = hits[0].quads[0];
  expect([x1 <= left, y1 <= bottom, x2 >= right, y2 >= top]).toEqual([true, true, true, true]);
  // Lines above and below stay readable.
  expect([y1 > bottom - 4, y2 < top + 4]).toEqual([true, true]);
});

/*
 * Checks on small pages that letters set far apart are read as whole words, and that a word typed
 * among them is spaced like its neighbours.
 */
import { expect, test } from 'vitest';
import { pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { withWholeWords } from './spaced-letters.ts';
import { drawnWords, line, pageWith, typeOver } from './text-page-fixture.ts';

const SPACED = '3 Tc (AM SEE) Tj 0 Tc';

// With 3 between letters, a jump of 13 between M and S exceeds 3 + 0.15 · 12 = 4.8 and parts two
// words. The calendar's 8 exceeds half the text size, 6, so its letters stay single.
test.each([
  ['a word gap that is drawn as a blank', SPACED, 'A M S E E', 57, 'AM SEE'],
  ['a word gap that is only a place', '3 Tc (AM) Tj 28 0 Td (SEE) Tj 0 Tc', 'A M S E E', 55, 'AM SEE'],
  ['blanks that were typed', '(S E E) Tj', 'S E E', 30, 'S E E'],
  ['the days of a calendar', '8 Tc (MDMDF) Tj 0 Tc', 'M D M D F', 62, 'M D M D F'],
  ['a formula', '3 Tc (a=b+c) Tj 0 Tc', 'a = b + c', 42, 'a = b + c'],
])('letters far apart: %s', async (_, shown, seen, width, expected) => {
  const document = await pageWith(`BT /F1 12 Tf 80 700 Td ${shown} ET`);
  const glyphs = pageGlyphs(readPageRuns(document, document.getPage(0)));
  const found = { ...line(seen, 80, 700, width), items: [0], fontName: 'F1' };
  expect(withWholeWords([found], () => glyphs)[0].text).toBe(expected);
});

test('a new word in a heading with wide gaps has them too', async () => {
  const document = await pageWith(`BT /F1 12 Tf 80 700 Td ${SPACED} ET`);
  await typeOver(document, [line('AM SEE', 80, 700, 51)], 'SEE', 'MEER');
  const letters = await drawnWords(document);
  expect(letters.map(({ text }) => text).join('')).toBe('AMMEER');
  // The 12 is the blank between the words: its own 6 and a gap of 3 on either side.
  expect(letters.slice(1).map(({ x }, index) => Math.round(x - letters[index].end))).toEqual([3, 12, 3, 3, 3]);
});

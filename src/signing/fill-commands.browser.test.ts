/*
 * Checks where filled-in text lands by drawing it, saving and loading the file, and reading the
 * text runs back. One test covers free text on turned pages, the other a row of places for single
 * letters.
 */
import { degrees } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { readPageRuns } from '../pdf/content/page-runs.ts';
import { createPdf, loadPdf, savePdf } from '../pdf/document.ts';
import { drawFillText } from './fill-commands.ts';

test.each([
  [0, [100, 193.7], [1, 0]],
  [90, [106.3, 200], [0, 1]],
  [270, [93.7, 200], [0, -1]],
])(
  'on a page turned by %d degrees a text stands upright, a little below the click',
  async (angle, origin, direction) => {
    // The baseline lies 0.35 * 18 = 6.3 from the click, downwards as the page is seen: that is y
    // 193.7 unturned, but x 106.3 at 90 degrees and x 93.7 at 270.
    const doc = await createPdf();
    doc.addPage().setRotation(degrees(angle));
    await drawFillText(doc, { page: 1, start: [100, 200], rect: [100, 200, 100, 200], click: true }, 'Köln', 18);
    const saved = await loadPdf(await savePdf(doc));
    const [run] = readPageRuns(saved, saved.getPage(0)).runs;
    expect([...run.origin, ...run.dir]).toEqual([...origin, ...direction].map((value) => expect.closeTo(value)));
  },
);

test('in a row of places for single letters, each gets its own, and a date does without its points', async () => {
  const doc = await createPdf();
  doc.addPage();
  const places = Array.from({ length: 8 }, (_, index) => [100 + 20 * index, 200] as const);
  await drawFillText(doc, { page: 1, start: [102, 204], rect: [102, 204, 102, 204], click: true }, '03.04.2026', 11, {
    places,
  });
  const saved = await loadPdf(await savePdf(doc));
  const { runs } = readPageRuns(saved, saved.getPage(0));
  // Each letter is centred on its place, so a digit about 6 wide starts some 3 to the left of it.
  // Eight runs for ten characters show that the points were left out.
  expect(runs.map(({ origin }) => Math.round(origin[0] + 3))).toEqual(places.map(([x]) => x));
});

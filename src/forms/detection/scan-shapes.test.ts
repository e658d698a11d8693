/*
 * Sends drawn ink through readScanShapes and detectFields together, so a case can fail through a
 * change in either. Ink goes in as pixels from the upper left; fields come out in points from the
 * lower left, rounded.
 */
import { describe, expect, it } from 'vitest';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { detectFields } from './detect-fields.ts';
import { formPage } from './form-fixture.ts';
import { readScanShapes } from './scan-shapes.ts';

/** Two pixels to the point. Rectangles of ink: left, top, width, height, in pixels. */
function scanOf(ink: [number, number, number, number][]): GrayImage {
  const [width, height] = [600, 400];
  // Paper is taken as the most frequent level from 128 up, here 240. Ink at 20 is below half of
  // that, so even the middle of a wide bar counts.
  const data = new Uint8Array(width * height).fill(240);
  for (const [left, top, w, h] of ink) {
    for (let y = top; y < top + h; y++) data.fill(20, y * width + left, y * width + left + w);
  }
  return { data, width, height };
}

/** With sides of two pixels. */
const frame = (left: number, top: number, w: number, h: number): [number, number, number, number][] => [
  [left, top, w, 2],
  [left, top + h - 2, w, 2],
  [left, top, 2, h],
  [left + w - 2, top, 2, h],
];
/**
 * Gaps of 4 pixels are 2 points, under 0.6 of the 7 points of height, so the blocks join into one
 * word.
 */
const letters = (left: number, top: number, count: number) =>
  Array.from({ length: count }, (_, index): [number, number, number, number] => [left + 12 * index, top, 8, 14]);

/**
 * `toPage` changes nothing: pixel row 100 comes out at (400 - 100) / 2 = 150.
 */
async function fieldsOf(ink: [number, number, number, number][]) {
  const { pdf } = await formPage('', []);
  const scan = { ...readScanShapes(scanOf(ink), 2), toPage: [1, 0, 0, 1, 0, 0] as const, width: 300, height: 200 };
  return detectFields(pdf, 0, [], new Set(), scan).map(({ kind, rect }) => [kind, ...rect.map(Math.round)].join(' '));
}

describe('fields in the picture of a scanned page', () => {
  // The broken line's ends are 226 - 219 = 7 pixels apart, within the 8 that get joined. The bar
  // is 10 points thick, too much for a line.
  it.each([
    ['a frame', frame(100, 100, 200, 40), ['text 52 132 149 149']],
    ['a tick box', frame(100, 100, 20, 20), ['checkbox 50 140 60 150']],
    [
      'a thick letter with four sides',
      [...frame(100, 100, 24, 24), ...frame(103, 103, 18, 18), ...frame(105, 105, 14, 14)],
      [],
    ],
    [
      'a line with gaps',
      [
        [100, 100, 120, 2],
        [226, 101, 100, 2],
      ],
      ['text 50 150 163 165'],
    ],
    ['a bar', [[100, 100, 200, 20]], []],
    [
      'the open cells of a row, not its label',
      [...frame(40, 100, 400, 40), [200, 100, 2, 40], ...letters(50, 112, 5)],
      ['text 102 132 219 149'],
    ],
    [
      'the room behind a colon',
      [...frame(40, 100, 400, 40), ...letters(50, 112, 5), [110, 116, 2, 2], [110, 124, 2, 2]],
      ['text 57 132 219 149'],
    ],
  ] as [string, [number, number, number, number][], string[]][])('%s', async (_, ink, expected) => {
    expect(await fieldsOf(ink)).toEqual(expected);
  });
});

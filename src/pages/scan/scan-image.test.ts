/*
 * Draws small synthetic photos from a brightness formula and checks what comes out of sheet
 * detection, straightening and clean-up. The expected corners are the very numbers that the
 * formula was drawn with, so no image files are needed. Detection may miss by a few pixels, while
 * refusals, sizes and the levels of single pixels are mostly compared exactly.
 */
import { expect, test } from 'vitest';
import type { Pixels } from '../../pdf/raster/pixels.ts';
import { detectPageCorners } from './find-sheet.ts';
import {
  applyHomography,
  type Corners,
  defaultCorners,
  homographyFromQuads,
  outputSizeForQuad,
} from './scan-geometry.ts';
import { cleanUpScan, warpPerspective } from './scan-image.ts';

function picture(width: number, height: number, gray: (x: number, y: number) => number): Pixels {
  // Mapping a Uint8ClampedArray gives another one, so fractions that `gray` returns are rounded
  // and clamped to 0 to 255. Every fourth byte is alpha and stays opaque.
  const data = new Uint8ClampedArray(width * height * 4).map((_, at) =>
    at % 4 === 3 ? 255 : gray((at >> 2) % width, Math.floor((at >> 2) / width)),
  );
  return { width, height, data };
}

const grayAt = ({ data, width }: Pixels, x: number, y: number) => data[(y * width + x) * 4];
const corners = (...at: number[]): Corners => [
  [at[0], at[1]],
  [at[2], at[3]],
  [at[4], at[5]],
  [at[6], at[7]],
];

test('a sheet photographed at an angle is found and comes out straight, its upper left still the upper left', () => {
  const sheet = corners(120, 60, 520, 90, 580, 430, 70, 400);
  const toSheet = homographyFromQuads(sheet, defaultCorners(1, 1, 0));
  const photo = picture(640, 480, (x, y) => {
    const [u, v] = applyHomography(toSheet, [x, y]);
    // The corner patch of 250 is brighter than the sheet's 200, so the brightest spot alone must
    // not pass for the sheet.
    if (Math.min(u, v) < 0 || Math.max(u, v) > 1) return x < 30 && y < 30 ? 250 : 40;
    return Math.abs(u - 0.2) < 0.1 && Math.abs(v - 0.2) < 0.1 ? 20 : 200;
  });
  const found = detectPageCorners(photo)!;
  for (const [index, value] of found.flat().entries()) expect(Math.abs(value - sheet.flat()[index])).toBeLessThan(5);
  const page = warpPerspective(photo, found, 100, 100);
  // The dark square covers 0.1 to 0.3 of the sheet both ways. Pixel 27 has its centre at 0.275 and
  // is inside, 34 at 0.345 is outside. A turned or mirrored page would have the square elsewhere.
  const places = [
    [13, 13],
    [27, 27],
    [34, 20],
    [80, 20],
    [20, 80],
    [96, 96],
  ];
  expect(places.map(([x, y]) => grayAt(page, x, y))).toEqual([20, 20, 200, 200, 200, 200]);
});

test.each([
  ['on a grey table, with one half in the shadow', 130, true],
  ['on a white one', 240, false],
])('no text is cut off from a sheet %s', (_, table, isFound) => {
  // Falls smoothly from about 1 at the left to 0.6 at the right. At x = 540 the sheet of 250 is
  // down to about 151, still above the grey table's 130 in full light.
  const light = (x: number) => 1 - 0.4 / (1 + Math.exp((300 - x) / 50));
  const isOnSheet = (x: number, y: number) => x > 90 && x < 540 && y > 50 && y < 420;
  const found = detectPageCorners(picture(640, 480, (x, y) => light(x) * (isOnSheet(x, y) ? 250 : table)));
  const off = found?.flat().map((value, index) => Math.abs(value - [90, 50, 540, 50, 540, 420, 90, 420][index]));
  // `off` is undefined when nothing was found, so a wrongly placed sheet gives false and fails
  // both cases.
  expect(off && Math.max(...off) < 5).toBe(isFound ? true : undefined);
});

test.each([
  ['a dark table', 60, true],
  ['a light one', 170, true],
  ['a white one, where only the light can be seen', 240, false],
])('a hard shadow cuts nothing off a sheet on %s', (_, table, isFound) => {
  const isOnSheet = (x: number, y: number) => x > 90 && x < 540 && y > 50 && y < 420;
  // The slanted rim crosses the sheet's top near x = 407 and its bottom at 315. Behind it paper
  // drops to about 112, darker than the lit table of 170, so no single threshold separates the
  // two.
  const light = (x: number, y: number) => (x + y / 4 > 420 ? 0.45 : 1);
  const found = detectPageCorners(picture(640, 480, (x, y) => light(x, y) * (isOnSheet(x, y) ? 250 : table)));
  const off = found?.flat().map((value, index) => Math.abs(value - [90, 50, 540, 50, 540, 420, 90, 420][index]));
  expect(off && Math.max(...off) < 6).toBe(isFound ? true : undefined);
});

test('the grain of a wooden table, along which a side seems to run on, moves no corner', () => {
  const isOnSheet = (x: number, y: number) => x > 150 && x < 470 && y > 60 && y < 420;
  // Stripes of 122 and 98, ten pixels wide, change exactly at x = 150, in line with the sheet's
  // left side. That step of 24 levels is well above noise; only its contrast, 122 / 98 - 1 = 0.24
  // against 1.35 for the paper, gives it away.
  const grain = (x: number) => 110 + ((x + 10) % 20 < 10 ? 12 : -12);
  const found = detectPageCorners(picture(640, 480, (x, y) => (isOnSheet(x, y) ? 230 : grain(x))));
  const off = found!.flat().map((value, index) => Math.abs(value - [150, 60, 470, 60, 470, 420, 150, 420][index]));
  expect(Math.max(...off)).toBeLessThan(6);
});

test.each([
  [0, false],
  [14, false],
  [15, true],
  [97, true],
  [98, false],
  [100, false],
])('a bright region of %i per cent counts as a sheet: %s', (share, isSheet) => {
  expect(!!detectPageCorners(picture(100, 100, (x) => (x < share ? 200 : 40)))).toBe(isSheet);
});

// In the first quad three corners share a line, with fractions that leave room for rounding. The
// second crosses itself: its bends are 81, -81, -81 and 81, and mixed signs are refused.
test.each([
  [corners(0.3, 0.1, 1000.3, 700.1, 2000.3, 1400.1, 10, 1500), 'Die Ecken liegen auf einer Linie.'],
  [corners(0, 0, 9, 9, 9, 0, 0, 9), 'Die Ecken umschließen kein Blatt.'],
])('corners that no sheet can have are refused', (quad, message) => {
  expect(() =>
    warpPerspective(
      picture(9, 9, () => 0),
      quad,
      9,
      9,
    ),
  ).toThrow(message);
});

test('a large sheet is scaled down, a small one keeps its size', () => {
  expect(outputSizeForQuad(defaultCorners(3000, 1500, 0), 2000)).toEqual([2000, 1000]);
  expect(outputSizeForQuad(defaultCorners(1000, 500))).toEqual([920, 460]);
});

// One column is 20 of 4000 pixels, below the 40 that may be clipped. So in the second and third
// case the ink is skipped, the range left is under 32 levels, and the page keeps its values. In
// the last, 150 is ink beside paper of about 245, while 70 stays white among equally dark
// neighbours.
test.each([
  ['dull paper is stretched', (x: number) => (x < 20 ? 60 : 180), 'gray', [0, 255]],
  ['a white page with hardly any ink stays white', (x: number) => (x === 1 ? 30 : 255), 'gray', [30, 255]],
  ['also with the noise of a JPEG', (x: number) => (x === 1 ? 30 : 253 + (x % 3)), 'color', [30, 253]],
  ['a shadow is no ink', (x: number) => (x === 1 ? 150 : 250 - x), 'bw', [0, 255]],
] as const)('%s', (_, gray, look, expected) => {
  const page = cleanUpScan(picture(200, 20, gray), look);
  expect([grayAt(page, 1, 10), grayAt(page, 180, 10)]).toEqual(expected);
});

test('a signature in the shadow on an almost empty page stays legible', () => {
  const isInk = (x: number, y: number) => x > 180 && x < 184 && y === 10;
  // Clipping alone would put black at 110, the level of the shaded paper, and the ink would vanish
  // in it. The block with ink of 30 on 110 caps black at 30 + 80 / 4 = 50, which leaves the paper
  // at 85.
  const page = cleanUpScan(
    picture(200, 20, (x, y) => (isInk(x, y) ? 30 : x < 150 ? 230 : 110)),
    'gray',
  );
  expect(grayAt(page, 182, 10)).toBeLessThan(10);
  expect(grayAt(page, 190, 10)).toBeGreaterThan(60);
});

test('a sheet keeps the dark band with its letterhead, but takes no board of the table along', () => {
  const onSheet = (x: number, y: number) => x > 90 && x < 540 && y > 70 && y < 420;
  const board = (x: number) => (x > 90 && x < 540 ? 60 : 110);
  const topOf = (gray: (x: number, y: number) => number) => detectPageCorners(picture(640, 480, gray))?.[0][1];
  const letter = (_: number, y: number) => (y < 140 ? 50 : 230);
  // A precision of -1 allows less than 5 pixels off. In the first picture the bright part begins
  // only at y = 140, but the sheet at 70; in the second a dark strip of the same width runs on to
  // the photo's rim and is table.
  expect(topOf((x, y) => (onSheet(x, y) ? letter(x, y) : 110))).toBeCloseTo(70, -1);
  expect(topOf((x, y) => (onSheet(x, y) ? 230 : board(x)))).toBeCloseTo(70, -1);
});

import { expect, test } from 'vitest';
import { findCodes } from './code-areas.ts';

const SIZE = 300;
/** Pixels per point. */
const SCALE = 2;

/** Ink in a place of 120 by 80 pixels, at 100 from the left and the top. */
function pictureOf(isInk: (x: number, y: number) => boolean) {
  const data = new Uint8Array(SIZE * SIZE).fill(250);
  for (let y = 0; y < 80; y++) for (let x = 0; x < 120; x++) if (isInk(x, y)) data[(100 + y) * SIZE + 100 + x] = 30;
  return { data, width: SIZE, height: SIZE };
}

/** Modules of 3 pixels, by chance. */
let chance = 7;
const modules = Array.from({ length: 1200 }, () => {
  chance = (chance * 16807) % 2147483647;
  return chance % 2 === 0;
});

const bars = '1101001000110101100100111010110010010110'.repeat(4);

test.each([
  ['the bars of a code', (x: number) => bars[x >> 1] === '1', 1],
  ['the squares of a code', (x: number, y: number) => modules[Math.floor(x / 3) + 40 * Math.floor(y / 3)], 1],
  ['lines of text', (x: number, y: number) => y % 24 < 12 && bars[x >> 1] === '1', 0],
  ['a black area', () => true, 0],
])('%s', (_, isInk, found) => {
  expect(findCodes(pictureOf(isInk), SCALE)).toHaveLength(found);
});

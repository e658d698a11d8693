import { expect, test } from 'vitest';
import { checkUnits } from './units.ts';

/** Where the stroke begins in each row from the top, in pixels from the left: a slash, and the "i" of a word with its foot. */
const SLASH = Array.from({ length: 24 }, (_, row) => 30 - Math.floor(row / 2));
const UPRIGHT = Array.from({ length: 24 }, (_, row) => (row < 2 ? 24 : 23));

test.each([
  ['a slash that was read as a letter', SLASH, 3, true],
  ['the upright stroke of a letter', UPRIGHT, 6, false],
])('%s', (_, starts, thick, isOffered) => {
  const image = { width: 60, height: 40, data: new Uint8Array(60 * 40).fill(255) };
  const bar = (x: number, y: number, width: number) => image.data.fill(0, y * 60 + x, y * 60 + x + width);
  for (const [row, x] of starts.entries()) {
    bar(x, 8 + row, thick);
    bar(4, 8 + row, 3);
    bar(46, 8 + row, 3);
  }
  const bbox = { x0: 4, x1: 49, y0: 8, y1: 32 };
  const word = { text: 'mgn', confidence: 90, bbox };
  checkUnits(image, [{ baseline: bbox, bbox, words: [word] }]);
  expect(word.confidence < 70).toBe(isOffered);
});

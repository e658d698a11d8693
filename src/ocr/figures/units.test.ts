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

/** Each letter as boxes: a "µ" or "p" with its stem, and a "g". */
const [MICRO, CLOSED] = [
  [
    [6, 12, 4, 26],
    [10, 26, 10, 4],
    [20, 12, 4, 18],
  ],
  [
    [6, 12, 4, 26],
    [10, 12, 10, 4],
    [10, 26, 10, 4],
    [20, 12, 4, 18],
  ],
];

test.each([
  ['a "µ" that was read as', 'pg/l', MICRO, 'µg/l'],
  ['the same for', 'ng/l', MICRO, 'µg/l'],
  ['a closed letter', 'pg/l', CLOSED, 'pg/l'],
  ['no such unit:', 'pU/ml', CLOSED, 'µU/ml'],
  ['a word:', 'um', CLOSED, 'um'],
  ['the same behind its figure:', '5pg', MICRO, '5µg'],
])('%s %s', (_, read, strokes, text) => {
  const image = { width: 80, height: 50, data: new Uint8Array(80 * 50).fill(255) };
  for (const [x, y, width, height] of [...strokes, [30, 12, 14, 26], [50, 6, 4, 24]])
    for (let row = y; row < y + height; row++) image.data.fill(0, row * 80 + x, row * 80 + x + width);
  const bbox = { x0: 6, x1: 54, y0: 6, y1: 38 };
  const symbols = [...read].map((sign) => ({ text: sign, bbox }));
  const word = { text: read, confidence: 90, bbox, symbols };
  checkUnits(image, [{ baseline: bbox, bbox, words: [word] }]);
  expect(word.text).toBe(text);
});

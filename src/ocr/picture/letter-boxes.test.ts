/*
 * Draws vertical lines on blank gray paper and checks how many boxes findLetterBoxes sees in each
 * row. The cases give lines in points, drawing makes pixels of them, and a row's strokes less one
 * are its boxes.
 */
import { expect, test } from 'vitest';
import { findLetterBoxes } from './letter-boxes.ts';

const SCALE = 3;

/** Black lines on white paper, in points: one down at each place, from `top` to `foot`. */
function drawing(rows: { places: number[]; top: number; foot: number }[]) {
  const [width, height] = [300 * SCALE, 100 * SCALE];
  const data = new Uint8Array(width * height).fill(255);
  for (const { places, top, foot } of rows)
    for (const x of places)
      for (let y = top * SCALE; y < foot * SCALE; y++) data.fill(0, y * width + x * SCALE, y * width + x * SCALE + 2);
  return { data, width, height };
}

/**
 * From 20 to 215 points, so 14 lines enclose 13 boxes.
 */
const even = Array.from({ length: 14 }, (_, index) => 20 + 15 * index);

// Between rows, 50 - 36 = 14 points leave room for a caption, while 37 - 36 = 1 is under the 4
// that mark a table.
test.each([
  ['a row of boxes', [{ places: even, top: 20, foot: 36 }], [13]],
  ['the same with a line lost in the scan', [{ places: even.toSpliced(6, 1), top: 20, foot: 36 }], [13]],
  ['two rows with room for a caption', [20, 50].map((top) => ({ places: even, top, foot: top + 16 })), [13, 13]],
  ['the rows of a table', [20, 37].map((top) => ({ places: even, top, foot: top + 16 })), []],
  ['a table whose lines go through', [{ places: even, top: 20, foot: 80 }], []],
  ['columns of other widths', [{ places: even.map((x, index) => x + 6 * (index % 3)), top: 20, foot: 36 }], []],
])('%s', (_, rows, expected) => {
  expect(findLetterBoxes(drawing(rows), SCALE).map((row) => row.length - 1)).toEqual(expected);
});

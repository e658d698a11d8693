import { expect, test } from 'vitest';
import { slantedPrint } from './slanted-print.ts';

/** Letters of a line that rises by `slope`. The heads and feet of some reach further, as in "Jäger". */
function lineOf(count: number, slope: number) {
  return Array.from({ length: count }, (_, index) => {
    const [x1, foot] = [100 + 20 * index, Math.round(200 - slope * 20 * index)];
    const [head, tail] = [index % 4 === 0 ? 5 : 0, index % 5 === 2 ? 5 : 0];
    return { x1, x2: x1 + 14, y1: foot - 18 - head, y2: foot + tail, count: 99 };
  });
}

test.each([
  ['a stamp that rises', 9, 0.3, 1],
  ['one that falls', 9, -0.25, 1],
  ['a level line', 40, 0, 0],
  ['a line of a curved sheet', 40, 0.03, 0],
  ['a few letters', 4, 0.3, 0],
])('%s', (_, count, slope, found) => {
  expect(slantedPrint(lineOf(count, slope))).toHaveLength(found);
});

test('a level word whose first letters are high', () => {
  const word = lineOf(10, 0).map((letter, index) => ({ ...letter, y1: 170 + 2 * index, y2: 200 }));
  expect(slantedPrint(word)).toEqual([]);
});

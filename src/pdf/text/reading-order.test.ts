import { expect, test } from 'vitest';
import type { PlacedLine } from './placed-lines.ts';
import { readingOrder } from './reading-order.ts';
import type { TextLine } from './text-lines.ts';

const FULL = 'und diese Zeile reicht bis ganz an den Rand';

/** Lines 12 points apart, all as long as the column is wide. */
const column = (left: number, top: number, count: number): PlacedLine[] =>
  Array.from({ length: count }, (_, index) => {
    const line = { text: FULL, size: 10, items: [0] } as unknown as TextLine;
    return { line, left, right: left + 5 * FULL.length, baseline: top - 12 * index };
  });

test('a column goes on below a wide room, also where the next one has ended above it', () => {
  const [above, below, next] = [column(50, 700, 20), column(50, 442, 6), column(300, 700, 8)];
  const read = readingOrder([...above, ...below, ...next]).flatMap(({ lines }) => lines);
  expect(read).toEqual([...above, ...below, ...next]);
});

/*
 * Runs withDrawnEuros over three texts and a set of flat strokes, and expects a euro sign only
 * where two or three short strokes cross a C.
 */
import { expect, test } from 'vitest';
import { withDrawnEuros } from './drawn-euros.ts';

const stroke = (x: number, y: number, width = 5) => ({ x1: x, x2: x + width, y1: y, y2: y });

test('a C with two lines across it is a euro sign, and no other C', () => {
  const item = (str: string, x: number, y: number) => ({
    ...{ str, width: 5 * str.length, height: 10, fontName: 'f' },
    transform: [10, 0, 0, 10, x, y],
    letterStops: Array.from({ length: str.length + 1 }, (_, index) => index / str.length),
  });
  const items = [item('12,50 C je CD', 50, 700), item('Class C', 50, 680), item('9 C', 50, 660)];
  // The last two run below a whole text.
  const strokes = [stroke(79.5, 704.3), stroke(79.5, 702.8, 4.6), stroke(50, 683, 60), stroke(50, 684, 60)];
  // The C of '9 C' reaches from 60 to 65. The third stroke is 1.2 letters long, still below the
  // limit of 1.3, and three strokes count like two.
  const struck = [stroke(59.5, 664.3), stroke(59.5, 662.8, 4.6), stroke(59, 662.9, 6)];
  expect(withDrawnEuros(items, [...strokes, ...struck]).map(({ str }) => str)).toEqual([
    '12,50 € je CD',
    'Class C',
    '9 €',
  ]);
});

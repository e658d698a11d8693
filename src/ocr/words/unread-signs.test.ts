import { expect, test } from 'vitest';
import { hasUnreadSigns } from './unread-signs.ts';

const [width, height] = [300, 200];
const TOPS = [20, 80, 140];

/** Strokes within a square of 20 pixels, as [x, y, wide, high], once in each row. */
function drawn(...strokes: [number, number, number, number][]) {
  const data = new Uint8Array(width * height).fill(255);
  for (const top of TOPS)
    for (const [x, y, wide, high] of strokes)
      for (let row = top + y; row < top + y + high; row++)
        data.fill(0, row * width + 200 + x, row * width + 200 + x + wide);
  return { data, width, height };
}

const PLUS: [number, number, number, number][] = [
  [0, 8, 20, 4],
  [8, 0, 4, 20],
];
const BOX: typeof PLUS = [
  [0, 0, 20, 2],
  [0, 18, 20, 2],
  [0, 0, 2, 20],
  [18, 0, 2, 20],
];

test.each([
  ['a column of "+"', PLUS, [], true],
  ['of which the engine read each', PLUS, TOPS, false],
  ['of boxes to tick', BOX, [], false],
])('%s beside words', (_, strokes, read, expected) => {
  const single = TOPS.map((y1) => ({ x1: 200, y1, x2: 220, y2: y1 + 20, count: 140 }));
  const word = (text: string, x0: number, x1: number, top: number) => {
    const bbox = { x0, x1, y0: top - 4, y1: top + 24 };
    return { baseline: bbox, bbox, words: [{ text, confidence: 95, bbox }] };
  };
  const lines = [...TOPS.map((top) => word('Ferritin', 20, 120, top)), ...read.map((top) => word('+', 198, 222, top))];
  expect(hasUnreadSigns(drawn(...strokes), single, lines)).toBe(expected);
});

import { expect, test } from 'vitest';
import { addAccents } from './accents.ts';
import { drawn } from './drawn-words-fixture.ts';

type Box = Parameters<typeof drawn>[number];

const [HEAD, FOOT, WIDTH] = [40, 60, 14];

/** Marks as steps of boxes above the letter at `x`; "l" is the stem of a high letter in the same box. */
const MARKS: Readonly<Record<string, (x: number) => Box[]>> = {
  '´': (x) => [0, 1, 2].map((step) => [x + 4 + 2 * step, 34 - 2 * step, x + 6 + 2 * step, 36 - 2 * step]),
  '`': (x) => [0, 1, 2].map((step) => [x + 4 + 2 * step, 30 + 2 * step, x + 6 + 2 * step, 32 + 2 * step]),
  '^': (x) =>
    [0, 1, 2, 3, 4].map((step) => {
      const y = 30 + 2 * Math.abs(step - 2);
      return [x + 2 + 2 * step, y, x + 4 + 2 * step, y + 2];
    }),
  '~': (x) => [[x + 2, 32, x + 12, 35]],
  '¨': (x) => [
    [x + 2, 32, x + 5, 35],
    [x + 9, 32, x + 12, 35],
  ],
  l: (x) => [[x + 11, 28, x + 14, HEAD]],
  '¸': (x) => [[x + 5, FOOT, x + 9, FOOT + 7]],
};

/** A word whose second letter has a mark above or below it. */
function read(text: string, mark: string): string {
  const letters = [...text].map((sign, index) => ({ sign, x: 20 + 20 * index }));
  const marks = MARKS[mark](letters[1].x);
  const boxes = letters.map(({ x }): Box => [x, HEAD, x + WIDTH, FOOT]);
  const symbols = letters.map(({ sign, x }, index) => {
    const own = index === 1 ? marks : [];
    const y0 = Math.min(HEAD, ...own.map(([, top]) => top));
    return { text: sign, bbox: { x0: x, x1: x + WIDTH, y0, y1: Math.max(FOOT, ...own.map((box) => box[3])) } };
  });
  const bbox = { x0: 20, x1: 20 * letters.length + 14, y0: HEAD, y1: FOOT };
  const words = [{ text, confidence: 95, bbox, symbols }];
  addAccents(drawn(...boxes, ...marks), [{ baseline: bbox, bbox, words }]);
  return words[0].text;
}

test.each([
  ['mem', '´', 'mém'],
  ['mem', '`', 'mèm'],
  ['mäm', '`', 'màm'],
  ['mom', '^', 'môm'],
  ['mnm', '~', 'mñm'],
  ['mim', '´', 'mím'],
  ['mim', '¨', 'mïm'],
  ['mém', '¨', 'mëm'],
  ['mém', '´', 'mém'],
  ['mcm', '¸', 'mçm'],
  ['mctm', '¸', 'mctm'],
  ['mrüm', '~', 'mrüm'],
  ['mram', '~', 'mřam'],
  ['mäm', '¨', 'mäm'],
  ['mem', 'l', 'mem'],
  ['msm', '´', 'msm'],
])('"%s" with "%s" over its second letter', (text, mark, expected) => expect(read(text, mark)).toBe(expected));

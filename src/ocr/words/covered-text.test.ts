import { expect, test } from 'vitest';
import { hasCoveredText } from './covered-text.ts';
import type { OcrWord } from './words.ts';

const word = (text: string, confidence: number, x: number, y: number): OcrWord => {
  return { text, confidence, x0: x, x1: x + 40, baseline: y, size: 10, rect: [x, y, x + 40, y + 10] };
};

test.each([
  ['nonsense in several lines, as under a stamp', [10, 20, 25], [0, 14, 28], true],
  ['misread words in one line', [10, 20, 25], [0, 0, 0], false],
  ['misread words all over the page', [10, 20, 25], [0, 200, 400], false],
  ['unsure figures below each other', [55, 58, 50], [0, 14, 28], false],
])('%s', (_, confidences, places, expected) => {
  const words = confidences.map((confidence, index) => word('nac', confidence, 100 + 20 * index, places[index]));
  expect(hasCoveredText([word('besteht.', 95, 100, 40), ...words])).toBe(expected);
});

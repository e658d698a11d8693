/*
 * Checks with made-up words when enlargementForWords asks for a larger picture.
 */
import { expect, test } from 'vitest';
import { enlargementForWords } from './print-size.ts';

const wordsOf = (height: number, count: number, confidence = 95) =>
  Array.from({ length: count }, (_, index) => ({
    text: `${index},50`,
    confidence,
    x0: 0,
    x1: 20,
    baseline: 0,
    size: height,
    rect: [0, 0, 20, height] as [number, number, number, number],
  }));

// With the footer, the middle of 140 heights is still 8. Of the specks, confidence 50 drops 200,
// and the 5 left are fewer than the 20 needed.
test.each([
  ['a strongly reduced table', wordsOf(2.6, 100), true],
  ['a price list in small type', wordsOf(4.8, 100), false],
  ['a letter with a small footer', [...wordsOf(8, 100), ...wordsOf(3, 40)], false],
  ['specks', [...wordsOf(2, 200, 50), ...wordsOf(2, 5)], false],
])('of %s, whether a larger picture is read', (_, words, isEnlarged) =>
  expect(enlargementForWords(words) > 1).toBe(isEnlarged),
);

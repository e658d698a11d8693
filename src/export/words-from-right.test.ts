/*
 * Checks that single Arabic letters, given in either drawing order, are joined into one text in
 * reading order with their basic letter forms, while a number to their left stays apart.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../pdf/text/page-text-items.ts';
import { withWordsFromRight } from './words-from-right.ts';

const itemAt = (str: string, x: number, width: number): PageTextItem => ({
  str,
  width,
  transform: [10, 0, 0, 10, x, 700],
  height: 10,
  fontName: 'f',
});

// "عقد" and "جديد", whose letters are drawn in the shapes that they have in their words.
const LETTERS = [
  ['\ufecb', 72, 8],
  ['\ufed8', 66, 6],
  ['\ufeaa', 60, 6],
  ['\ufe9f', 50, 6],
  ['\ufeaa', 45, 5],
  ['\ufef3', 41, 4],
  ['\ufeaa', 36, 5],
] as const;

test.each([
  ['the right', LETTERS],
  ['the left', LETTERS.toReversed()],
])('Arabic letters drawn one by one from %s become words in the order of reading', (_, letters) => {
  // Letters of a word touch; the blank is the gap from 56 to 60. "12" ends at 32, also 4 before
  // the last letter.
  const items = [itemAt('12', 10, 22), ...letters.map(([letter, x, width]) => itemAt(letter, x, width))];
  const read = withWordsFromRight(items);
  // Items whose letters moved elsewhere stay as empty strings.
  expect(read).toHaveLength(items.length);
  expect(read.map(({ str }) => str).filter(Boolean)).toEqual(['12 ', 'عقد جديد']);
});

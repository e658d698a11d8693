/*
 * Lays out letters with a given room between them, draws the same boxes as ink, and checks where
 * addLostBlanks parts the word. Symbols and picture come from one list, so they agree about each
 * gap.
 */
import { expect, test } from 'vitest';
import { drawn, lineOf, word } from './drawn-words-fixture.ts';
import { addLostBlanks } from './lost-blanks.ts';

/** Letters of 8 pixels, in words 20 pixels high, with so much room between them. */
test.each([
  ['ab3€', [3, 11, 11], ['ab', '3', '€']],
  ['10m', [3, 11], ['10', 'm']],
  ['690,-€', [3, 3, 3, 3, 11], ['690,-', '€']],
  ['71a', [3, 3], ['71a']],
  ['1b', [8], ['1b']],
  ['1b', [14], ['1', 'b']],
  ['12,5', [3, 9, 9], ['12,5']],
])('%s with %j pixels between its letters is %j', (text, gaps, expected) => {
  let x = 10;
  const boxes = [...text].map((letter, index) => {
    if (index > 0) x += 8 + gaps[index - 1];
    return { text: letter, bbox: { x0: x, y0: 40, x1: x + 8, y1: 60 } };
  });
  // After the map, x is still the left edge of the last letter. partWord needs one symbol per
  // letter, or it gives the word back whole.
  const read = { ...word(text, 10, x + 8), symbols: boxes };
  const image = drawn(...boxes.map(({ bbox }) => [bbox.x0, 40, bbox.x1, 60] as [number, number, number, number]));
  const line = lineOf(read);
  addLostBlanks(image, [line]);
  expect(line.words.map((part) => part.text)).toEqual(expected);
});

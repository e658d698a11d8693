/*
 * Feeds hand-placed items to `endLines` and shows each line end it sets as "|".
 */
import { expect, test } from 'vitest';
import { endLines } from './line-ends.ts';

const item = (str: string, x: number, y: number, width: number, more = {}) => ({
  str,
  transform: [10, 0, 0, 10, x, y],
  width,
  ...more,
});

// At size 10 a line ends beyond 7 beside, 5 back or 4 ahead. So 0.5 ahead and 4 up still join,
// while the title drawn twice goes back 19.7 and is parted.
test.each([
  ['a word in two pieces', [item('Muster', 0, 0, 30), item('mann', 30.5, 0, 20)], 'Mustermann'],
  ['a raised figure', [item('Wort', 0, 0, 20), item('1', 20, 4, 3)], 'Wort1'],
  ['fields of a flattened form', [item('Anna', 0, 50, 20), item('Berlin', 0, 0, 30)], 'Anna|Berlin'],
  ['fields beside each other', [item('Anna', 0, 0, 20), item('', 0, 0, 0), item('Berlin', 90, 0, 30)], 'Anna|Berlin'],
  ['a title drawn twice', [item('Anna', 0, 0, 20), item('Anna', 0.3, 0, 20)], 'Anna|Anna'],
  ['what is apart already', [item('a', 0, 0, 5, { hasEOL: true }), item('b ', 0, 9, 5), item('c', 0, 40, 5)], 'a|b c'],
])('%s', (_, items, text) => {
  expect(
    endLines(items)
      .map(({ str, ...rest }) => ('hasEOL' in rest && rest.hasEOL ? `${str}|` : str))
      .join(''),
  ).toBe(text);
});

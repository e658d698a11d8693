/*
 * Checks how linesSideBySide lines up two cells of one table row. Each string is a typed line, +
 * marks where it was broken to the cell's width, and an empty string is a blank line.
 */
import { expect, test } from 'vitest';
import type { LayoutToken } from '../../pdf/typesetting/typesetter.ts';
import { linesSideBySide } from './lines-side-by-side.ts';

const line = (text: string): LayoutToken[] => [{ text, run: { text }, width: 0, space: 0, after: 'end' }];

test.each([
  ['a text that takes more lines than it had', ['a+a', 'b'], ['1', '2'], ['a', 'a', 'b'], ['1', '', '2']],
  ['a text that takes fewer', ['a', 'b', 'c'], ['1', '', '2', '3'], ['a', '', 'b', 'c'], ['1', '', '2', '3']],
  ['lines that don’t belong together', ['a+a', 'b'], ['1', '2', '3'], ['a', 'a', 'b'], ['1', '2', '3']],
  ['gaps in both', ['a', '', 'b+b', 'c'], ['1', '2', '', '3'], ['a', '', 'b', 'b', 'c'], ['1', '2', '', '3']],
  ['one text beside several lines', ['a+a'], ['1', '2'], ['a', 'a'], ['1', '2']],
])('%s', (_, items, amounts, ...expected) => {
  // 'a+a' becomes one typed line of two lines, so the amount beside it needs one blank line below.
  const cells = [items, amounts].map((typed) => typed.map((text) => text.split('+').map(line)));
  const placed = linesSideBySide(cells);
  expect(placed.map((lines) => lines.map((tokens) => tokens[0]?.text ?? ''))).toEqual(expected);
});

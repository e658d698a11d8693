/*
 * Runs the page-range parser on typed texts, mostly for ten pages, and pins both the 0-based
 * indices it returns and the exact sentences it throws.
 */
import { expect, test } from 'vitest';
import { parseOptionalPageRange, parsePageRange } from './page-range.ts';

// Order is part of the result: "3, 1-3" gives [2, 0, 1], because page 3 keeps the place of its
// first mention.
test.each([
  ['1-3, 5, 8-', [0, 1, 2, 4, 7, 8, 9]],
  ['-', [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]],
  ['bis 4', [0, 1, 2, 3]],
  ['8 bis', [7, 8, 9]],
  ['9–10; 9', [8, 9]],
  ['3, 1-3', [2, 0, 1]],
])('%s', (text, pages) => expect(parsePageRange(text, 10)).toEqual(pages));

test.each([
  ['1, 0', '„0“ liegt außerhalb von 1 bis 10.'],
  ['5-3', '„5-3“ liegt außerhalb von 1 bis 10.'],
  ['11', '„11“ liegt außerhalb von 1 bis 10.'],
  ['2-3-4', '„2-3-4“ ist keine Seitenangabe. Beispiel: 1-3, 5, 8-'],
  ['a', '„a“ ist keine Seitenangabe. Beispiel: 1-3, 5, 8-'],
  [', ;', 'Gib mindestens eine Seite an.'],
])('%s is refused', (text, message) => expect(() => parsePageRange(text, 10)).toThrow(message));

test('an empty field means all pages', () => {
  expect(parseOptionalPageRange('  ', 10)).toBeUndefined();
  expect(parseOptionalPageRange('2-', 3)).toEqual([1, 2]);
});

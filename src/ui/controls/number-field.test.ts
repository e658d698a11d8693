/*
 * Covers text that falls back to the default, zero with and without `allowsZero`, and a decimal
 * comma between spaces.
 */
import { expect, test } from 'vitest';
import { typedNumber } from './number-field.tsx';

test.each([
  ['', 28, false, 28],
  ['abc', 28, true, 28],
  ['0', 9, false, 9],
  ['0', 28, true, 0],
  [' 10,5 ', 9, false, 10.5],
  ['500', 9, false, 500],
])('"%s" in a field with the default %i', (text, fallback, allowsZero, expected) => {
  expect(typedNumber(text, fallback, allowsZero)).toBe(expected);
});

/*
 * Runs pairs of touching texts through `areTwoValues`, with the expected answer last in each row.
 */
import { expect, test } from 'vitest';
import { areTwoValues } from './touching-values.ts';

// "31.1" and "2.2009" fail only because together they read as a day, "31.12.2009".
test.each([
  ['120/2007', '1,250', true],
  ['64,267', '46,672', true],
  ['12/21/2008', '5,703', true],
  ['12.5', '14.7', true],
  ['Republic', '368.5', true],
  // Parts of one number, one day or one word.
  ['1,2', '50', false],
  ['12', '3,456', false],
  ['0.1', '25', false],
  ['31.1', '2.2009', false],
  ['prices', '(2)', false],
  ['CO', '2.5', false],
  ['64,267', 'kg', false],
])('"%s" and "%s" are two values: %s', (before, next, areTwo) => {
  expect(areTwoValues(before, next)).toBe(areTwo);
});

/*
 * Feeds misread amounts to `withMendedMarks` and checks the mended text, and that sound amounts
 * and dates are left alone.
 */
import { expect, test } from 'vitest';
import { withMendedMarks } from './amount-marks.ts';

// The last value is false where the marks don't part the digits in threes, as in "3.39".
test.each<[string, string, boolean]>([
  ['8,533,59', '8.533,59', true],
  ['4‚674,41', '4.674,41', true],
  ['1.719/90', '1.719,90', true],
  ['-12,345,00€', '-12.345,00€', true],
  ['3.39,40', '339,40', false],
  ['37:5,08', '375,08', false],
  ['12.34,567,89', '1.234.567,89', false],
  ['4.:349.70', '4.349,70', false],
  ['1..5:37.19', '1.537,19', false],
])('%s is meant as %s', (read, text, isSure) => expect(withMendedMarks(read)).toEqual({ text, isSure }));

// "01.12,26" stays because "01.12" may be a day.
test.each(['1.234,56', '339,40', '12/26', '01.12,26', '31,12,26', '8,533.59', '01.12.2026', '3.1', '3.2.10', '12:30'])(
  '%s stays',
  (text) => expect(withMendedMarks(text)).toBeUndefined(),
);

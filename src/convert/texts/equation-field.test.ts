/*
 * Checks equationText against plain fractions, a root inside a fraction, raised text and a field
 * without an equation.
 */
import { expect, test } from 'vitest';
import { equationText } from './equation-field.ts';

test.each([
  [' EQ \\f(3;4) ', '3/4'],
  ['EQ \\f(1,2)', '1/2'],
  ['EQ \\f(3,5 + x;\\r(3;8))', '(3,5 + x)/³√8'],
  ['EQ x\\s\\up8(2)', 'x2'],
  [' PAGE ', ''],
])('the field %s says %s', (code, text) => {
  expect(equationText(code)).toBe(text);
});

/*
 * Checks that csvText puts an apostrophe before possible formulas, spares harmless signs and
 * doubles quotation marks.
 */
import { expect, test } from 'vitest';
import { csvText } from './csv.ts';

test.each([
  ['=1+2', "'=1+2"],
  ['+49/30/123', "'+49/30/123"],
  ['-A1', "'-A1"],
  ['-', '-'],
  ['+49 (0)30 123456', '+49 (0)30 123456'],
  ['a;"b"', '"a;""b"""'],
])('%s is written as %s', (text, cell) => {
  expect(csvText([[text]])).toBe(`\ufeff${cell}\r\n`);
});

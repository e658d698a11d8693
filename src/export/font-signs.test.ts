/*
 * Checks which character `withFontSigns` gives for signs of TeX, symbol and dingbat fonts, and
 * whether it moves them.
 */
import { expect, test } from 'vitest';
import { withFontSigns } from './font-signs.ts';

test.each([
  ['CMSY10', '◦', '◦', 0],
  ['ABCDEF+LMMathExtension10-Regular', '∑', '∑', -7.5],
  ['CMSY10', '√', '√', -7.5],
  ['CMEX10', '∑', '∑', -7.5],
  ['SymbolMT', '\uf0a3', '≤', 0],
  ['ABCDEF+OpenSymbol', '\uf0a8', '☐', 0],
  ['ABCDEF+OpenSymbol', '\uf095', '•', 0],
  ['ZapfDingbats', '4', '✔', 0],
])('in %s, %j is %j', (name, str, text, y) => {
  // At size 10, a hanging sign moves by 0.75 × 10, from 0 to -7.5.
  expect(withFontSigns({ str, transform: [10, 0, 0, 10, 0, 0] }, { name })).toMatchObject({
    str: text,
    transform: [10, 0, 0, 10, 0, y],
  });
});

// Size 7 is below the limit of 8.2; the ring of size 10 above stays a ring.
test('a small ring is the sign of degrees', () => {
  expect(withFontSigns({ str: '◦', transform: [7, 0, 0, 7, 0, 4] }, { name: 'ABCDEF+CMSY7' }).str).toBe('°');
});

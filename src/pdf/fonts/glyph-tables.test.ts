/*
 * Checks the glyph tables at codes where the two encodings differ or have gaps, and then the ways
 * in which glyphCodePoint finds a character: tables, hexadecimal names and the font's own names.
 */
import { expect, test } from 'vitest';
import { glyphCodePoint, STANDARD_GLYPHS, WIN_ANSI_GLYPHS } from './glyph-tables.ts';

test.each([
  ['WinAnsi', WIN_ANSI_GLYPHS, { 39: 'quotesingle', 96: 'grave', 128: 'Euro', 129: undefined, 159: 'Ydieresis' }],
  ['WinAnsi', WIN_ANSI_GLYPHS, { 160: 'space', 173: 'hyphen', 223: 'germandbls', 255: 'ydieresis' }],
  [
    'Standard',
    STANDARD_GLYPHS,
    { 39: 'quoteright', 96: 'quoteleft', 161: 'exclamdown', 176: undefined, 208: 'emdash' },
  ],
  ['Standard', STANDARD_GLYPHS, { 225: 'AE', 232: 'Lslash', 241: 'ae', 245: 'dotlessi', 251: 'germandbls' }],
])('%s has its glyphs at their codes', (_, table, expected) => {
  // Object keys are strings, while the tables have numbers as keys. An expected undefined means
  // that the code has no entry.
  for (const [code, name] of Object.entries(expected)) expect(table.get(Number(code))).toBe(name);
});

test('glyph names give their characters', () => {
  // Both private code points get the name x.alt, so the lookup has to settle on the first, 0xe001.
  const own = {
    characterSet: [65, 0xe001, 0xe002],
    glyphForCodePoint: (code: number) => ({ name: code > 65 ? 'x.alt' : 'A' }),
  };
  const cases = {
    Euro: 0x20ac,
    uni20AC: 0x20ac,
    u1F600: 0x1f600,
    space: 32,
    hyphen: 45,
    nbspace: 0xa0,
    afii10049: 0x42f,
    lessequal: 0x2264,
    dcroat: 0x111,
    SF100000: 0x2500,
    ffl: 0xfb04,
  };
  for (const [name, codePoint] of Object.entries(cases)) expect(glyphCodePoint(name)).toBe(codePoint);
  expect(glyphCodePoint('uni20ac')).toBeUndefined();
  expect(glyphCodePoint('x.alt', own)).toBe(0xe001);
  // Codes 32 to 126 make 95; quoteright and quoteleft replace entries there and add none.
  expect(STANDARD_GLYPHS.size).toBe(95 + 54);
});

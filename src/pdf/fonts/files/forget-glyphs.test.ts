/*
 * Builds a tiny compact font by hand, forgets all its glyphs but A, and reads it before and after.
 * The file is put together in two passes, since its dictionary must name offsets that depend on
 * its own length. What is left is checked by code, by glyph name and in the raw bytes.
 */
import { expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../../../formats/bytes.ts';
import { readCompactFont } from './compact-font.ts';
import { forgetCompactGlyphs } from './forget-glyphs.ts';

const word = (value: number) => [value >> 8, value & 255];
const bytesOf = (text: string) => [...encodeLatin1(text)];

/**
 * Offsets count from 1 and take one byte each, so the items must stay below 255 bytes together.
 * Lengths 1, 10, 10 and 10 give 1, 2, 12, 22 and 32.
 */
function list(items: readonly number[][]): number[] {
  const ends = items.map((_, index) => 1 + items.slice(0, index + 1).flat().length);
  return items.length > 0 ? [...word(items.length), 1, 1, ...ends, ...items.flat()] : word(0);
}

/** A file with a square for K, for a glyph with a name of its own and for A, which have the codes 1 to 3. */
function compactFile(): Uint8Array {
  const [charset, encoding, charStrings] = [15, 16, 17];
  // Each offset takes three bytes even while unknown, so `start([])` already has the final length.
  const places = (offsets: number[]) =>
    [charset, encoding, charStrings].flatMap((key, index) => [28, ...word(offsets[index] ?? 0), key]);
  const start = (offsets: number[]) => [
    ...[1, 0, 4, 1],
    ...list([bytesOf('Test')]),
    ...list([places(offsets)]),
    ...list([bytesOf('afii10017')]),
    ...list([]),
  ];
  const names = [0, ...word(44), ...word(391), ...word(34)];
  const codes = [0, 3, 1, 2, 3];
  // Goes right, up and left by 50 from 10, 10.
  const square = [149, 149, 21, 189, 6, 189, 7, 89, 6, 14];
  const at = start([]).length;
  const offsets = [at, at + names.length, at + names.length + codes.length];
  return Uint8Array.from([...start(offsets), ...names, ...codes, ...list([[14], square, square, square])]);
}

test('a forgotten letter of a compact file leaves neither its outline nor its name and code', () => {
  const whole = readCompactFont(compactFile());
  expect([...whole.encoding!]).toEqual([
    [1, 'K'],
    [2, 'afii10017'],
    [3, 'A'],
  ]);
  // Only code 3 stays taken, so the lost glyphs share the first free code, 0.
  const changed = forgetCompactGlyphs(compactFile(), new Set(['A']));
  const font = readCompactFont(changed);
  expect([...font.encoding!]).toEqual([
    [0, '.notdef'],
    [3, 'A'],
  ]);
  expect(['K', 'afii10017', 'A'].map((name) => font.drawsCode(0, name))).toEqual([false, false, true]);
  expect(decodeLatin1(changed)).not.toContain('afii');
});

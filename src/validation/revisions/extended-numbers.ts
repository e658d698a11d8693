/** Finds text that was set so close to a signed number that people read both as one: three zeros behind a price. */

import { invertMatrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import type { PlacedGlyph } from './annotation-glyphs.ts';

/** As shares of the text size. */
const FARTHEST = 0.7;
const DEEPEST = 0.3;
/** Of the other's size; with more difference nobody takes them for one number. */
const SMALLEST = 0.6;

const PART_OF_NUMBER = /^[\p{N}.,'’]$/u;

const heightOf = ({ matrix }: PlacedGlyph) => Math.hypot(matrix[2], matrix[3]);

/** Whether `next` goes on where `glyph` ends. */
function follows(glyph: PlacedGlyph, next: PlacedGlyph): boolean {
  const [small, large] = [heightOf(glyph), heightOf(next)].sort((a, b) => a - b);
  if (small === 0 || small < SMALLEST * large) return false;
  const [x, y] = transformPoint(invertMatrix(glyph.matrix), [next.matrix[4], next.matrix[5]]);
  return x > glyph.width - DEEPEST && x < glyph.width + FARTHEST && Math.abs(y) < DEEPEST;
}

export function extendsNumber(signed: readonly PlacedGlyph[], added: readonly PlacedGlyph[]): boolean {
  const numbers = added.filter(({ text }) => PART_OF_NUMBER.test(text));
  if (numbers.length === 0) return false;
  return signed
    .filter(({ text }) => /\p{N}/u.test(text))
    .some((digit) => numbers.some((other) => follows(digit, other) || follows(other, digit)));
}

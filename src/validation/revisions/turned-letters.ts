/** Finds letters of an entry that are drawn so that they read as others: a "99" turned upside down, or "21" for "12". */

import { invertMatrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import type { PlacedGlyph } from './annotation-glyphs.ts';

/** In degrees. Further from upright, a "9" looks like a "6". */
const MOST_TURNED = 135;
const PART_OF_NUMBER = /^[\p{N}.,]$/u;
/** As shares of a digit's width and of the text size. */
const LEAST_STEP = 0.3;
const NEXT_LINE = -0.5;

const turnBetween = (one: number, other: number) => Math.abs(((((one - other) % 360) + 540) % 360) - 180);

/** `upright`: by how many degrees text may be turned, as the page is shown and as the field was made. */
function isUpsideDown({ matrix: [a, b, c, d] }: PlacedGlyph, upright: readonly number[]): boolean {
  const turn = (Math.atan2(b, a) * 180) / Math.PI;
  return a * d < b * c || upright.every((angle) => turnBetween(turn, angle) > MOST_TURNED);
}

/** Of one number, whose signs people read from the left. */
function isOutOfOrder(glyph: PlacedGlyph, next: PlacedGlyph | undefined): boolean {
  const [a, b, c, d] = glyph.matrix;
  if (!next || a * d === b * c || ![glyph, next].every(({ text }) => PART_OF_NUMBER.test(text))) return false;
  const [x, y] = transformPoint(invertMatrix(glyph.matrix), [next.matrix[4], next.matrix[5]]);
  return x < LEAST_STEP * glyph.width && y > NEXT_LINE;
}

export function readsOtherwise(glyphs: readonly PlacedGlyph[], upright: readonly number[]): boolean {
  return glyphs.some((glyph, index) => isUpsideDown(glyph, upright) || isOutOfOrder(glyph, glyphs[index + 1]));
}

/** The outline of one glyph of a TrueType file. */

import type { Point } from '../../geometry/matrix.ts';
import type { Outline } from './program-outlines.ts';

/**
 * Decodes the points of a simple glyph into one list per contour, scaled, without telling curve
 * control points apart. One position, `at`, runs through contour ends, instructions, flags, x
 * steps and y steps in turn, so the flags must be complete before x, and x before y.
 */
const [SHORT_X, SHORT_Y, REPEATED, SAME_X, SAME_Y] = [2, 4, 8, 16, 32];

/** `start` is where the glyph begins; `undefined` for one that is put together from others. */
export function trueTypeOutline(view: DataView, start: number, scale: number): Outline | undefined {
  const count = view.getInt16(start);
  if (count <= 0) return undefined;
  const ends = Array.from({ length: count }, (_, contour) => view.getUint16(start + 10 + 2 * contour));
  let at = start + 10 + 2 * count;
  at += 2 + view.getUint16(at);
  const flags: number[] = [];
  while (flags.length <= ends[count - 1]) {
    const flag = view.getUint8(at++);
    flags.push(flag);
    for (let more = flag & REPEATED ? view.getUint8(at++) : 0; more > 0; more--) flags.push(flag);
  }
  const readAxis = (short: number, same: number) => {
    let value = 0;
    return flags.map((flag) => {
      // A short step is one byte, with its sign in the `same` bit. Otherwise that bit means no
      // step at all: steps of 10, -3 and none give 10, 7, 7 before scaling.
      if (flag & short) value += flag & same ? view.getUint8(at++) : -view.getUint8(at++);
      else if (!(flag & same)) {
        value += view.getInt16(at);
        at += 2;
      }
      return value * scale;
    });
  };
  const xs = readAxis(SHORT_X, SAME_X);
  const ys = readAxis(SHORT_Y, SAME_Y);
  return ends.map((end, contour) => {
    const first = contour === 0 ? 0 : ends[contour - 1] + 1;
    return xs.slice(first, end + 1).map((x, index): Point => [x, ys[first + index]]);
  });
}

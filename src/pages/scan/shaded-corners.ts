/** A hard shadow ends the bright part of a sheet too early. Its sides run on in the shadow, and end at the true corners. */

import type { Point } from '../../pdf/geometry/matrix.ts';
import type { Corners } from './scan-geometry.ts';

/** Levels by which paper is brighter than what it lies on, also in a shadow. */
const LEAST_STEP = 7;
/** Of the contrast at the lit part of the side, what is left at least. A shadow darkens paper and table alike; the grain of a board has far less. */
const LEAST_CONTRAST = 0.4;
/** Where the lit part of a side is measured, as shares of its length. */
const LIT = [0.5, 0.6, 0.7, 0.8, 0.9];
/** Pixels from a side to what is compared on either hand of it. */
const BESIDE = [2, 3, 4];
/** Pixels along a side that are compared together: a photo is never without noise. */
const TOGETHER = [-1, 0, 1];
/** Pixels in which a fold, a finger or the rim of the shadow may hide the side. */
const LONGEST_GAP = 6;
const LEAST_LENGTH = 8;

/** Gives nothing outside the photo. */
type LightAt = (x: number, y: number) => number | undefined;

/** Where the side that comes from `from` ends behind `corner`; `hand` is 1 where the sheet lies on its right. */
function endOfSide(from: Point, corner: Point, hand: 1 | -1, lightAt: LightAt): { end: Point; length: number } {
  const [dx, dy] = [corner[0] - from[0], corner[1] - from[1]];
  const size = Math.hypot(dx, dy) || 1;
  const [alongX, alongY] = [dx / size, dy / size];
  const [outX, outY] = [alongY * hand, -alongX * hand];
  const lightBeside = (at: number) => {
    let [insides, outsides] = [0, 0];
    for (const near of TOGETHER) {
      const [x, y] = [corner[0] + alongX * (at + near), corner[1] + alongY * (at + near)];
      for (const by of BESIDE) {
        const [inside, outside] = [lightAt(x - outX * by, y - outY * by), lightAt(x + outX * by, y + outY * by)];
        if (inside === undefined || outside === undefined) return undefined;
        insides += inside;
        outsides += outside;
      }
    }
    const compared = TOGETHER.length * BESIDE.length;
    return { step: (insides - outsides) / compared, contrast: insides / Math.max(1, outsides) - 1 };
  };
  const lit = LIT.map((share) => lightBeside((share - 1) * size)?.contrast ?? 0).sort((a, b) => a - b);
  const leastContrast = LEAST_CONTRAST * lit[LIT.length >> 1];
  let length = 0;
  for (let at = 1; at - length <= LONGEST_GAP; at++) {
    const found = lightBeside(at);
    if (!found) break;
    if (found.step > LEAST_STEP && found.contrast > leastContrast) length = at;
  }
  return { end: [corner[0] + alongX * length, corner[1] + alongY * length], length };
}

export function withShadedCorners(corners: Corners, lightAt: LightAt): Corners {
  const whole = corners.map((corner, index) => {
    const sides = [
      endOfSide(corners[(index + 3) % 4], corner, 1, lightAt),
      endOfSide(corners[(index + 1) % 4], corner, -1, lightAt),
    ];
    const { end, length } = sides[0].length > sides[1].length ? sides[0] : sides[1];
    return length < LEAST_LENGTH ? corner : end;
  });
  return [whole[0], whole[1], whole[2], whole[3]];
}

/** Tells red print from black in the picture of a page, also in a shadow, on coloured paper and under a stamp. */

import type { Rect } from '../../pdf/geometry/rect.ts';
import type { Pixels } from '../../pdf/raster/pixels.ts';

/** Levels by which ink is darker than its paper in some light. */
const LEAST_INK = 48;
/**
 * Of the green and blue light that it takes away, what red ink takes away of the red at most: in small print of a coarse
 * scan, twice as much as on paper. Black takes all.
 */
const MOST_RED_TAKEN = 0.68;
/** How far green and blue may be apart, as a share of the stronger one: neither orange nor pink. */
const MOST_TINT = 0.2;
/** The share of black pixels that makes it black text under a red stamp. */
const MOST_BLACK = 0.35;

export const middleOf = (values: number[]) => values.sort((one, other) => one - other)[values.length >> 1];

/** Whether what is printed in an area is red. It is given in pixels, and mostly paper. */
export function isRedPrint({ data, width, height }: Pixels, [left, top, right, bottom]: Rect): boolean {
  const pixels: number[] = [];
  for (let y = Math.max(0, Math.floor(top)); y < Math.min(height, bottom); y++) {
    for (let x = Math.max(0, Math.floor(left)); x < Math.min(width, right); x++) pixels.push(4 * (y * width + x));
  }
  if (pixels.length === 0) return false;
  // In a shadow or on coloured paper, white isn't white.
  const paper = [0, 1, 2].map((light) => middleOf(pixels.map((at) => data[at + light])));
  let [ink, black] = [0, 0];
  const taken = [0, 0, 0];
  for (const at of pixels) {
    const [red, green, blue] = paper.map((level, light) => level - data[at + light]);
    if (Math.max(red, green, blue) < LEAST_INK) continue;
    ink++;
    if (red > 0.8 * Math.max(green, blue)) black++;
    [red, green, blue].forEach((level, light) => {
      taken[light] += level;
    });
  }
  const [red, green, blue] = taken;
  const isTinted = Math.abs(green - blue) > MOST_TINT * Math.max(green, blue);
  return ink > 0 && black < MOST_BLACK * ink && !isTinted && red < MOST_RED_TAKEN * Math.min(green, blue);
}

/** How large a scan's text is: scanners that note no resolution make sheets of twice or four times the size. */

import type { GrayImage } from '../../../pdf/raster/gray-page.ts';
import { groundOf } from './scan-ground.ts';
import { findPieces, inkOf } from './scan-ink.ts';

/** In points: the long side of an A3 sheet. */
const LARGEST_SHEET = 1200;
/** In points: half of the letters of a form are higher, in both directions the smallest and largest that count. */
const USUAL_LETTER = 5.6;
const [LOWEST_LETTER, LARGEST_LETTER] = [3.5, 60];
const FEWEST_LETTERS = 50;
/** Below, it is a large sheet with somewhat large letters. */
const LEAST_ENLARGEMENT = 1.4;

/** By how much the sheet is larger than the one on paper; 1 for usual sizes. `scale` is pixels per point. */
export function enlargementOf(image: GrayImage, scale: number): number {
  if (Math.max(image.width, image.height) <= LARGEST_SHEET * scale) return 1;
  const heights = findPieces(inkOf(image, groundOf(image, scale)))
    .filter(
      ({ x1, x2, y1, y2 }) => y2 - y1 >= LOWEST_LETTER * scale && Math.max(x2 - x1, y2 - y1) <= LARGEST_LETTER * scale,
    )
    .map(({ y1, y2 }) => (y2 - y1) / scale)
    .sort((a, b) => a - b);
  const enlargement = heights[heights.length >> 1] / USUAL_LETTER;
  return heights.length >= FEWEST_LETTERS && enlargement >= LEAST_ENLARGEMENT ? enlargement : 1;
}

/**
 * The marks that end a word, as in "Stk.", "79,–" or "12,50-". They are too small to be taken for letters, and are lost
 * when they are cut off.
 */

import { findPieces } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { PixelBox } from '../words/words.ts';
import { wordInk } from './word-ink.ts';

/** Of a word's height: how far its marks reach, and how near each stands. */
const [REACH, NEAR] = [1.6, 0.5];
/** Of the same: how large a point or comma is, how wide at most, and how high. */
const [SMALLEST, WIDEST, LARGEST] = [0.06, 0.3, 0.5];
/** Of the same: how long a dash is, how thick at most, and where it stands, from the head. */
const [SHORTEST, LONGEST, THICKEST, HIGHEST, LOWEST] = [0.2, 1, 0.2, 0.35, 0.85];

/** The box of some letters with the marks behind them. */
export function withMarksBehind(image: GrayImage, box: PixelBox): PixelBox {
  const height = box.y1 - box.y0;
  const seen = wordInk(
    image,
    { ...box, x1: box.x1 + Math.ceil(REACH * height), y1: box.y1 + Math.ceil(LARGEST * height) },
    0,
  );
  if (!seen) return box;
  const { ink, left, top } = seen;
  let end = box.x1;
  for (const { x1, y1, x2, y2 } of findPieces(ink).sort((a, b) => a.x1 - b.x1)) {
    const [wide, high] = [x2 - x1, y2 - y1].map((length) => length / height);
    const [head, foot] = [y1, y2].map((y) => (y + top - box.y0) / height);
    const isPoint = Math.min(wide, high) > SMALLEST && wide < WIDEST && high < LARGEST && head > 1 - WIDEST && head < 1;
    const isDash = wide > SHORTEST && wide < LONGEST && high < THICKEST && head > HIGHEST && foot < LOWEST;
    const isNear = left + x1 >= end && left + x1 - end < NEAR * height && x2 < ink.width;
    if (isNear && (isPoint || isDash)) end = left + x2;
  }
  return { ...box, x1: end };
}

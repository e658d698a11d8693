/** Finds a letter or digit that is another in the second of two drawings, however alike the two signs are. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';

/** Pixels to each side that count with one. */
const REACH = 2;
/**
 * Of 255, on average over these pixels, where the pages are drawn at three pixels a point. What another program wrote
 * anew, a hair beside its place, stays below; a 6 for an 8 is above from 8 points on.
 */
const OTHER_SIGN = 44;

/** The sum of the pixels around each one: that of a thin line is the same however it was smoothed. */
function sumsAround({ data, width, height }: GrayImage): Uint16Array {
  const rows = new Uint16Array(width * height);
  const sums = new Uint16Array(width * height);
  for (let y = 0; y < height; y++) {
    let sum = 0;
    for (let x = -REACH, at = y * width; x < width - REACH; x++) {
      sum += data[at + x + REACH];
      if (x > REACH) sum -= data[at + x - REACH - 1];
      if (x >= REACH) rows[at + x] = sum;
    }
  }
  // Row by row, as going down the columns would miss the processor's cache at each step.
  const running = new Uint16Array(width);
  for (let y = -REACH; y < height - REACH; y++) {
    const [entering, leaving, at] = [(y + REACH) * width, (y - REACH - 1) * width, y * width];
    for (let x = 0; x < width; x++) {
      running[x] += rows[entering + x] - (y > REACH ? rows[leaving + x] : 0);
      if (y >= REACH) sums[at + x] = running[x];
    }
  }
  return sums;
}

/** Both are drawn at the same scale. What only the larger one has room for isn't looked at. */
export function hasOtherSign(before: GrayImage, after: GrayImage): boolean {
  const most = OTHER_SIGN * (2 * REACH + 1) ** 2;
  const [old, now] = [sumsAround(before), sumsAround(after)];
  const [width, height] = [Math.min(before.width, after.width), Math.min(before.height, after.height)];
  /** Whether the other page has nothing like it there, nor a pixel beside that place. */
  const isAlone = (sum: number, sums: Uint16Array, stride: number, x: number, y: number) => {
    for (let row = y - 1; row <= y + 1; row++) {
      for (let column = x - 1; column <= x + 1; column++) {
        if (Math.abs(sum - sums[row * stride + column]) <= most) return false;
      }
    }
    return true;
  };
  for (let y = REACH + 1; y < height - REACH - 1; y++) {
    for (let x = REACH + 1; x < width - REACH - 1; x++) {
      const [was, is] = [old[y * before.width + x], now[y * after.width + x]];
      if (Math.abs(was - is) <= most) continue;
      if (isAlone(was, now, after.width, x, y) || isAlone(is, old, before.width, x, y)) return true;
    }
  }
  return false;
}

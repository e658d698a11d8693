/** Two gray pages as one picture: red where only the old one has ink, green where only the new one has. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { Pixels } from '../../pdf/raster/pixels.ts';

const INK_THRESHOLD = 200;
const ONLY_OLD = [214, 40, 57];
const ONLY_NEW = [6, 140, 80];
/** How strongly what is the same still shows. */
const FADE = 0.3;

const grayAt = (image: GrayImage | undefined, x: number, y: number) =>
  image && x >= 0 && y >= 0 && x < image.width && y < image.height ? image.data[y * image.width + x] : 255;

interface Difference extends Pixels {
  /** The share of pixels that differ. */
  changed: number;
  /** Every pixel has the very same gray. */
  isSame: boolean;
}

/** A missing page, and what lies beyond the smaller one, counts as white. */
export function diffGrayImages(before?: GrayImage, after?: GrayImage): Difference {
  const width = Math.max(before?.width ?? 1, after?.width ?? 1);
  const height = Math.max(before?.height ?? 1, after?.height ?? 1);
  const data = new Uint8ClampedArray(width * height * 4).fill(255);
  let count = 0;
  let isSame = true;
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at += 4) {
      const [old, gray] = [grayAt(before, x, y), grayAt(after, x, y)];
      if (gray !== old) isSame = false;
      const wasInk = old < INK_THRESHOLD;
      const isInk = gray < INK_THRESHOLD;
      if (wasInk !== isInk) {
        data.set(isInk ? ONLY_NEW : ONLY_OLD, at);
        count++;
      } else if (gray < 255) data.fill(Math.round(255 - (255 - gray) * FADE), at, at + 3);
    }
  }
  return { width, height, data, changed: count / (width * height), isSame };
}

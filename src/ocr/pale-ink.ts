/** Pale letters, such as the grey foot of a letter, made as dark as others: the engine takes them for stains. */

import { darkestAround, groundOf } from '../forms/detection/scans/scan-ground.ts';
import type { GrayImage } from '../pdf/raster/gray-page.ts';

/** In points: as far away as the darkest part of the same letter. */
const REACH = 3;
/** Of the paper's light, that ink takes away. What takes less shines through from the back of the sheet. */
const LEAST_INK = 0.16;
const ENOUGH_INK = 0.75;

/** `scale` is pixels per point. */
export function deepenPaleInk(image: GrayImage, scale: number): GrayImage {
  const { data, width, height } = image;
  const [ground, darkest] = [groundOf(image, scale), darkestAround(image, scale, REACH)];
  const result = data.slice();
  for (let y = 0, at = 0; y < height; y++) {
    const row = (y >> 1) * ground.width;
    for (let x = 0; x < width; x++, at++) {
      const paper = ground.data[row + (x >> 1)];
      const ink = 1 - darkest.data[row + (x >> 1)] / paper;
      if (ink < LEAST_INK || ink >= ENOUGH_INK || data[at] >= paper) continue;
      result[at] = Math.max(0, paper - ((paper - data[at]) * ENOUGH_INK) / ink);
    }
  }
  return { data: result, width, height };
}

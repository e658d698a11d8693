/** How rough the paper of a scan is: a photo shows a shadow full of specks as dark as pale letters. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';

/** Grays of the ground that are measured together. */
const STEP = 16;
/** Of the pixels on such a ground: the light ones, and the middle, which is paper even on a page full of text. */
const [LIGHT, MIDDLE] = [0.02, 0.5];
/** Of the distance between the two, how far specks reach to the dark side. */
const REACH = 1.8;
/**
 * Of the picture, and in grays: ground that is rarer and looks rougher lies below dense letters, and counts as the next
 * lighter one. The shadow of a fold is as rare, but not as rough.
 */
const [LEAST_PAPER, ROUGHEST] = [0.03, 80];
/** In grays: no paper is so rough, however much there seems to be of it. The middle of such ground is the ink of a narrow table. */
const NO_PAPER = 130;
/** One row in so many is enough. */
const ROWS = 3;

function ranked(counts: Uint32Array, share: number): number {
  const wanted = share * counts.reduce((sum, count) => sum + count, 0);
  let seen = 0;
  return Math.max(
    0,
    counts.findIndex((count) => {
      seen += count;
      return seen > wanted;
    }),
  );
}

/** For each gray of the ground, by how much paper may be darker. The ground is half as fine as the picture. */
export function paperNoise({ data, width, height }: GrayImage, ground: GrayImage): Uint8Array {
  // Differences to the ground, of which a few pixels are lighter.
  const counts = Array.from({ length: 256 / STEP }, () => new Uint32Array(512));
  for (let y = 0; y < height; y += ROWS) {
    const row = (y >> 1) * ground.width;
    for (let x = 0, at = y * width; x < width; x++, at++) {
      const paper = ground.data[row + (x >> 1)];
      counts[paper >> 4][256 + paper - data[at]]++;
    }
  }
  const all = Math.ceil(height / ROWS) * width;
  const noise: number[] = [];
  for (let step = counts.length - 1; step >= 0; step--) {
    const some = counts[step];
    const [light, middle] = [ranked(some, LIGHT), ranked(some, MIDDLE)];
    const rough = Math.min(255, Math.max(0, middle + REACH * (middle - light) - 256));
    const share = some.reduce((sum, count) => sum + count, 0) / all;
    const isPaper = (share >= LEAST_PAPER && rough < NO_PAPER) || (share > 0 && rough <= ROUGHEST);
    noise[step] = isPaper ? rough : (noise[step + 1] ?? 0);
  }
  return Uint8Array.from({ length: 256 }, (_, gray) => noise[Math.floor(gray / STEP)]);
}

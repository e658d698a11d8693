/** Plates printed over each other, as the screen can show it. */

import type { SeparationPlates } from './separations.ts';

const MARK = [0, 230, 118];

export const byteToPercent = (value: number) => Math.round(value / 2.55);

/** Four bytes for each pixel. With `limit`, in percent, what carries more of the shown inks is green. */
export function compositePlates(
  plates: SeparationPlates,
  hidden: ReadonlySet<string>,
  limit?: number,
): Uint8ClampedArray<ArrayBuffer> {
  const shown = plates.inks
    .filter(({ name }) => !hidden.has(name))
    .map(({ tint, rgb }) => ({ tint, absorbs: rgb.map((channel) => (1 - channel / 255) / 255) }));
  const most = limit === undefined ? Number.POSITIVE_INFINITY : (limit * 255) / 100;
  const pixels = new Uint8ClampedArray(plates.width * plates.height * 4).fill(255);
  for (let pixel = 0; pixel < pixels.length / 4; pixel++) {
    let red = 255;
    let green = 255;
    let blue = 255;
    let total = 0;
    for (const { tint, absorbs } of shown) {
      const amount = tint[pixel];
      total += amount;
      red *= 1 - amount * absorbs[0];
      green *= 1 - amount * absorbs[1];
      blue *= 1 - amount * absorbs[2];
    }
    const isMarked = total > most;
    pixels[pixel * 4] = isMarked ? MARK[0] : red;
    pixels[pixel * 4 + 1] = isMarked ? MARK[1] : green;
    pixels[pixel * 4 + 2] = isMarked ? MARK[2] : blue;
  }
  return pixels;
}

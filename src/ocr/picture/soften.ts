/** The jagged letters of a fax and the dots of a needle printer run into the strokes that they were. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';

/** How much each pixel takes from those up to two away on either side, in 64ths. */
const SHARES = [26, 15, 4];

function blur({ data, width, height }: GrayImage, step: number): GrayImage {
  const soft = data.slice();
  const [own, near, far] = SHARES;
  for (let at = 2 * step; at < data.length - 2 * step; at++) {
    const beside = near * (data[at - step] + data[at + step]) + far * (data[at - 2 * step] + data[at + 2 * step]);
    soft[at] = (own * data[at] + beside) >> 6;
  }
  return { data: soft, width, height };
}

export const soften = (image: GrayImage) => blur(blur(image, 1), image.width);

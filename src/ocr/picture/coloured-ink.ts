/** What is printed in colour, such as a stamp, without the black text that it crosses. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { Pixels } from '../../pdf/raster/pixels.ts';

/** How far the strongest and the weakest light of a pixel are apart in ink, and how many of them a stamp has, of the page. */
const [COLOURFUL, LEAST_COLOUR] = [50, 0.0005];

/** The stronger the colour, the darker. `undefined` for a page without. */
export function colouredInk({ data, width, height }: Pixels): GrayImage | undefined {
  const result = new Uint8Array(width * height);
  let count = 0;
  for (let at = 0, from = 0; at < result.length; at++, from += 4) {
    const [red, green, blue] = [data[from], data[from + 1], data[from + 2]];
    const colour = Math.max(red, green, blue) - Math.min(red, green, blue);
    if (colour > COLOURFUL) count++;
    result[at] = 255 - Math.min(255, 1.5 * colour);
  }
  return count > LEAST_COLOUR * result.length ? { data: result, width, height } : undefined;
}

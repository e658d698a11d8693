/** A scan that lies askew is turned straight before it is read: the engine loses most lines of a slanted page. */

import type { Point } from '../pdf/geometry/matrix.ts';
import type { Pixels } from '../pdf/raster/pixels.ts';

const DEGREE = Math.PI / 180;
/** In degrees. More is a drawing, or text that runs up the page. */
const LARGEST_SLANT = 10;
/** A smaller one does no harm. */
const LEAST_SLANT = 0.3;
/** Enough to see the lines by. */
const [SAMPLED_SIDE, MOST_POINTS] = [1000, 40_000];
/** By how much the lines must stand out more clearly than on the page as it is. */
const CLEARER = 1.15;

interface StraightPage {
  pixels: Pixels;
  /** Where a pixel of the straight picture lies in the slanted one. */
  toSlanted(x: number, y: number): Point;
}

function turned(pixels: ImageData, slant: number): StraightPage {
  const { width, height } = pixels;
  const [cos, sin] = [Math.cos(slant), Math.sin(slant)];
  const across = Math.ceil(width * cos + height * Math.abs(sin));
  const down = Math.ceil(height * cos + width * Math.abs(sin));
  const flat = new OffscreenCanvas(width, height);
  flat.getContext('2d')!.putImageData(pixels, 0, 0);
  const context = new OffscreenCanvas(across, down).getContext('2d', { willReadFrequently: true })!;
  context.fillStyle = 'white';
  context.fillRect(0, 0, across, down);
  context.setTransform(cos, sin, -sin, cos, across / 2, down / 2);
  context.drawImage(flat, -width / 2, -height / 2);
  return {
    pixels: context.getImageData(0, 0, across, down),
    toSlanted(x, y) {
      const [right, below] = [x - across / 2, y - down / 2];
      return [width / 2 + right * cos + below * sin, height / 2 - right * sin + below * cos];
    },
  };
}

/** Some of the dark pixels, in samples from the top left. */
function inkOf({ width, height, data }: ImageData): Point[] {
  const step = Math.ceil(Math.max(width, height) / SAMPLED_SIDE);
  const [across, down] = [Math.ceil(width / step), Math.ceil(height / step)];
  const lights = new Uint16Array(across * down);
  let sum = 0;
  for (let index = 0; index < lights.length; index++) {
    const at = 4 * step * (Math.floor(index / across) * width + (index % across));
    lights[index] = data[at] + data[at + 1] + data[at + 2];
    sum += lights[index];
  }
  const darkest = (0.75 * sum) / lights.length;
  const ink: Point[] = [];
  for (const [index, light] of lights.entries())
    if (light < darkest) ink.push([index % across, Math.floor(index / across)]);
  const share = Math.ceil(ink.length / MOST_POINTS);
  return ink.filter((_, index) => index % share === 0);
}

/** The degrees by which the lines of text rise: seen along them, ink and gaps part most clearly. */
function slantOf(pixels: ImageData): number {
  const ink = inkOf(pixels);
  const clearness = (slant: number) => {
    const [cos, sin] = [Math.cos(slant * DEGREE), Math.sin(slant * DEGREE)];
    const rows = new Float64Array(4 * SAMPLED_SIDE);
    for (const [x, y] of ink) rows[Math.round(y * cos + x * sin) + SAMPLED_SIDE]++;
    return rows.reduce((sum, count) => sum + count * count, 0);
  };
  const clearest = (middle: number, reach: number, step: number) => {
    const slants = Array.from(
      { length: 2 * Math.round(reach / step) + 1 },
      (_, index) => middle - reach + index * step,
    );
    const found = slants.map(clearness);
    return slants[found.indexOf(Math.max(...found))];
  };
  const slant = clearest(clearest(0, LARGEST_SLANT, 0.5), 0.5, 0.1);
  return Math.abs(slant) >= LEAST_SLANT && clearness(slant) > CLEARER * clearness(0) ? slant : 0;
}

export function straighten(pixels: ImageData): StraightPage {
  const slant = slantOf(pixels);
  return slant ? turned(pixels, slant * DEGREE) : { pixels, toSlanted: (x, y) => [x, y] };
}

/** Turns a scan that lies askew straight, before its text is read or its lines are looked for. */

import type { Point } from '../geometry/matrix.ts';
import type { Pixels } from './pixels.ts';

const DEGREE = Math.PI / 180;
/** In degrees. More is a drawing, or text that runs up the page. */
const LARGEST_SLANT = 10;
/** Enough to see the lines by. */
const [SAMPLED_SIDE, MOST_POINTS] = [1000, 40_000];
/** Samples along the side of a block: ink is darker than such a share of the light around it, also in a shadow. */
const [BLOCK, INK] = [16, 0.75];
/** By how much the lines of text must stand out more clearly than on the page as it is. */
const CLEARER = 1.15;
/** Text this much askew is still read well. */
export const READABLE_SLANT = 0.3;

interface StraightPage {
  pixels: Pixels;
  /** Where a pixel of the straight picture lies in the slanted one. */
  toSlanted(x: number, y: number): Point;
  /** The way back. */
  toStraight(x: number, y: number): Point;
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
    toStraight(x, y) {
      const [right, below] = [x - width / 2, y - height / 2];
      return [across / 2 + right * cos - below * sin, down / 2 + right * sin + below * cos];
    },
  };
}

/** Some of the pixels that are darker than those around them, in samples from the top left. */
function inkOf({ width, height, data }: ImageData): Point[] {
  const step = Math.ceil(Math.max(width, height) / SAMPLED_SIDE);
  const [across, down] = [Math.ceil(width / step), Math.ceil(height / step)];
  const lights = new Uint16Array(across * down);
  const blocksAcross = Math.ceil(across / BLOCK);
  const blocks = Array.from({ length: blocksAcross * Math.ceil(down / BLOCK) }, () => ({ sum: 0, count: 0 }));
  const blockAt = (x: number, y: number) => blocks[Math.floor(y / BLOCK) * blocksAcross + Math.floor(x / BLOCK)];
  for (let y = 0, index = 0; y < down; y++) {
    for (let x = 0; x < across; x++, index++) {
      const at = 4 * step * (y * width + x);
      lights[index] = data[at] + data[at + 1] + data[at + 2];
      const block = blockAt(x, y);
      block.sum += lights[index];
      block.count++;
    }
  }
  const ink: Point[] = [];
  for (let y = 0, index = 0; y < down; y++) {
    for (let x = 0; x < across; x++, index++) {
      const { sum, count } = blockAt(x, y);
      if (lights[index] < (INK * sum) / count) ink.push([x, y]);
    }
  }
  const share = Math.ceil(ink.length / MOST_POINTS);
  return ink.filter((_, index) => index % share === 0);
}

/** The degrees by which the lines of text rise: seen along them, ink and gaps part most clearly. */
function slantOf(pixels: ImageData, least: number): number {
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
  // Little by little the lines stand out only a little more.
  const clearer = least < READABLE_SLANT ? 1 : CLEARER;
  return Math.abs(slant) >= least && clearness(slant) > clearer * clearness(0) ? slant : 0;
}

/** A page that lies askew by less than `least` degrees stays as it is. */
export function straighten(pixels: ImageData, least: number): StraightPage {
  const slant = slantOf(pixels, least);
  const same = (x: number, y: number): Point => [x, y];
  return slant ? turned(pixels, slant * DEGREE) : { pixels, toSlanted: same, toStraight: same };
}

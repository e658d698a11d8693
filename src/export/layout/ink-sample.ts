/**
 * The engine tells neither the colour of a text nor whether it can be seen. Both show where the page differs from the
 * same page drawn without its text.
 */

import type { Point } from '../../pdf/geometry/matrix.ts';

export interface Raster {
  /** RGBA, rows from the top. */
  data: Uint8ClampedArray;
  width: number;
  height: number;
}

export interface GlyphBox {
  /** In pixels, in the order in which one walks around the box. */
  corners: readonly Point[];
  /** Of its text, in points. */
  size: number;
}

export interface InkSample {
  /** Red, green and blue from 0 to 255; undefined when the text leaves no trace. */
  color?: number[];
  /** It hardly stands out from its ground, like a watermark. */
  pale: boolean;
  /** The amount of ink, in fully covered pixels. */
  dark: number;
  /** In pixels. */
  area: number;
}

/** Differences are those of red, green and blue together. */
const LARGEST_DIFFERENCE = 765;
const NOISE_LIMIT = 6;
const INK_THRESHOLD = 90;
/** The edges of letters are mixed with their ground. */
const STRONGEST_SHARE = 0.3;
/** With fewer strong pixels than this, they belong to a neighbour that reaches into the box. */
const LEAST_STRONG_SHARE = 0.15;
/** Text this much smaller inside a box is another text: a watermark lies across whole paragraphs. */
const SMALLER_TEXT = 0.7;

/** Calls `visit` with the pixel indexes at which each row of the box begins and ends (exclusive). */
function forEachRow({ corners }: GlyphBox, { width, height }: Raster, visit: (from: number, to: number) => void) {
  const ys = corners.map(([, y]) => y);
  const [top, bottom] = [Math.min(...ys), Math.max(...ys)];
  for (let row = Math.max(0, Math.floor(top)); row < Math.min(height, bottom); row++) {
    const y = Math.min(bottom, Math.max(top, row + 0.5));
    let [left, right] = [width, 0];
    for (let index = 0; index < corners.length; index++) {
      const [x1, y1] = corners[index];
      const [x2, y2] = corners[(index + 1) % corners.length];
      if (y1 === y2 || (y - y1) * (y - y2) > 0) continue;
      const x = x1 + ((y - y1) / (y2 - y1)) * (x2 - x1);
      left = Math.min(left, x);
      right = Math.max(right, x);
    }
    const [from, to] = [Math.max(0, Math.floor(left)), Math.min(width, Math.ceil(right))];
    if (from < to) visit(row * width + from, row * width + to);
  }
}

const sizeClass = ({ size }: GlyphBox) => Math.min(255, Math.ceil(size));

/** Per difference: the number of pixels, and the sums of their red, green and blue. */
const histogram = new Float64Array(4 * (LARGEST_DIFFERENCE + 1));

function countBetween(low: number, high: number): number {
  let count = 0;
  for (let difference = low + 1; difference <= high; difference++) count += histogram[4 * difference];
  return count;
}

/** The mean colour of the `count` pixels that differ most, up to `high`. */
function strongestColor(count: number, high: number): number[] {
  const color = [0, 0, 0];
  for (let at = 4 * high, left = count; left > 0; at -= 4) {
    const taken = Math.min(left, histogram[at]);
    if (taken > 0) for (const part of [0, 1, 2]) color[part] += (histogram[at + 1 + part] / histogram[at]) * taken;
    left -= taken;
  }
  return color.map((sum) => Math.round(sum / count));
}

/** Leaves out the pixels whose entry in `sizes` is below `leastSize`. */
function sampleBox(page: Raster, stripped: Raster, box: GlyphBox, sizes: Uint8Array, leastSize: number): InkSample {
  const [inked, bare] = [page.data, stripped.data];
  let [area, sum, largest] = [0, 0, 0];
  forEachRow(box, page, (from, to) => {
    for (let pixel = from, at = 4 * from; pixel < to; pixel++, at += 4) {
      if (sizes[pixel] < leastSize) continue;
      area++;
      const difference =
        Math.abs(inked[at] - bare[at]) +
        Math.abs(inked[at + 1] - bare[at + 1]) +
        Math.abs(inked[at + 2] - bare[at + 2]);
      if (difference <= NOISE_LIMIT) continue;
      sum += difference;
      if (difference > largest) largest = difference;
      histogram[4 * difference]++;
      histogram[4 * difference + 1] += inked[at];
      histogram[4 * difference + 2] += inked[at + 1];
      histogram[4 * difference + 3] += inked[at + 2];
    }
  });
  if (largest === 0) return { pale: false, dark: 0, area };
  const [weak, strong] = [countBetween(NOISE_LIMIT, INK_THRESHOLD), countBetween(INK_THRESHOLD, largest)];
  const pale = strong < LEAST_STRONG_SHARE * (weak + strong);
  const color = strongestColor(Math.ceil(STRONGEST_SHARE * (pale ? weak : strong)), pale ? INK_THRESHOLD : largest);
  histogram.fill(0);
  return { color, pale, dark: sum / largest, area };
}

/** Kept from page to page, as getting new memory takes its time. */
let smallestSizes = new Uint8Array(0);

/** One sample per box. Both rasters have the same size. */
export function sampleTextInk(page: Raster, stripped: Raster, boxes: readonly GlyphBox[]): InkSample[] {
  const pixels = page.width * page.height;
  if (smallestSizes.length !== pixels) smallestSizes = new Uint8Array(pixels);
  smallestSizes.fill(255);
  for (const box of boxes.toSorted((a, b) => b.size - a.size)) {
    forEachRow(box, page, (from, to) => smallestSizes.fill(sizeClass(box), from, to));
  }
  return boxes.map((box) => {
    const alone = sampleBox(page, stripped, box, smallestSizes, SMALLER_TEXT * sizeClass(box));
    return alone.color ? alone : sampleBox(page, stripped, box, smallestSizes, 0);
  });
}

export function isBlankRaster({ data }: Raster): boolean {
  const pixels = new Uint32Array(data.buffer, data.byteOffset, data.length / 4);
  for (let pixel = 0; pixel < pixels.length; pixel++) {
    if (pixels[pixel] !== 0xffffffff && Math.min(data[4 * pixel], data[4 * pixel + 1], data[4 * pixel + 2]) < 250) {
      return false;
    }
  }
  return true;
}

export function copyBox(box: GlyphBox, source: Raster, target: Raster): void {
  forEachRow(box, source, (from, to) => target.data.set(source.data.subarray(4 * from, 4 * to), 4 * from));
}

/** From and to, in rows of pixels; the rows between them are white. */
export function inkedBands({ data, width, height }: Raster): [from: number, to: number][] {
  const pixels = new Uint32Array(data.buffer, data.byteOffset, width * height);
  const bands: [number, number][] = [];
  for (let row = 0; row < height; row++) {
    const end = (row + 1) * width;
    let at = row * width;
    while (at < end && pixels[at] === 0xffffffff) at++;
    if (at === end) continue;
    const last = bands.at(-1);
    if (last?.[1] === row) last[1]++;
    else bands.push([row, row + 1]);
  }
  return bands;
}

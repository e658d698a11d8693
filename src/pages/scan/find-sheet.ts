/** Finds the sheet in a photo: the largest bright region whose outermost points are joined by edges. Without one, no text may be cut off. */

import type { Point } from '../../pdf/geometry/matrix.ts';
import type { Pixels } from '../../pdf/raster/pixels.ts';
import { type Colour, withDarkBands } from './dark-bands.ts';
import { type Corners, fitSize } from './scan-geometry.ts';
import { histogramOf, lumaAt } from './scan-image.ts';
import { withShadedCorners } from './shaded-corners.ts';

const SCAN_THUMB_SIZE = 320;
/** Of the photo. Above the larger one no edge of the sheet is in sight. */
const [LEAST_SHARE, MOST_SHARE] = [0.15, 0.97];

function downscaleGray(photo: Pixels) {
  const scale = Math.min(1, SCAN_THUMB_SIZE / Math.max(photo.width, photo.height));
  const [width, height] = fitSize(photo.width, photo.height, SCAN_THUMB_SIZE);
  const values = new Uint8Array(width * height).map((_, pixel) => {
    const x = Math.min(photo.width - 1, Math.floor((pixel % width) / scale));
    const y = Math.min(photo.height - 1, Math.floor(Math.floor(pixel / width) / scale));
    return lumaAt(photo.data, y * photo.width + x);
  });
  return { values, width, scale };
}

/** The level that parts dark and bright best; values above it are bright. */
function otsuThreshold(values: Uint8Array): number {
  const counts = histogramOf(values);
  const total = counts.reduce((sum, count, level) => sum + count * level, 0);
  let [dark, darkSum, best, threshold] = [0, 0, 0, 128];
  for (const [level, count] of counts.entries()) {
    dark += count;
    darkSum += count * level;
    const bright = values.length - dark;
    if (dark === 0 || bright === 0) continue;
    const score = dark * bright * (darkSum / dark - (total - darkSum) / bright) ** 2;
    if (score > best) [best, threshold] = [score, level];
  }
  return threshold;
}

/** Of the pixels above the threshold, row by row. */
function largestBrightRegion(values: Uint8Array, width: number, threshold: number): Uint32Array {
  const open = values.map((value) => Number(value > threshold));
  let largest: number[] = [];
  for (let start = open.indexOf(1); start >= 0; start = open.indexOf(1, start)) {
    const region = [start];
    open[start] = 0;
    for (const pixel of region) {
      const x = pixel % width;
      for (const next of [x > 0 ? pixel - 1 : -1, x < width - 1 ? pixel + 1 : -1, pixel - width, pixel + width]) {
        if (!open[next]) continue;
        open[next] = 0;
        region.push(next);
      }
    }
    if (region.length > largest.length) largest = region;
  }
  return Uint32Array.from(largest).sort();
}

/** In pixels of the small picture. */
function cornersOf(region: Uint32Array, width: number): Corners {
  const farthest = (dx: number, dy: number): Point => {
    const reach = (pixel: number) => dx * (pixel % width) + dy * Math.floor(pixel / width);
    const found = region.reduce((best, pixel) => (reach(pixel) > reach(best) ? pixel : best));
    return [found % width, Math.floor(found / width)];
  };
  return [farthest(-1, -1), farthest(1, -1), farthest(1, 1), farthest(-1, 1)];
}

/** Pixels from a side to what is compared on either hand of it: a sheet is never quite flat. */
const [NEAR, FAR] = [
  [2, 3, 4],
  [7, 8, 9],
];
/** Levels by which a sheet is brighter than what it lies on. */
const LEAST_STEP = 8;
const PLACES = 24;

/** Whether the paper ends there, or the photo. The rim of a shadow is none: there the light changes just as much beside it. */
function isSide(values: Uint8Array, width: number, [ax, ay]: Point, [bx, by]: Point): boolean {
  const height = values.length / width;
  const length = Math.hypot(bx - ax, by - ay) || 1;
  const [outX, outY] = [(by - ay) / length, (ax - bx) / length];
  const clamp = (value: number, end: number) => Math.min(end - 1, Math.max(0, Math.round(value)));
  let edges = 0;
  for (let place = 1; place <= PLACES; place++) {
    const along = place / (PLACES + 1);
    const [x, y] = [ax + (bx - ax) * along, ay + (by - ay) * along];
    const at = (out: number) => values[clamp(y + outY * out, height) * width + clamp(x + outX * out, width)];
    const fall = (distances: number[]) =>
      distances.reduce((sum, far) => sum + at(-far) - at(far), 0) / distances.length;
    const [near, far] = [fall(NEAR), fall(FAR)];
    const [endX, endY] = [x + outX * NEAR[0], y + outY * NEAR[0]];
    const isEndOfPhoto = endX < 0 || endY < 0 || endX > width - 1 || endY > height - 1;
    if (isEndOfPhoto || near - (far - near) / 2 > LEAST_STEP) edges++;
  }
  return edges > PLACES / 2;
}

/** How many of the four sides are cut off by the photo. */
function endsOfPhoto(corners: Corners, width: number, height: number): number {
  const isEnd = (from: Point, to: Point) =>
    [0, 1].some((axis) => {
      const last = [width, height][axis] - 1;
      return Math.max(from[axis], to[axis]) <= NEAR[0] || Math.min(from[axis], to[axis]) >= last - NEAR[0];
    });
  return corners.filter((corner, index) => isEnd(corner, corners[(index + 1) % 4])).length;
}

/** Of the light in full, what a shadow leaves at least. */
const LEAST_IN_SHADOW = 0.3;

/** How bright the rest of the photo is, as a share of the region. */
function lightBeside(values: Uint8Array, region: Uint32Array): number {
  const inside = region.reduce((sum, pixel) => sum + values[pixel], 0);
  const all = values.reduce((sum, value) => sum + value, 0);
  return (all - inside) / (values.length - region.length) / (inside / region.length);
}

function colourAt({ data, width, height }: Pixels, [x, y]: Point): Colour | undefined {
  if (x < 0 || y < 0 || x >= width || y >= height) return undefined;
  const at = (Math.floor(y) * width + Math.floor(x)) * 4;
  return [data[at], data[at + 1], data[at + 2]];
}

/** Levels between the thresholds that are tried when the best one parts the sheet instead of finding it. */
const STEP = 12;

export function detectPageCorners(photo: Pixels): Corners | undefined {
  const { values, width, scale } = downscaleGray(photo);
  const lightAt = (x: number, y: number) => {
    const column = Math.round(x);
    return column < 0 || column >= width ? undefined : values[Math.round(y) * width + column];
  };
  const others = Array.from({ length: Math.floor(255 / STEP) }, (_, index) => 255 - (index + 1) * STEP);
  let cut: Corners | undefined;
  for (const threshold of [otsuThreshold(values), ...others]) {
    const region = largestBrightRegion(values, width, threshold);
    const share = region.length / values.length;
    if (share < LEAST_SHARE || share > MOST_SHARE) continue;
    const found = withShadedCorners(cornersOf(region, width), lightAt);
    if (!found.every((corner, index) => isSide(values, width, corner, found[(index + 1) % 4]))) continue;
    const inPhoto = ([x, y]: Point): Point => [(x + 0.5) / scale, (y + 0.5) / scale];
    const whole = withDarkBands(found, (point) => colourAt(photo, inPhoto(point)));
    const corners: Corners = [inPhoto(whole[0]), inPhoto(whole[1]), inPhoto(whole[2]), inPhoto(whole[3])];
    const cutSides = endsOfPhoto(found, width, values.length / width);
    if (cutSides === 0) return corners;
    // It may as well be the lit half of the table: a sheet that lies in the photo as a whole is preferred.
    if (cutSides < 3 || lightBeside(values, region) < LEAST_IN_SHADOW) cut ??= corners;
  }
  return cut;
}

/** Finds the sheet in a photo: the largest bright region, and its outermost points. */

import type { Point } from '../../pdf/geometry/matrix.ts';
import type { Pixels } from '../../pdf/raster/pixels.ts';
import { type Corners, fitSize } from './scan-geometry.ts';
import { histogramOf, lumaAt } from './scan-image.ts';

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

/** Its pixels, row by row. */
function largestBrightRegion(values: Uint8Array, width: number): number[] {
  const threshold = otsuThreshold(values);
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
  return largest.sort((a, b) => a - b);
}

export function detectPageCorners(photo: Pixels): Corners | undefined {
  const { values, width, scale } = downscaleGray(photo);
  const region = largestBrightRegion(values, width);
  const share = region.length / values.length;
  if (share < LEAST_SHARE || share > MOST_SHARE) return undefined;
  const farthest = (dx: number, dy: number): Point => {
    const reach = (pixel: number) => dx * (pixel % width) + dy * Math.floor(pixel / width);
    const found = region.reduce((best, pixel) => (reach(pixel) > reach(best) ? pixel : best));
    return [((found % width) + 0.5) / scale, (Math.floor(found / width) + 0.5) / scale];
  };
  return [farthest(-1, -1), farthest(1, -1), farthest(1, 1), farthest(-1, 1)];
}

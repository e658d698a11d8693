/** A photo's pixels: straightened, and cleaned up in one of three looks. */

import type { Pixels } from '../../pdf/raster/pixels.ts';
import { applyHomography, type Corners, checkCorners, defaultCorners, homographyFromQuads } from './scan-geometry.ts';

export type ScanLook = 'color' | 'gray' | 'bw';

/** The share of pixels that becomes pure black, and as much pure white. */
const CLIPPED = 0.01;
/** Levels that differ by less are the noise of empty paper: a page with little ink would be stretched to black. */
const LEAST_RANGE = 32;
/** A pixel is ink below this share of the brightness around it. */
const INK_SHARE = 0.88;
/** Far enough below the paper to be no noise and no edge of a shadow. */
const CLEAR_INK_SHARE = 0.6;

export function lumaAt(data: Uint8ClampedArray, pixel: number): number {
  return (299 * data[pixel * 4] + 587 * data[pixel * 4 + 1] + 114 * data[pixel * 4 + 2]) / 1000;
}

export function histogramOf(values: Uint8Array): Uint32Array {
  const counts = new Uint32Array(256);
  for (let at = 0; at < values.length; at++) counts[values[at]]++;
  return counts;
}

function whiteImage(width: number, height: number): Pixels {
  return { width, height, data: new Uint8ClampedArray(width * height * 4).fill(255) };
}

/** What lies between the corners fills the whole result. */
export function warpPerspective(photo: Pixels, corners: Corners, width: number, height: number): Pixels {
  checkCorners(corners);
  const toPhoto = homographyFromQuads(defaultCorners(width, height, 0), corners);
  const page = whiteImage(width, height);
  const { data } = photo;
  const [lastColumn, lastRow] = [photo.width - 1, photo.height - 1];
  for (let y = 0, to = 0; y < height; y++) {
    for (let x = 0; x < width; x++, to += 4) {
      const point = applyHomography(toPhoto, [x + 0.5, y + 0.5]);
      const u = Math.min(lastColumn, Math.max(0, point[0] - 0.5));
      const v = Math.min(lastRow, Math.max(0, point[1] - 0.5));
      const column = u | 0;
      const row = v | 0;
      const right = column < lastColumn ? 4 : 0;
      const down = row < lastRow ? photo.width * 4 : 0;
      for (let channel = 0, at = (row * photo.width + column) * 4; channel < 3; channel++, at++) {
        const upper = data[at] + (data[at + right] - data[at]) * (u - column);
        const lower = data[at + down] + (data[at + down + right] - data[at + down]) * (u - column);
        page.data[to + channel] = upper + (lower - upper) * (v - row);
      }
    }
  }
  return page;
}

/**
 * Above this level, letters and the paper around them would both turn black: on a page with little ink, most of the
 * darkest pixels are paper in a shadow.
 */
function highestBlack(lumas: Uint8Array, width: number, height: number): number {
  const side = Math.max(4, Math.round(Math.max(width, height) / 64));
  let highest = 255;
  for (let top = 0; top < height; top += side) {
    for (let left = 0; left < width; left += side) {
      let [ink, paper] = [255, 0];
      for (let y = top; y < Math.min(height, top + side); y++) {
        for (let at = y * width + left; at < y * width + Math.min(width, left + side); at++) {
          if (lumas[at] < ink) ink = lumas[at];
          if (lumas[at] > paper) paper = lumas[at];
        }
      }
      if (ink < CLEAR_INK_SHARE * paper) highest = Math.min(highest, ink + (paper - ink) / 4);
    }
  }
  return Math.floor(highest);
}

function autoLevels({ width, height, data }: Pixels, gray: boolean): Pixels {
  const lumas = new Uint8Array(width * height);
  for (let pixel = 0; pixel < lumas.length; pixel++) lumas[pixel] = lumaAt(data, pixel);
  const counts = histogramOf(lumas);
  const clip = lumas.length * CLIPPED;
  let [low, high] = [0, 255];
  for (let count = 0; low < 255 && count + counts[low] < clip; low++) count += counts[low];
  for (let count = 0; high > 0 && count + counts[high] < clip; high--) count += counts[high];
  if (high - low < LEAST_RANGE) [low, high] = [0, 255];
  low = Math.min(low, highestBlack(lumas, width, height));
  const levels = new Uint8ClampedArray(256).map((_, value) => Math.round(((value - low) * 255) / (high - low)));
  const page = whiteImage(width, height);
  for (let pixel = 0; pixel < lumas.length; pixel++) {
    for (let at = pixel * 4; at < pixel * 4 + 3; at++) page.data[at] = levels[gray ? lumas[pixel] : data[at]];
  }
  return page;
}

/** Each pixel against the mean around it, so that a shadow on the sheet stays white. */
function binarizeAdaptive({ width, height, data }: Pixels): Pixels {
  const stride = width + 1;
  const sums = new Float64Array(stride * (height + 1));
  for (let y = 0; y < height; y++) {
    for (let x = 0, inRow = 0; x < width; x++) {
      inRow += lumaAt(data, y * width + x);
      sums[(y + 1) * stride + x + 1] = sums[y * stride + x + 1] + inRow;
    }
  }
  const radius = Math.max(4, Math.round(Math.max(width, height) / 32));
  const page = whiteImage(width, height);
  for (let y = 0, pixel = 0; y < height; y++) {
    const top = Math.max(0, y - radius);
    const bottom = Math.min(height, y + radius + 1);
    for (let x = 0; x < width; x++, pixel++) {
      const left = Math.max(0, x - radius);
      const right = Math.min(width, x + radius + 1);
      const sum =
        sums[bottom * stride + right] -
        sums[bottom * stride + left] -
        sums[top * stride + right] +
        sums[top * stride + left];
      const mean = sum / ((bottom - top) * (right - left));
      if (lumaAt(data, pixel) < INK_SHARE * mean) page.data.fill(0, pixel * 4, pixel * 4 + 3);
    }
  }
  return page;
}

export function cleanUpScan(image: Pixels, look: ScanLook): Pixels {
  return look === 'bw' ? binarizeAdaptive(image) : autoLevels(image, look === 'gray');
}

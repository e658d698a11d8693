/** A scanned page as the search for places to write on needs it, put straight; and the way back to the page as it is. */

import { invertMatrix, type Matrix, transformPoint } from '../../../pdf/geometry/matrix.ts';
import type { Rect } from '../../../pdf/geometry/rect.ts';
import type { GrayImage } from '../../../pdf/raster/gray-page.ts';
import type { Pixels } from '../../../pdf/raster/pixels.ts';
import { straighten } from '../../../pdf/raster/straighten.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import type { FormPage } from '../form-page.ts';
import { readPicture } from './read-picture.ts';
import { enlargementOf } from './text-size.ts';

/** In degrees. Over a whole page, lines that are further askew miss each other. */
const LEAST_SLANT = 0.1;

export interface ScannedPage {
  page: FormPage;
  /** Where a place on the straight page lies in the document. */
  toPage(rect: Rect): Rect;
}

function grayOf({ data: rgba, width, height }: { data: Uint8ClampedArray; width: number; height: number }): GrayImage {
  const data = new Uint8Array(width * height);
  for (let pixel = 0, at = 0; pixel < data.length; pixel++, at += 4) {
    data[pixel] = (299 * rgba[at] + 587 * rgba[at + 1] + 114 * rgba[at + 2]) / 1000;
  }
  return { data, width, height };
}

/** A scan's picture, with what it needs to be read in a worker. */
export interface DrawnScan {
  pixels: Pixels;
  /** Leads from the page to the picture. */
  matrix: Matrix;
  /** Pixels per point. */
  scale: number;
}

/** `items` are the words that the page has been recognised to hold. */
export function readScan({ pixels, matrix, ...drawn }: DrawnScan, items: readonly PageTextItem[]): ScannedPage {
  const toPoint = invertMatrix(matrix);
  const straight = straighten(new ImageData(pixels.data, pixels.width, pixels.height), LEAST_SLANT);
  const image = grayOf(straight.pixels);
  const enlargement = enlargementOf(image, drawn.scale);
  const scale = drawn.scale * enlargement;
  const { height } = image;
  const toStraight = (x: number, y: number) => {
    const [across, down] = transformPoint(matrix, [x, y]);
    const place = straight.toStraight(across, down);
    return [place[0] / scale, (height - place[1]) / scale];
  };
  const upright = items.flatMap((item): PageTextItem[] => {
    if (!item.transform || !item.str.trim()) return [];
    const [a, b, c, d, x, y] = item.transform;
    const size = Math.hypot(c, d) / enlargement;
    const length = Math.hypot(a, b) || 1;
    const start = toStraight(x, y);
    const end = toStraight(x + (item.width * a) / length, y + (item.width * b) / length);
    const width = item.width / enlargement;
    const isUpright = Math.abs(end[1] - start[1]) < 0.2 * Math.abs(end[0] - start[0]) && end[0] > start[0];
    return isUpright
      ? [
          {
            ...item,
            width,
            height: item.height / enlargement,
            transform: [size, 0, 0, size, start[0], (start[1] + end[1]) / 2],
          },
        ]
      : [];
  });
  return {
    page: readPicture(image, scale, upright),
    toPage([x1, y1, x2, y2]) {
      // Fields can't be slanted: this one lies around the middle of the slanted place, as wide and as high.
      const middle = straight.toSlanted(((x1 + x2) / 2) * scale, height - ((y1 + y2) / 2) * scale);
      const [halfWidth, halfHeight] = [((x2 - x1) / 2) * scale, ((y2 - y1) / 2) * scale];
      const corners = [-1, 1].map((side) =>
        transformPoint(toPoint, [middle[0] + side * halfWidth, middle[1] + side * halfHeight]),
      );
      const [xs, ys] = [0, 1].map((axis) => corners.map((corner) => corner[axis]));
      return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
    },
  };
}

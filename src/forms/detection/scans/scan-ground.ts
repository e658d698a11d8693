/** What a scanned page is printed on: paper with its shadows, and coloured areas, whose edges part places as lines do. */

import type { GrayImage } from '../../../pdf/raster/gray-page.ts';
import type { Ink } from './scan-ink.ts';

/** How light the page is without letters and lines, half as fine as the picture. */
export type Ground = GrayImage;

/** In points: what is thinner lies on the ground. */
const THINNEST_AREA = 3.2;
/** Areas differ by this share of the lighter one, and at least by so much of 255. */
const [LEAST_STEP_SHARE, LEAST_STEP] = [0.03, 5];

/** An edge lies where the step is steepest, or nearly so: noise moves it from pixel to pixel. */
const STEEPEST_SHARE = 0.7;

function halved({ data, width, height }: GrayImage): GrayImage {
  const [w, h] = [(width + 1) >> 1, (height + 1) >> 1];
  const half = new Uint8Array(w * h);
  for (let y = 0, at = 0; y < h; y++) {
    const top = 2 * y * width;
    const bottom = Math.min(height - 1, 2 * y + 1) * width;
    for (let x = 0; x < w; x++, at++) {
      const [left, right] = [2 * x, Math.min(width - 1, 2 * x + 1)];
      half[at] = (data[top + left] + data[top + right] + data[bottom + left] + data[bottom + right] + 2) >> 2;
    }
  }
  return { data: half, width: w, height: h };
}

/** Each pixel becomes as light as the lightest one in the square around it. */
function lighten({ data, width, height }: GrayImage, reach: number): GrayImage {
  const rows = new Uint8Array(data.length);
  for (let y = 0, at = 0; y < height; y++) {
    const [first, last] = [at, at + width - 1];
    for (; at <= last; at++) {
      let lightest = 0;
      const end = Math.min(last, at + reach);
      for (let near = Math.max(first, at - reach); near <= end; near++) {
        if (data[near] > lightest) lightest = data[near];
      }
      rows[at] = lightest;
    }
  }
  const all = rows.slice();
  for (let y = 0; y < height; y++) {
    const end = Math.min(height - 1, y + reach);
    for (let near = Math.max(0, y - reach); near <= end; near++) {
      for (let at = y * width, other = near * width; at < (y + 1) * width; at++, other++) {
        if (rows[other] > all[at]) all[at] = rows[other];
      }
    }
  }
  return { data: all, width, height };
}

const inverted = ({ data, width, height }: GrayImage): GrayImage => ({
  data: data.map((light) => 255 - light),
  width,
  height,
});

/** The darkest pixel within so many points, half as fine as the picture. */
export function darkestAround(image: GrayImage, scale: number, points: number): GrayImage {
  return inverted(lighten(inverted(halved(image)), Math.round((points * scale) / 2)));
}

export function groundOf(image: GrayImage, scale: number): Ground {
  const reach = Math.max(1, Math.round((THINNEST_AREA * scale) / 4));
  const withoutDark = lighten(halved(image), reach);
  // Darkening takes back what grew, and goes on to what is thin and light.
  const withoutBoth = inverted(lighten(inverted(withoutDark), 2 * reach));
  return lighten(withoutBoth, reach);
}

/** Where one area ends and another begins, as ink in a picture of that size; `across` takes the edges above and below areas. */
export function edgesOf({ data, width, height }: Ground, picture: Pick<Ink, 'width' | 'height'>, across: boolean): Ink {
  const edges = new Uint8Array(picture.width * picture.height);
  const next = across ? width : 1;
  const stepAt = (at: number) => {
    const [a, b] = [data[at - next], data[at + next]];
    const step = Math.abs(a - b);
    return step >= LEAST_STEP && step >= LEAST_STEP_SHARE * Math.max(a, b) ? step : 0;
  };
  for (let y = 2; y < height - 2; y++) {
    for (let x = 2; x < width - 2; x++) {
      const at = y * width + x;
      const step = stepAt(at);
      if (step === 0 || step < STEEPEST_SHARE * Math.max(stepAt(at - next), stepAt(at + next))) continue;
      const [left, top] = [2 * x, 2 * y];
      for (const row of [top, top + 1]) edges.fill(1, row * picture.width + left, row * picture.width + left + 2);
    }
  }
  return { data: edges, width: picture.width, height: picture.height };
}

/** In points: the sides of the squares that a page is looked at in. */
const SQUARE = 12;
/** Paper has edges in both directions in a third of its squares at most, also with pictures on it; photos in more than half. */
const PHOTO_SHARE = 0.45;

/** Whether the page is a photo of something else than paper, whose edges only look like lines and boxes. */
export function isPhoto(across: Ink, down: Ink, scale: number): boolean {
  const { width, height } = across;
  const side = Math.max(1, Math.round(SQUARE * scale));
  const [columns, rows] = [Math.ceil(width / side), Math.ceil(height / side)];
  const squaresIn = ({ data }: Ink) => {
    const squares = new Uint8Array(columns * rows);
    for (let y = 0, at = 0; y < height; y++) {
      const row = Math.floor(y / side) * columns;
      for (let x = 0; x < width; x++, at++) if (data[at]) squares[row + Math.floor(x / side)] = 1;
    }
    return squares;
  };
  const [first, second] = [squaresIn(across), squaresIn(down)];
  return first.filter((isEdge, index) => isEdge && second[index]).length > PHOTO_SHARE * first.length;
}

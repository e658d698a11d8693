/** What somebody wrote, drew or printed on a scanned sheet, down to a pencil stroke, as against what scanning adds. */

import type { Rect } from '../../pdf/geometry/rect.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { withoutScannerEdges } from './page-ink.ts';

/** The sides of the squares in which the paper's own brightness is measured, in pixels. */
const TILE = 40;
/** How much darker than the paper a stroke is at least. Less shines through from the other side. */
const FAINTEST_STROKE = 24;
/** Coarse paper and old scanners vary more than that. */
const FAINTEST_ON_GRAIN = 40;

/** In millimetres. */
const CELL = 0.5;
const SMALLEST_MARK = 2;
const EDGE_SHADOW = 4;
const HOLE = { smallest: 4, largest: 8, fromEdge: 22 };

/** In cells; right and bottom are exclusive. */
interface Blot {
  left: number;
  top: number;
  right: number;
  bottom: number;
  /** How many of its cells have ink. */
  inked: number;
}

/** The value that this share of all pixels doesn't exceed. */
function quantile(counts: Uint32Array, share: number): number {
  const total = counts.reduce((sum, count) => sum + count, 0);
  let [value, seen] = [-1, 0];
  while (value < 255 && seen <= total * share) seen += counts[++value];
  return value;
}

/** For each pixel how much darker it is than the paper around it. Those left out are none, and no paper either. */
function darkness({ data, width, height }: GrayImage, leftOut: Uint8Array | undefined): Uint8Array {
  const result = new Uint8Array(data.length);
  for (let top = 0; top < height; top += TILE) {
    for (let left = 0; left < width; left += TILE) {
      const [right, bottom] = [Math.min(left + TILE, width), Math.min(top + TILE, height)];
      const counts = new Uint32Array(256);
      for (let y = top; y < bottom; y++)
        for (let x = left; x < right; x++) if (!leftOut?.[y * width + x]) counts[data[y * width + x]]++;
      const paper = quantile(counts, 0.8);
      for (let y = top; y < bottom; y++)
        for (let x = left; x < right; x++)
          if (!leftOut?.[y * width + x]) result[y * width + x] = Math.max(0, paper - data[y * width + x]);
    }
  }
  return result;
}

/** The cells with ink that touch each other, also across a corner. */
function findBlots(cells: Uint8Array, columns: number): Blot[] {
  const blots: Blot[] = [];
  for (let first = 0; first < cells.length; first++) {
    if (!cells[first]) continue;
    const blot = { left: columns, top: cells.length, right: 0, bottom: 0, inked: 0 };
    const open = [first];
    cells[first] = 0;
    for (let cell = open.pop(); cell !== undefined; cell = open.pop()) {
      const [x, y] = [cell % columns, Math.floor(cell / columns)];
      blot.left = Math.min(blot.left, x);
      blot.right = Math.max(blot.right, x + 1);
      blot.top = Math.min(blot.top, y);
      blot.bottom = Math.max(blot.bottom, y + 1);
      blot.inked++;
      for (const row of [y - 1, y, y + 1]) {
        for (let column = Math.max(0, x - 1); column <= Math.min(columns - 1, x + 1); column++) {
          const next = row * columns + column;
          if (!cells[next]) continue;
          cells[next] = 0;
          open.push(next);
        }
      }
    }
    blots.push(blot);
  }
  return blots;
}

/**
 * The places of the marks in the picture, which has `perMillimetre` pixels for each. Dust, shadows along the edges and
 * the holes for a folder are none. `leftOut` says of each pixel whether it doesn't count; without it, the dark edges of a
 * scan don't.
 */
export function findMarks(image: GrayImage, perMillimetre: number, leftOut?: Uint8Array): Rect[] {
  const difference = darkness(image, leftOut);
  const counts = new Uint32Array(256);
  for (let pixel = 0; pixel < difference.length; pixel++) if (!leftOut?.[pixel]) counts[difference[pixel]]++;
  const grain = quantile(counts, 0.8);
  const threshold = Math.min(Math.max(FAINTEST_STROKE, 4.5 * grain), FAINTEST_ON_GRAIN);

  const [left, top, right, bottom] = leftOut ? [0, 0, image.width, image.height] : withoutScannerEdges(image);
  const cell = CELL * perMillimetre;
  const columns = Math.ceil((right - left) / cell);
  const rows = Math.ceil((bottom - top) / cell);
  const cells = new Uint8Array(columns * rows);
  for (let y = top; y < bottom; y++) {
    const row = Math.floor((y - top) / cell) * columns;
    for (let x = left; x < right; x++)
      if (difference[y * image.width + x] > threshold) cells[row + Math.floor((x - left) / cell)] = 1;
  }

  const inCells = (millimetres: number) => millimetres / CELL;
  const isMark = (blot: Blot) => {
    const sides = [blot.right - blot.left, blot.bottom - blot.top];
    if (Math.max(...sides) < inCells(SMALLEST_MARK)) return false;
    const toEdges = [blot.right, blot.bottom, columns - blot.left, rows - blot.top];
    if (Math.min(...toEdges) <= inCells(EDGE_SHADOW)) return false;
    const isRound = Math.abs(sides[0] - sides[1]) <= 2 && blot.inked >= 0.7 * sides[0] * sides[1];
    const isHole =
      isRound &&
      Math.min(...sides) >= inCells(HOLE.smallest) &&
      Math.max(...sides) <= inCells(HOLE.largest) &&
      Math.min(...toEdges) <= inCells(HOLE.fromEdge);
    return !isHole;
  };
  return findBlots(cells, columns)
    .filter(isMark)
    .map((blot) => [
      left + blot.left * cell,
      top + blot.top * cell,
      Math.min(right, left + blot.right * cell),
      Math.min(bottom, top + blot.bottom * cell),
    ]);
}

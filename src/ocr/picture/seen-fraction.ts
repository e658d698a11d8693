/**
 * Which fraction stands in a picture. The engine doesn't know them, and takes each for a percent sign. That has a ring
 * where a fraction has the small digit above its stroke.
 */

import { findPieces, type Ink, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { PixelBox } from '../words/words.ts';
import { wordInk } from './word-ink.ts';

/** "1" for what is too narrow, `undefined` where the picture doesn't tell. */
type SeenFraction = '½' | '¼' | '¾' | '%' | '1' | undefined;

/** All lengths are shares of the sign's height. How wide it is, and one of its digits. */
const [NARROWEST, WIDEST, DIGIT] = [0.72, 1.45, 0.55];
/** The lowest part, and how wide the ink is there at the foot of a 2, and of a 4. */
const [FOOT, TWO, FOUR] = [0.1, 0.22, 0.16];
/** The uppermost part, and how wide the head of a 3 or a ring is there at least. */
const [HEAD, BROAD] = [0.1, 0.28];
/** The rows through the upper digit, and how far their ink begins behind the left end: a ring bulges there. */
const [[FROM, TO], BULGE] = [[0.12, 0.45], 0.045];
/** Of the square of the height: the paper inside a ring, or a 4. */
const LEAST_HOLE = 0.005;
/** A whole number before the sign is as high. Marks behind it stand above its middle, or are low. */
const [FULL, WIDEST_NUMBER, MIDDLE, LOW] = [0.8, 0.75, 0.5, 0.2];

const around = (pieces: readonly InkPiece[]): InkPiece => ({
  x1: Math.min(...pieces.map(({ x1 }) => x1)),
  y1: Math.min(...pieces.map(({ y1 }) => y1)),
  x2: Math.max(...pieces.map(({ x2 }) => x2)),
  y2: Math.max(...pieces.map(({ y2 }) => y2)),
  count: 0,
});

/** The sign without so many digits before it and the inch mark behind it. `undefined` when they touch. */
function signAmong(pieces: InkPiece[], digits: number): InkPiece | undefined {
  const { y1, y2 } = around(pieces);
  const high = y2 - y1;
  const sorted = pieces.filter((piece) => piece.count > 2).sort((a, b) => a.x1 - b.x1);
  for (const digit of sorted.splice(0, digits))
    if (digit.y2 - digit.y1 < FULL * high || digit.x2 - digit.x1 > WIDEST_NUMBER * high) return undefined;
  const isMark = (piece: InkPiece) => piece.y2 < y1 + MIDDLE * high || piece.y2 - piece.y1 < LOW * high;
  while (sorted.length > 1 && isMark(sorted[sorted.length - 1])) sorted.pop();
  return sorted.length > 0 ? around(sorted) : undefined;
}

/** Pixels of paper with ink all around, in the upper and the lower half. */
function holesIn({ data, width }: Ink, { x1, y1, x2, y2 }: InkPiece): [upper: number, lower: number] {
  const [across, down] = [x2 - x1 + 2, y2 - y1 + 2];
  const isOutside = new Uint8Array(across * down);
  const isPaper = (x: number, y: number) =>
    x === 0 || y === 0 || x === across - 1 || y === down - 1 || !data[(y + y1 - 1) * width + x + x1 - 1];
  const open = [0];
  isOutside[0] = 1;
  for (let at = open.pop(); at !== undefined; at = open.pop()) {
    const [x, y] = [at % across, Math.floor(at / across)];
    const beside = [x > 0 && at - 1, x < across - 1 && at + 1, y > 0 && at - across, y < down - 1 && at + across];
    for (const next of beside) {
      if (next === false || isOutside[next] || !isPaper(next % across, Math.floor(next / across))) continue;
      isOutside[next] = 1;
      open.push(next);
    }
  }
  const holes: [number, number] = [0, 0];
  for (let y = 0; y < down; y++)
    for (let x = 0; x < across; x++) if (!isOutside[y * across + x] && isPaper(x, y)) holes[y < down / 2 ? 0 : 1]++;
  return holes;
}

/** As letters, boxes to tick and rings have. */
export function hasHoles(image: GrayImage, box: PixelBox): boolean {
  const seen = wordInk(image, box, 0);
  if (!seen) return false;
  const { width, height } = seen.ink;
  return holesIn(seen.ink, { x1: 0, y1: 0, x2: width, y2: height, count: 0 }).some(
    (count) => count > LEAST_HOLE * height * height,
  );
}

/** `digits` is how many stand before the sign in the box. */
export function seenFraction(image: GrayImage, box: PixelBox, digits = 0): SeenFraction {
  const seen = wordInk(image, box, 0);
  const pieces = seen ? findPieces(seen.ink) : [];
  const sign = pieces.length > 0 ? signAmong(pieces, digits) : undefined;
  if (!seen || !sign) return undefined;
  const { data, width } = seen.ink;
  const high = sign.y2 - sign.y1;
  if (sign.x2 - sign.x1 > WIDEST * high) return undefined;
  if (sign.x2 - sign.x1 < NARROWEST * high) return '1';
  const columnsOf = (from: number, to: number) =>
    Array.from({ length: to - from }, (_, index) => from + index).filter((x) => x >= sign.x1 && x < sign.x2);
  const inkedIn = (columns: readonly number[], from: number, to: number) =>
    columns.filter((x) => {
      for (let y = from; y < to; y++) if (data[y * width + x]) return true;
      return false;
    }).length / high;
  const digit = Math.round(DIGIT * high);
  const [left, right] = [columnsOf(sign.x1, sign.x1 + digit), columnsOf(sign.x2 - digit, sign.x2)];
  const head = inkedIn(left.slice(0, Math.round(0.8 * digit)), sign.y1, sign.y1 + Math.max(1, Math.round(HEAD * high)));
  const foot = inkedIn(right, sign.y2 - Math.max(1, Math.round(FOOT * high)), sign.y2);
  const rows: number[] = [];
  for (let y = sign.y1 + Math.floor(FROM * high); y < sign.y1 + TO * high; y++) {
    const first = left.findIndex((x) => data[y * width + x]);
    rows.push(first < 0 ? left.length : first);
  }
  const indent = rows.reduce((sum, first) => sum + first, 0) / rows.length / high;
  const [upper, lower] = holesIn(seen.ink, sign).map((count) => count > LEAST_HOLE * high * high);
  if (upper || (head >= BROAD && indent < BULGE)) return '%';
  if (head >= BROAD) return '¾';
  return lower || foot <= FOUR ? '¼' : foot >= TWO ? '½' : undefined;
}

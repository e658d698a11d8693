/** Tells "½", "¼" and "%" apart by their shape, as the engine reads "%" for all of them. */

import { findPieces, type Ink, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { PixelBox } from '../words/words.ts';
import { wordInk } from './word-ink.ts';

/** Of its height: how wide a fraction is at least, and its lower digit. */
const [NARROWEST, DIGIT] = [0.72, 0.55];
/** Of the same: the lowest part, and how wide the ink is there at the foot of a 2, and of a 4. */
const [FOOT, TWO, FOUR] = [0.1, 0.22, 0.16];

/** Of the same: how wide a hole in the ink is at least, and how far that of the upper ring of a "%" lies from its right edge. */
const [HOLE, RING_FROM, RING_TO] = [0.08, 1.15, 0.55];

function holesIn({ data, width, height }: Ink, high: number): InkPiece[] {
  const paper = findPieces({ data: data.map((ink) => 1 - ink), width, height });
  const isWide = ({ x1, y1, x2, y2 }: InkPiece) => Math.min(x2 - x1, y2 - y1) >= HOLE * high;
  return paper.filter(
    (piece) => isWide(piece) && piece.x1 > 0 && piece.y1 > 0 && piece.x2 < width && piece.y2 < height,
  );
}

/** The upper digits of fractions, 1 and 3, have no hole. */
function isPercent(ink: Ink, right: number, high: number): boolean {
  return holesIn(ink, high).some(({ x1, y1, x2, y2 }) => {
    const fromRight = right - (x1 + x2) / 2;
    return (y1 + y2) / 2 < ink.height / 2 && fromRight > RING_TO * high && fromRight < RING_FROM * high;
  });
}

export function hasHoles(image: GrayImage, box: PixelBox): boolean {
  const seen = wordInk(image, box, 0);
  return seen !== undefined && holesIn(seen.ink, box.y1 - box.y0).length > 0;
}

/** "1" for what is too narrow, `undefined` where the picture doesn't tell. */
export function seenFraction(image: GrayImage, box: PixelBox): '½' | '¼' | '1' | '%' | undefined {
  const seen = wordInk(image, box, 0);
  if (!seen) return undefined;
  const { data, width, height } = seen.ink;
  const columns = Array.from({ length: width }, (_, x) => x);
  const rows = Array.from({ length: height }, (_, y) => y).filter((y) => columns.some((x) => data[y * width + x]));
  const inked = columns.filter((x) => rows.some((y) => data[y * width + x]));
  const [left, right, high] = [inked[0], inked[inked.length - 1] + 1, rows[rows.length - 1] + 1 - rows[0]];
  if (right - left < NARROWEST * high) return '1';
  if (isPercent(seen.ink, right, high)) return '%';
  const lowest = rows.slice(-Math.max(1, Math.round(FOOT * high)));
  const foot = inked.filter((x) => x >= right - DIGIT * high && lowest.some((y) => data[y * width + x])).length;
  return foot >= TWO * high ? '½' : foot <= FOUR * high ? '¼' : undefined;
}

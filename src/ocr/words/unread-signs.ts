/**
 * A "+" that stands alone in its cell, as beside the values of a laboratory that are too high. The engine often passes
 * over such a column, and nobody misses it: the person is told of it.
 */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { wordInk } from '../picture/word-ink.ts';
import { isBeside } from './letter-rows.ts';
import type { PixelBox, RecognizedLine } from './words.ts';

/** One by itself may be a speck or a part of a drawing. */
const FEWEST = 2;
/** Of its height: how wide a "+" is, how thick its strokes are at most, and how far others of its column stand aside. */
const [NARROWEST, WIDEST, THICKEST, EVEN] = [0.8, 1.25, 0.4, 0.5];
/** Of its size: from there on, its ends, counted from its middle. Of its ink: what may lie beside the strokes. */
const [END, MOST_OUTSIDE] = [0.3, 0.05];
/** Of a word in its row: how high it is. */
const [LOWEST, HIGHEST] = [0.35, 1];

/** Two strokes that cross in the middle, with ink at all four ends and none in the corners. */
function isPlus(image: GrayImage, { x1, y1, x2, y2 }: InkPiece): boolean {
  const [wide, high] = [x2 - x1, y2 - y1];
  if (wide < NARROWEST * high || wide > WIDEST * high) return false;
  const seen = wordInk(image, { x0: x1, y0: y1, x1: x2, y1: y2 }, 0);
  if (!seen) return false;
  const { data, width, height } = seen.ink;
  const ends = { left: 0, right: 0, top: 0, foot: 0 };
  let [inside, outside] = [0, 0];
  for (let at = 0; at < data.length; at++) {
    if (!data[at]) continue;
    const [across, down] = [((at % width) + 0.5) / width - 0.5, (Math.floor(at / width) + 0.5) / height - 0.5];
    if (Math.min(Math.abs(across), Math.abs(down)) > THICKEST / 2) outside++;
    else inside++;
    if (Math.abs(across) > END) ends[across < 0 ? 'left' : 'right']++;
    if (Math.abs(down) > END) ends[down < 0 ? 'top' : 'foot']++;
  }
  return Object.values(ends).every(Boolean) && outside < MOST_OUTSIDE * inside;
}

/** `single` are the pieces of the picture that have no letter beside them. */
export function hasUnreadSigns(
  image: GrayImage,
  single: readonly InkPiece[],
  lines: readonly RecognizedLine[],
): boolean {
  const words = lines.flatMap((line) => line.words.map(({ bbox }) => bbox));
  const isUnread = ({ x1, y1, x2, y2 }: InkPiece) => {
    const sign: PixelBox = { x0: x1, y0: y1, x1: x2, y1: y2 };
    const row = words.filter((word) => isBeside(word, sign));
    const isAlike = ({ y0, y1: foot }: PixelBox) => y2 - y1 > LOWEST * (foot - y0) && y2 - y1 < HIGHEST * (foot - y0);
    return row.some(isAlike) && !row.some((word) => word.x0 < x2 && word.x1 > x1);
  };
  const signs = single.filter((piece) => isUnread(piece) && isPlus(image, piece));
  const isInColumn = (sign: InkPiece) =>
    signs.filter((other) => Math.abs(other.x1 - sign.x1) < EVEN * (sign.y2 - sign.y1)).length >= FEWEST;
  return signs.some(isInColumn);
}

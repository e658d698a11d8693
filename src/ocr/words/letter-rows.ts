/** Letters that are seen in a picture, put together in rows, and which of these are print. */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { PixelBox } from './words.ts';

/** Of a letter's height: the widest gap between two letters of a line. */
const WIDEST_GAP = 1.5;
const FEWEST_LETTERS = 2;

const sharedHeight = (a: PixelBox, b: PixelBox) => Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0);
export const isBeside = (a: PixelBox, b: PixelBox) => sharedHeight(a, b) > 0.5 * Math.min(a.y1 - a.y0, b.y1 - b.y0);

/** The letters that stand beside each other, from left to right. */
export function rowsOfLetters(
  all: readonly InkPiece[],
  fewest = FEWEST_LETTERS,
): (PixelBox & { letters: InkPiece[] })[] {
  const rows: (PixelBox & { letters: InkPiece[] })[] = [];
  for (const piece of [...all].sort((a, b) => a.x1 - b.x1)) {
    const { x1, y1, x2, y2 } = piece;
    const letter = { x0: x1, y0: y1, x1: x2, y1: y2 };
    const row = rows.find((other) => isBeside(other, letter) && x1 - other.x1 < WIDEST_GAP * (other.y1 - other.y0));
    if (!row) rows.push({ ...letter, letters: [piece] });
    else {
      Object.assign(row, { x1: Math.max(row.x1, x2), y0: Math.min(row.y0, y1), y1: Math.max(row.y1, y2) });
      row.letters.push(piece);
    }
  }
  return rows.filter(({ letters }) => letters.length >= fewest);
}

/** A signature, a logo or a stamp has fewer letters beside each other that are alike. */
const FEWEST_OF_PRINT = 7;
/** Of their common height: how much lower letters are, and how far their feet are apart. */
const [LOWEST, EVEN_FEET] = [0.6, 0.12];
/** Of a letter's height: the bars of a barcode are narrower. */
const NARROWEST = 0.3;
/** Of a row: letters that keep to this. */
const ALIKE = 0.7;

const middleOf = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

/** Whether the letters of a row are type. */
export function isPrint(row: readonly InkPiece[]): boolean {
  const wide = row.filter(({ x1, y1, x2, y2 }) => x2 - x1 > NARROWEST * (y2 - y1));
  if (wide.length < FEWEST_OF_PRINT) return false;
  const [foot, longest] = [middleOf(wide.map(({ y2 }) => y2)), Math.max(...wide.map(({ y1, y2 }) => y2 - y1))];
  // The "y" and "@" of an e-mail address reach below the others and would make these look low.
  const standing = wide.filter(({ y2 }) => Math.abs(y2 - foot) <= EVEN_FEET * longest + 1);
  const highest = Math.max(...standing.map(({ y1, y2 }) => y2 - y1));
  const alike = standing.filter(({ y1, y2 }) => y2 - y1 > LOWEST * highest);
  return alike.length >= Math.max(FEWEST_OF_PRINT, ALIKE * wide.length);
}

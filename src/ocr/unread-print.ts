/** Print that is seen in the picture, but of which no word was kept: the person is told of it. */

import type { InkPiece } from '../forms/detection/scans/scan-ink.ts';
import { rowsOfLetters } from './passed-over.ts';
import type { PixelBox } from './words.ts';

/** A signature, a logo or a stamp has fewer letters beside each other that are alike. */
const FEWEST_LETTERS = 7;
/** Of their common height: how much lower letters are, and how far their feet are apart. */
const [LOWEST, EVEN_FEET] = [0.6, 0.12];
/** Of a letter's height: the bars of a barcode are narrower. */
const NARROWEST = 0.3;
/** Of a row: letters that keep to this. */
const ALIKE = 0.7;

const middleOf = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

function isPrint(row: readonly InkPiece[]): boolean {
  const wide = row.filter(({ x1, y1, x2, y2 }) => x2 - x1 > NARROWEST * (y2 - y1));
  if (wide.length < FEWEST_LETTERS) return false;
  const [foot, highest] = [middleOf(wide.map(({ y2 }) => y2)), Math.max(...wide.map(({ y1, y2 }) => y2 - y1))];
  const isAlike = ({ y1, y2 }: InkPiece) =>
    y2 - y1 > LOWEST * highest && Math.abs(y2 - foot) <= EVEN_FEET * highest + 1;
  return wide.filter(isAlike).length >= Math.max(FEWEST_LETTERS, ALIKE * wide.length);
}

/** `letters` are those of the picture, `words` the boxes of the words that are kept. */
export function hasUnreadPrint(letters: readonly InkPiece[], words: readonly PixelBox[]): boolean {
  const isUnread = ({ x1, y1, x2, y2 }: InkPiece) =>
    !words.some((word) => word.x0 < x2 && word.x1 > x1 && word.y0 < y2 && word.y1 > y1);
  return rowsOfLetters(letters.filter(isUnread)).some((row) => isPrint(row.letters));
}

/** Print that is seen in the picture, but of which no word was kept: the person is told of it. */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import { isPrint, rowsOfLetters } from './letter-rows.ts';
import type { PixelBox } from './words.ts';

/** `letters` are those of the picture, `words` the boxes of the words that are kept. */
export function hasUnreadPrint(letters: readonly InkPiece[], words: readonly PixelBox[]): boolean {
  const isUnread = ({ x1, y1, x2, y2 }: InkPiece) =>
    !words.some((word) => word.x0 < x2 && word.x1 > x1 && word.y0 < y2 && word.y1 > y1);
  return rowsOfLetters(letters.filter(isUnread)).some((row) => isPrint(row.letters));
}

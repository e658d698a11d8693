/** Print that is seen in the picture, but of which no word was kept: the person is told of it. */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import { isBeside, isPrint, rowsOfLetters } from './letter-rows.ts';
import type { PixelBox, RecognizedLine } from './words.ts';

/** `letters` are those of the picture, `words` the boxes of the words that are kept. */
export function hasUnreadPrint(letters: readonly InkPiece[], words: readonly PixelBox[]): boolean {
  const isUnread = ({ x1, y1, x2, y2 }: InkPiece) =>
    !words.some((word) => word.x0 < x2 && word.x1 > x1 && word.y0 < y2 && word.y1 > y1);
  return rowsOfLetters(letters.filter(isUnread)).some((row) => isPrint(row.letters));
}

/** Of a letter's height: how far away others in boxes of their own stand, and how much higher or lower they are;
 * and how wide a letter is. */
const [REACH, ALIKE, NARROWEST] = [8, 0.25, 0.3];
const [FEWEST_BESIDE, FEWEST_UNREAD] = [3, 3];

/**
 * On payment slips and forms each letter has a box of its own, and the engine reads some of them. `single` are the letters
 * of the picture that have none beside them.
 */
export function hasUnreadBoxes(single: readonly InkPiece[], lines: readonly RecognizedLine[]): boolean {
  const words = lines.flatMap((line) => line.words);
  const inBoxes = words.filter(({ text }) => text.trim().length === 1).map(({ bbox }) => bbox);
  const unread = single.filter(({ x1, y1, x2, y2 }) => {
    const [letter, height] = [{ x0: x1, y0: y1, x1: x2, y1: y2 }, y2 - y1];
    if (words.some(({ bbox }) => bbox.x0 < x2 && bbox.x1 > x1 && bbox.y0 < y2 && bbox.y1 > y1)) return false;
    const isLike = (box: PixelBox) =>
      isBeside(box, letter) &&
      Math.abs(box.x0 - x1) < REACH * height &&
      Math.abs(box.y1 - box.y0 - height) < ALIKE * height;
    return x2 - x1 > NARROWEST * height && inBoxes.filter(isLike).length >= FEWEST_BESIDE;
  });
  return unread.length >= FEWEST_UNREAD;
}

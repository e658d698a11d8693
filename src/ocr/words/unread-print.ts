/** Print that is seen in the picture, but of which no word was kept: the person is told of it. */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import { isBeside, isPrint, rowsOfLetters } from './letter-rows.ts';
import type { PixelBox, RecognizedLine } from './words.ts';

/** The rows of it. `letters` are those of the picture, `words` the boxes of the words that are kept. */
export function unreadPrint(letters: readonly InkPiece[], words: readonly PixelBox[]): PixelBox[] {
  const isUnread = ({ x1, y1, x2, y2 }: InkPiece) =>
    !words.some((word) => word.x0 < x2 && word.x1 > x1 && word.y0 < y2 && word.y1 > y1);
  return rowsOfLetters(letters.filter(isUnread)).filter((row) => isPrint(row.letters));
}

/** Of a letter's height: how far away others in boxes of their own stand, and how much higher or lower they are. */
const [REACH, ALIKE] = [8, 0.25];
/** Of the same: how wide a letter is. Boxes to tick are as wide as they are high. */
const [THINNEST, WIDEST] = [0.3, 0.95];
const [FEWEST_BESIDE, FEWEST_UNREAD] = [3, 3];
/** Points of confidence: what is read below is chance. */
const READ = 40;

/**
 * On payment slips and forms each letter has a box of its own, and the engine reads only some of them. `single` are the
 * letters of the picture that have none beside them.
 */
export function hasUnreadBoxes(single: readonly InkPiece[], lines: readonly RecognizedLine[]): boolean {
  const words = lines.flatMap((line) => line.words).filter(({ confidence }) => confidence >= READ);
  const unread = single
    .map(({ x1, y1, x2, y2 }): PixelBox => ({ x0: x1, y0: y1, x1: x2, y1: y2 }))
    .filter((letter) => {
      const shape = (letter.x1 - letter.x0) / (letter.y1 - letter.y0);
      const isOver = ({ x0, y0, x1, y1 }: PixelBox) =>
        x0 < letter.x1 && x1 > letter.x0 && y0 < letter.y1 && y1 > letter.y0;
      return shape > THINNEST && shape < WIDEST && !words.some(({ bbox }) => isOver(bbox));
    });
  const inBoxes = [...unread, ...words.filter(({ text }) => text.trim().length === 1).map(({ bbox }) => bbox)];
  const isInRow = (letter: PixelBox) => {
    const height = letter.y1 - letter.y0;
    const isLike = (box: PixelBox) =>
      box !== letter &&
      isBeside(box, letter) &&
      Math.abs(box.x0 - letter.x0) < REACH * height &&
      Math.abs(box.y1 - box.y0 - height) < ALIKE * height;
    return inBoxes.filter(isLike).length >= FEWEST_BESIDE;
  };
  return unread.filter(isInRow).length >= FEWEST_UNREAD;
}

/**
 * The engine reads "§ 3" as "8 3", and "§§ 35a, 38" as "88 35a, 38", without a doubt. In every typeface the sign reaches
 * below the line on which figures stand, which is seen in the picture.
 */

import { findPieces, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { wordInk } from '../picture/word-ink.ts';
import { isBeside } from './letter-rows.ts';
import { DOUBTFUL, type RecognizedLine } from './words.ts';

type Reading = RecognizedLine['words'][number];

/** What one or two signs are taken for, by themselves or with the figure behind them. */
const [ALONE, WITH_FIGURE] = [/^([([]?)([8$S§&]{1,2})$/, /^([([]?)([8S§&]{1,2})(\d{1,3}\p{L}?[).,;:]*)$/u];
const NUMBER = /^\d{1,4}\p{L}?\b/u;
/** Of a figure's height: the room around the word, and how near the number stands. */
const [MARGIN, NEAR] = [0.3, 1.5];
/**
 * Of the same: how far the sign reaches below the line and how much higher it is, when it is a word and when a figure is
 * joined to it. On a curved sheet an "8" may stand lower, but isn't higher.
 */
const [TAIL, TAIL_OF_JOINED] = [0.07, 0.1];
const WIDTH = 0.65;
/** Of the sign's height: a figure is higher, a small letter lower. */
const DIGIT = 0.6;
/** A "$" is so much higher than a figure, and reaches about as far above it as below. */
const [DOLLAR, MORE_BELOW] = [1.12, 1.8];

const heightOf = ({ y1, y2 }: InkPiece) => y2 - y1;

/** How many signs stand at the left of a figure. The two of "§§" may touch. */
function countSigns(pieces: readonly InkPiece[], tail: number, mayBeDollar: boolean): number {
  const tallest = Math.max(...pieces.map(heightOf));
  const letters = pieces.filter((piece) => heightOf(piece) > DIGIT * tallest);
  const digit = letters.reduce((one, other) => (other.y2 < one.y2 ? other : one), letters[0]);
  const isSign = (piece: InkPiece) => {
    const [above, below] = [digit.y1 - piece.y1, piece.y2 - digit.y2];
    if (mayBeDollar && piece !== digit && heightOf(piece) < DOLLAR * heightOf(digit)) return true;
    const isTall = heightOf(piece) > (1 + tail) * heightOf(digit) - 1;
    return isTall && below >= tail * heightOf(digit) && !(mayBeDollar && below < MORE_BELOW * above);
  };
  const end = letters.findIndex((piece) => !isSign(piece));
  const signs = letters.slice(0, Math.max(0, end));
  return signs.reduce((sum, { x1, x2 }) => sum + Math.round((x2 - x1) / (WIDTH * heightOf(digit))), 0);
}

/** Mends the words in place. */
export function mendSectionSigns(image: GrayImage, lines: readonly RecognizedLine[]): void {
  for (const { words } of lines) {
    for (const [index, word] of words.entries()) {
      const text = word.text.trim();
      const next: Reading | undefined = words[index + 1];
      const height = word.bbox.y1 - word.bbox.y0;
      const isBeforeNumber =
        next &&
        NUMBER.test(next.text.trim()) &&
        next.bbox.x0 - word.bbox.x1 < NEAR * height &&
        isBeside(word.bbox, next.bbox);
      const alone = isBeforeNumber && ALONE.exec(text);
      const parts = alone || WITH_FIGURE.exec(text);
      if (!parts) continue;
      const [, lead, signs, figure = ''] = parts;
      const box = alone ? { ...word.bbox, x1: next.bbox.x1, y1: Math.max(word.bbox.y1, next.bbox.y1) } : word.bbox;
      const seen = wordInk(image, box, Math.round(MARGIN * height));
      if (!seen) continue;
      const isInside = ({ x1, y1, x2, y2 }: InkPiece) => {
        const [x, y] = [(x1 + x2) / 2 + seen.left, (y1 + y2) / 2 + seen.top];
        return x > box.x0 && x < box.x1 && y > box.y0 && y < box.y1;
      };
      const pieces = findPieces(seen.ink)
        .filter(isInside)
        .sort((a, b) => a.x1 - b.x1);
      const count = countSigns(pieces.slice(lead.length), alone ? TAIL : TAIL_OF_JOINED, signs.includes('$'));
      if (count !== signs.length) continue;
      word.text = lead + '§'.repeat(count) + figure;
      if (!alone || signs.includes('$')) word.confidence = Math.min(word.confidence, DOUBTFUL);
    }
  }
}

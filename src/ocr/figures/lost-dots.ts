/** The engine reads "Wöhrle" as "Wohrle" without a doubt, and nobody finds the name. The dots are seen in the picture. */

import { findPieces, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { wordInk } from '../picture/word-ink.ts';
import { DOUBTFUL, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

const DOTTED: Readonly<Record<string, string>> = { a: 'ä', o: 'ö', u: 'ü', A: 'Ä', O: 'Ö', U: 'Ü' };
/** Of a word's height: the room for dots above it. */
const MARGIN = 0.3;
/** Of the letter below: how high a dot is, at least and at most, how far above it stands, and how much of its width two dots take. */
const [LEAST_DOT, MOST_DOT, HIGHEST, LEAST_WIDTH] = [0.08, 0.32, 0.4, 0.35];
/** Two dots that run into one are so much wider than high. */
const FLAT = 1.7;

/** Where two dots stand above a letter: the middle of that letter, in pixels from the left. */
function dottedPlaces(pieces: readonly InkPiece[], tallest: number): number[] {
  const letters = pieces.filter(({ y1, y2 }) => y2 - y1 > tallest / 2);
  return letters.flatMap((letter) => {
    const [height, width] = [letter.y2 - letter.y1, letter.x2 - letter.x1];
    const dots = pieces.filter(({ x1, y1, x2, y2 }) => {
      const [middle, tall] = [(x1 + x2) / 2, y2 - y1];
      const isAbove = y2 <= letter.y1 && letter.y1 - y2 < HIGHEST * height && y1 > 0;
      return (
        isAbove && middle > letter.x1 && middle < letter.x2 && tall > LEAST_DOT * height && tall < MOST_DOT * height
      );
    });
    const [one, other] = dots;
    if (!one || dots.length > 2) return [];
    const [x1, x2] = [Math.min(...dots.map((dot) => dot.x1)), Math.max(...dots.map((dot) => dot.x2))];
    const isPair = other
      ? Math.abs(one.y2 - other.y2) < MOST_DOT * height * 0.5 && (one.x2 <= other.x1 || other.x2 <= one.x1)
      : x2 - x1 > FLAT * (one.y2 - one.y1);
    const isCentred = Math.abs(x1 + x2 - letter.x1 - letter.x2) < width / 2;
    return isPair && isCentred && x2 - x1 > LEAST_WIDTH * width && x2 - x1 <= 1.1 * width ? [(x1 + x2) / 2] : [];
  });
}

function checkWord(image: GrayImage, word: Reading): void {
  const letters = [...word.text.trim()];
  const signs = word.symbols ?? [];
  if (signs.length !== letters.length || !letters.some((letter) => DOTTED[letter])) return;
  const seen = wordInk(image, word.bbox, Math.round(MARGIN * (word.bbox.y1 - word.bbox.y0)));
  if (!seen) return;
  const pieces = findPieces(seen.ink);
  const tallest = Math.max(...pieces.map(({ y1, y2 }) => y2 - y1));
  for (const middle of dottedPlaces(pieces, tallest)) {
    const x = middle + seen.left;
    const at = signs.findIndex(({ bbox }) => bbox.x0 <= x && bbox.x1 > x);
    if (!DOTTED[letters[at]]) continue;
    letters[at] = DOTTED[letters[at]];
    Object.assign(word, { text: letters.join(''), confidence: Math.min(word.confidence, DOUBTFUL) });
  }
}

/** Mends the words in place, and has them reviewed. */
export function addLostDots(image: GrayImage, lines: readonly RecognizedLine[]): void {
  for (const line of lines) for (const word of line.words) checkWord(image, word);
}

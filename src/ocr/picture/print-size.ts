/**
 * How large the print of a page is. A scan whose resolution is stated too high, such as 600 dots per inch for 150, makes
 * a sheet as small as a card, and the usual picture of that page has too few pixels for its letters. A photo without one
 * makes a page as large as a poster, whose letters look like drawings.
 */

import { groundOf } from '../../forms/detection/scans/scan-ground.ts';
import type { Pixels } from '../../pdf/raster/pixels.ts';
import type { OcrWord } from '../words/words.ts';
import { findLetters } from './pale-ink.ts';
import { toReadableGray } from './picture-file.ts';

/** In points: the longer side of a page that may be a larger sheet, of a common sheet, and of a page that may be a smaller one. */
export const SMALL_SIDE = 700;
const [COMMON_SIDE, LARGE_SIDE] = [842, 1600];
/** In points: the middle height of small and capital letters in everyday print, and in print too small for any sheet. */
const [USUAL, TOO_SMALL] = [5.5, 3.2];
/** A page full of larger specks is no print. */
const FEWEST_LETTERS = 30;
const LARGEST_STEP = 6;

/** The middle height of the letters on a page, in its points. `undefined` when it has hardly any. */
function letterHeight(pixels: Pixels, scale: number): number | undefined {
  const image = toReadableGray(pixels);
  const ground = groundOf(image, scale);
  const heightsAt = (size: number) =>
    findLetters(image, scale / size, ground).letters.map(({ y1, y2 }) => (y2 - y1) / scale);
  // Seen as so much larger, the smallest letters are no specks, and large ones are drawings.
  const small = heightsAt(LARGEST_STEP);
  const largest = Math.max(0, ...small);
  const heights = [...small, ...heightsAt(1).filter((height) => height > largest)].sort((a, b) => a - b);
  return heights.length < FEWEST_LETTERS ? undefined : heights[heights.length >> 1];
}

interface Drawn {
  pixels: Pixels;
  /** Of its scale, the pixels per point. */
  viewport: { scale: number };
}

/** Draws a page as large as its print needs. The sheet that was scanned is `enlarged` times as large as the page. */
export async function drawForPrint<Page extends Drawn>(
  longerSide: number,
  draw: (enlarged: number) => Promise<Page>,
): Promise<Page & { enlarged: number }> {
  if (longerSide > LARGE_SIDE) {
    const enlarged = COMMON_SIDE / longerSide;
    const drawn = await draw(enlarged);
    const height = letterHeight(drawn.pixels, drawn.viewport.scale / enlarged);
    // On a plan, letters are as large as on any other sheet.
    if (height && height > TOO_SMALL) return { ...drawn, enlarged };
  }
  const drawn = await draw(1);
  if (longerSide > SMALL_SIDE) return { ...drawn, enlarged: 1 };
  const height = letterHeight(drawn.pixels, drawn.viewport.scale);
  if (!height || height > TOO_SMALL) return { ...drawn, enlarged: 1 };
  const enlarged = Math.min(LARGEST_STEP, USUAL / height);
  return { ...(await draw(enlarged)), enlarged };
}

/** In points: the height of words that are read in a larger picture, and of those that it makes of them. */
const [SMALL_WORD, USUAL_WORD] = [3.6, 7];
const FEWEST_WORDS = 20;
/** Points of confidence: what is read below may be specks. */
const SURE = 80;

/** How many times as large the sheet is drawn once its words are known. 1 when they are large enough, or few. */
export function enlargementForWords(words: readonly OcrWord[]): number {
  const heights = words
    .filter(({ text, confidence }) => confidence >= SURE && text.length > 1)
    .map(({ rect: [, bottom, , top] }) => top - bottom)
    .sort((a, b) => a - b);
  const height = heights[heights.length >> 1];
  return heights.length < FEWEST_WORDS || height > SMALL_WORD ? 1 : Math.min(LARGEST_STEP, USUAL_WORD / height);
}

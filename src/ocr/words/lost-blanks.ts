/**
 * The engine reads "ab 3 €" as "ab3€", and "10 m" as "10m": neither is found by a search, and the figure isn't one when it
 * is copied into a table. The blank is seen in the picture.
 */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { wordInk } from '../picture/word-ink.ts';
import type { RecognizedLine } from './words.ts';

type Reading = RecognizedLine['words'][number];

/** A figure beside letters or a sign. Elsewhere words are hardly ever joined. */
const MAY_HOLD_BLANK = /\d[,.]?[-–—]?[\p{L}€%]|\p{L}\d/u;
const [FIGURE, NAME] = [/^[\d–—-]$/, /^[\p{L}€%]$/u];
/** Of the word's height: the room that parts two words. Beside a "1" there is room anyway, above all behind it. */
const [BLANK, BEHIND_ONE, BEFORE_ONE] = [0.32, 0.5, 0.42];

function leastRoom(before: string, behind: string): number | undefined {
  const isBetween = (FIGURE.test(before) && NAME.test(behind)) || (/\p{L}/u.test(before) && /\d/.test(behind));
  if (!isBetween) return undefined;
  if (before === '1') return BEHIND_ONE;
  return behind === '1' ? BEFORE_ONE : BLANK;
}

/** From left to right, the columns of pixels without ink. */
function findGaps(image: GrayImage, { bbox }: Reading): { from: number; to: number }[] {
  const seen = wordInk(image, bbox, 0);
  if (!seen) return [];
  const { data, width, height } = seen.ink;
  const gaps: { from: number; to: number }[] = [];
  let from = -1;
  for (let x = 0; x < width; x++) {
    let y = 0;
    while (y < height && !data[y * width + x]) y++;
    if (y === height) continue;
    if (from >= 0 && x > from + 1) gaps.push({ from: seen.left + from + 1, to: seen.left + x });
    from = x;
  }
  return gaps;
}

function partWord(image: GrayImage, word: Reading): Reading[] {
  const text = word.text.trim();
  const [letters, signs] = [[...text], word.symbols ?? []];
  if (!MAY_HOLD_BLANK.test(text) || signs.length !== letters.length) return [word];
  const height = word.bbox.y1 - word.bbox.y0;
  const parts: Reading[] = [];
  let [start, left] = [0, word.bbox.x0];
  const add = (end: number, right: number) =>
    parts.push({
      ...word,
      text: letters.slice(start, end).join(''),
      bbox: { ...word.bbox, x0: left, x1: right },
      symbols: signs.slice(start, end),
    });
  for (const { from, to } of findGaps(image, word)) {
    const middle = (from + to) / 2;
    const at = signs.findIndex(({ bbox }) => (bbox.x0 + bbox.x1) / 2 > middle);
    const least = at > start ? leastRoom(letters[at - 1], letters[at]) : undefined;
    if (least === undefined || to - from < least * height) continue;
    add(at, from);
    [start, left] = [at, to];
  }
  add(letters.length, word.bbox.x1);
  return parts;
}

/** Parts the words in place. */
export function addLostBlanks(image: GrayImage, lines: readonly RecognizedLine[]): void {
  for (const line of lines) line.words = line.words.flatMap((word) => partWord(image, word));
}

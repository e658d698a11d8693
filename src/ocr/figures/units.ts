/**
 * The signs of units that the engine doesn't know: it reads "m³" as "m?", and "µg" as "pg", which is a millionth of it.
 * Their shape is seen in the picture.
 */

import { findPieces, type Ink, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { type WordInk, wordInk } from '../picture/word-ink.ts';
import { DOUBTFUL, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

/** What stands before the sign, the sign as it was read, if at all, and the marks behind it. */
const POWER = /^((?:.*[\d/(])?[kcdm]?m)([^\p{L}\s.,;:)/-]?)([.,;:)]*)$/u;
const MICRO = /^([\d.,(]*)[pu]((?:mol|g|kat|m|l)(?:\/\p{L}+)?[.,;:)]*)$/u;

/** Of a word's height: around it, there is room for a sign that was left out. */
const MARGIN = 0.3;
/** Of an "m": how far a raised digit stands above the line, how high it is, and how far away at most. */
const [RAISED, LEAST_DIGIT, HIGHEST_DIGIT, BESIDE] = [0.25, 0.55, 1.15, 0.45];
/** Of a raised digit's height: there the stroke of a 2 runs to the left, that of a 3 stays on the right. */
const [FROM, TO] = [0.52, 0.74];
/** Of its width: the middle of that stroke. */
const [TWO, THREE] = [0.5, 0.56];
/** Of a letter's height: how far the stem of a "µ" or "p" reaches below the others, and where the one is open and the other closed. */
const [TAIL, HEAD] = [0.12, 0.14];

/** Short words without a slash that have such a letter as it is taken for. */
const MAY_HIDE_SLASH = /^(?=.*[Iil1LnNmuU])[\p{L}\d]{2,6}$/u;
/** Of its height: how wide a slash is, how thick its stroke in each row, and how far its head stands to the right of its foot. */
const [NARROWEST, WIDEST, THICKEST, LEAST_LEAN] = [0.27, 0.65, 0.25, 0.1];

const heightOf = ({ y1, y2 }: InkPiece) => y2 - y1;

/** "²", "³", or "?" for another sign. `undefined` when no digit stands raised behind the "m". */
function raisedDigit({ ink }: WordInk, pieces: readonly InkPiece[]): string | undefined {
  for (const [index, digit] of pieces.entries()) {
    const before = pieces[index - 1];
    if (!before) continue;
    const size = heightOf(before);
    const isRaised = before.y2 - digit.y2 > RAISED * size && digit.y1 < before.y1 + 0.1 * size;
    const isDigit = heightOf(digit) > LEAST_DIGIT * size && heightOf(digit) < HIGHEST_DIGIT * size;
    const isBesideM = before.x2 - before.x1 > size && digit.x1 - before.x2 < BESIDE * size;
    if (!isRaised || !isDigit || !isBesideM) continue;
    let [sum, count] = [0, 0];
    const [top, bottom] = [FROM, TO].map((share) => Math.round(digit.y1 + share * heightOf(digit)));
    for (let y = top; y < bottom; y++) {
      for (let x = digit.x1; x < digit.x2; x++) {
        if (!ink.data[y * ink.width + x]) continue;
        sum += (x + 0.5 - digit.x1) / (digit.x2 - digit.x1);
        count++;
      }
    }
    const middle = sum / count;
    return middle < TWO ? '²' : middle > THREE ? '³' : '?';
  }
}

/**
 * Whether the first letter with a stem below the line is open at its head. `undefined` when there is none. In "µg" by
 * itself, no letter stands on the line.
 */
function isMicro({ ink }: WordInk, pieces: readonly InkPiece[], isGram: boolean): boolean | undefined {
  const feet = pieces.map(({ y2 }) => y2).sort((a, b) => a - b);
  const line = feet[feet.length >> 2];
  const isWide = ({ x1, x2, y1, y2 }: InkPiece) => x2 - x1 > 0.4 * (y2 - y1);
  const letter =
    isGram && pieces.length === 2
      ? pieces.find(isWide)
      : pieces.find((piece) => isWide(piece) && piece.y2 - line > TAIL * heightOf(piece));
  if (!letter) return undefined;
  const width = letter.x2 - letter.x1;
  const [from, to] = [Math.round(letter.x1 + 0.4 * width), Math.round(letter.x1 + 0.65 * width)];
  for (let y = letter.y1; y < letter.y1 + HEAD * heightOf(letter); y++)
    if (ink.data.subarray(y * ink.width + from, y * ink.width + to).includes(1)) return false;
  return true;
}

function checkUnit(image: GrayImage, word: Reading): void {
  const text = word.text.trim();
  const [power, micro] = [POWER.exec(text), MICRO.exec(text)];
  if (!power && !micro) return;
  const height = word.bbox.y1 - word.bbox.y0;
  const around = wordInk(image, word.bbox, Math.round(MARGIN * height));
  if (!around) return;
  const pieces = findPieces(around.ink)
    .filter((piece) => heightOf(piece) > 0.3 * height && heightOf(piece) < 1.3 * height)
    .sort((a, b) => a.x1 - b.x1);
  if (micro && isMicro(around, pieces, micro[2] === 'g')) word.text = `${micro[1]}µ${micro[2]}`;
  const digit = power && raisedDigit(around, pieces);
  if (!power || !digit) return;
  if (digit === '?') word.confidence = Math.min(word.confidence, DOUBTFUL);
  else word.text = power[1] + digit + power[3];
}

/** A thin stroke that leans to the right, more than italics do. */
function isSlash({ data, width }: Ink, { x1, y1, x2, y2 }: InkPiece): boolean {
  const height = y2 - y1;
  if (x2 - x1 < NARROWEST * height || x2 - x1 > WIDEST * height) return false;
  let [head, last] = [0, Number.POSITIVE_INFINITY];
  for (let y = y1; y < y2; y++) {
    const row = data.subarray(y * width + x1, y * width + x2);
    const [from, to] = [row.indexOf(1), row.lastIndexOf(1)];
    if (to - from > THICKEST * height || from > last + 1) return false;
    if (y === y1) head = from;
    last = from;
  }
  return head - last > LEAST_LEAN * height;
}

/** Between two letters the engine often takes a slash for a third: "mg/l" becomes "mgn". */
function checkSlash(image: GrayImage, word: Reading): void {
  if (!MAY_HIDE_SLASH.test(word.text.trim()) || word.confidence < DOUBTFUL) return;
  const height = word.bbox.y1 - word.bbox.y0;
  const around = wordInk(image, word.bbox, 0);
  const pieces = around ? findPieces(around.ink).filter((piece) => heightOf(piece) > 0.6 * height) : [];
  if (around && pieces.some((piece) => isSlash(around.ink, piece))) word.confidence = DOUBTFUL;
}

const [UNCLEAR, MADE_OUT] = [/m\?[.,;:)]*$/, /m[²³][.,;:)]*$/];
const LEAST_UNCLEAR = 0.1;

/** On a coarse scan a "²" may pass for a "³": where some of them are unclear, none is sure. */
export function offerDoubtfulPowers(lines: readonly RecognizedLine[]): void {
  const words = lines.flatMap((line) => line.words);
  const [unclear, madeOut] = [UNCLEAR, MADE_OUT].map((kind) => words.filter(({ text }) => kind.test(text.trim())));
  if (unclear.length < LEAST_UNCLEAR * (unclear.length + madeOut.length)) return;
  for (const word of madeOut) word.confidence = Math.min(word.confidence, DOUBTFUL);
}

/** Mends the words in place, or makes them doubtful, so that they are reviewed. */
export function checkUnits(image: GrayImage, lines: readonly RecognizedLine[]): void {
  for (const word of lines.flatMap(({ words }) => words)) {
    checkUnit(image, word);
    checkSlash(image, word);
  }
  offerDoubtfulPowers(lines);
}

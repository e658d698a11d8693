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
const POWER = /^((?:.*[\d/(€])?[kcdm]?m)([^\p{L}\s.,;:)/-]?)((?:\)?a\))?[.,;:)]*)$/u;
const MICRO = /^([\d.,(]*)([punyjH[{])((?:mol|kat|g|m|l|U)(?:\/\p{L}+)?[.,;:)]*)$/u;
/** No other unit looks like these, and no word. */
const SURELY_MICRO = /^(?:u(?!m$)|[pn]U\/)/;

/** Of a word's height: around it, there is room for a sign that was left out. */
const MARGIN = 0.3;
/** Of an "m": how far a raised digit stands above the line, how high it is, and how far away at most. */
const [RAISED, LEAST_DIGIT, HIGHEST_DIGIT, BESIDE] = [0.25, 0.55, 1.3, 0.45];
/** Of a raised digit's height: there the stroke of a 2 runs to the left, that of a 3 stays on the right. */
const [FROM, TO] = [0.5, 0.7];
/** Of its width: the middle of that stroke. */
const [TWO, THREE] = [0.61, 0.64];
/** Of its stem's length: what a "µ" has below the line, how near its other upright stands, and how long that is. */
const [TAIL, NEXT, LEAST_UPRIGHT] = [0.12, 0.7, 0.45];
/** Of the same: how long the strokes are that join the two, and how far down from its head it is open, where a "p" is closed. */
const [LONGEST_BOW, HEAD] = [0.35, 0.2];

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

/** The end of the raised digit may be read as a colon, too, which would have a dot on the line. */
function hasMarkOnLine(all: readonly InkPiece[], letters: readonly InkPiece[]): boolean {
  const foot = Math.max(...letters.map(({ y2 }) => y2));
  const last = letters.findLast(({ y2 }) => y2 > foot - RAISED * heightOf(letters[0]));
  return !!last && all.some((piece) => piece.x1 >= last.x2 && piece.y2 > last.y2 - 0.1 * heightOf(last));
}

/** The longest stroke that runs down in a column of pixels. */
function uprightAt({ data, width, height }: Ink, x: number) {
  let [top, bottom] = [0, 0];
  for (let y = 0, from = 0; y <= height; y++) {
    if (y < height && data[y * width + x]) continue;
    if (y - from > bottom - top) [top, bottom] = [from, y];
    from = y + 1;
  }
  return { top, bottom, length: bottom - top };
}

/** Whether the first letter is a "µ". It may touch the next one. */
function beginsWithMicro({ ink }: WordInk): boolean {
  const uprights = Array.from({ length: ink.width }, (_, x) => uprightAt(ink, x));
  const first = uprights.findIndex(({ length }) => length > ink.height / 3);
  const stem = uprights.slice(first, first + Math.ceil(ink.height / 8)).sort((a, b) => b.length - a.length)[0];
  if (first < 0 || !stem) return false;
  const gap = uprights.findIndex(({ length }, x) => x > first && length < LONGEST_BOW * stem.length);
  const next = uprights.findIndex(({ length }, x) => x > gap && length > LEAST_UPRIGHT * stem.length);
  if (gap < 0 || next < 0 || next - first > NEXT * stem.length) return false;
  const foot = Math.max(...uprights.slice(next, next + 3).map(({ bottom }) => bottom));
  if (stem.bottom - foot < TAIL * stem.length) return false;
  const middle = (gap + next) >> 1;
  for (let y = stem.top; y < stem.top + HEAD * stem.length; y++) if (ink.data[y * ink.width + middle]) return false;
  return true;
}

/** Also of one that was read with its figure, whose letters tell where it begins. */
function unitInk(image: GrayImage, { text, bbox, symbols = [] }: Reading, digits: number): WordInk | undefined {
  if (digits > 0 && symbols.length !== text.length) return undefined;
  return wordInk(
    image,
    digits > 0 ? { ...bbox, x0: symbols[digits].bbox.x0 } : bbox,
    Math.round(digits > 0 ? 0 : MARGIN * (bbox.y1 - bbox.y0)),
  );
}

function checkUnit(image: GrayImage, word: Reading): void {
  const text = word.text.trim();
  const [power, micro] = [POWER.exec(text), MICRO.exec(text)];
  if (!power && !micro) return;
  const height = word.bbox.y1 - word.bbox.y0;
  const around = wordInk(image, word.bbox, Math.round(MARGIN * height));
  if (!around) return;
  const all = findPieces(around.ink);
  const pieces = all
    .filter((piece) => heightOf(piece) > 0.3 * height && heightOf(piece) < 1.3 * height)
    .sort((a, b) => a.x1 - b.x1);
  const unit = micro && unitInk(image, word, micro[1].length);
  if (micro && (SURELY_MICRO.test(micro[2] + micro[3]) || (unit && beginsWithMicro(unit))))
    word.text = `${micro[1]}µ${micro[3]}`;
  // Hardly anything weighs so little.
  else if (micro?.[1] && micro[2] + micro[3] === 'pg') word.confidence = Math.min(word.confidence, DOUBTFUL);
  const digit = power && raisedDigit(around, pieces);
  if (!power || (!digit && !UNCLEAR.test(text))) return;
  if (!digit || digit === '?') word.confidence = Math.min(word.confidence, DOUBTFUL);
  else word.text = (power[1] + digit + (hasMarkOnLine(all, pieces) ? power[3] : '')).replace('€m', '€/m');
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

const [UNCLEAR, MADE_OUT] = [/m[?®°*%][a.,;:)]*$/, /m[²³][a.,;:)]*$/];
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

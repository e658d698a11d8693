/** What the engine takes for text and isn't, such as the lines of a table, and the sign of a figure, which it overlooks. */

import { findPieces, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { wordInk } from '../picture/word-ink.ts';
import type { PixelBox, RecognizedLine } from './words.ts';

type Reading = RecognizedLine['words'][number];

/** Of the words beside it: a bar between words is hardly higher than they are. */
const LEAST_RULING = 1.6;
/** Of the same: so far beside the line the engine may see it. */
const BESIDE_RULING = 0.5;

const heightOf = ({ y0, y1 }: PixelBox) => y1 - y0;

/** The gray between ink and paper. */
function inkLevel({ data, width }: GrayImage, { x0, y0, x1, y1 }: PixelBox): number {
  let [least, most] = [255, 0];
  for (let y = y0; y < y1; y++) {
    for (let at = y * width + x0, end = y * width + x1; at < end; at++) {
      if (data[at] < least) least = data[at];
      if (data[at] > most) most = data[at];
    }
  }
  return (least + most) / 2;
}

/** Whether a line runs through the box, or up to `margin` pixels beside it. */
function hasRuling(image: GrayImage, bbox: PixelBox, margin: number, lineHeight: number): boolean {
  const { data, width, height } = image;
  const around = { ...bbox, x0: Math.max(0, bbox.x0 - margin), x1: Math.min(width, bbox.x1 + margin) };
  const level = inkLevel(image, around);
  const middle = Math.round((bbox.y0 + bbox.y1) / 2);
  const isInk = (x: number, y: number) =>
    Math.min(data[y * width + x], data[y * width + Math.min(width - 1, x + 1)]) < level;
  for (let x = around.x0; x < around.x1; x++) {
    let [top, bottom] = [middle, middle];
    while (top > 0 && isInk(x, top - 1)) top--;
    while (bottom < height - 1 && isInk(x, bottom + 1)) bottom++;
    if (bottom - top > LEAST_RULING * lineHeight) return true;
  }
  return false;
}

/** The line that was read as "|" goes on above or below. */
function isRuling(image: GrayImage, { text, bbox }: Reading, lineHeight: number): boolean {
  if (!/^[|[\]]+$/.test(text.trim())) return false;
  // First close by: beside black letters a thin line looks like paper.
  const margins = [2, Math.ceil(BESIDE_RULING * lineHeight)];
  return margins.some((margin) => hasRuling(image, bbox, margin, lineHeight));
}

/** The line between two cells that was read as a part of the word on either side: "72|m". */
function partAtRulings(image: GrayImage, word: Reading, lineHeight: number): Reading[] {
  const [letters, signs] = [[...word.text], word.symbols ?? []];
  const at = letters.findIndex((letter, index) => {
    if (letter !== '|' || signs.length !== letters.length) return false;
    return isRuling(image, { ...word, text: letter, bbox: signs[index].bbox }, lineHeight);
  });
  if (at < 0) return [word];
  const part = (from: number, to: number): Reading[] => {
    if (from === to) return [];
    const bbox = { ...word.bbox, x0: signs[from].bbox.x0, x1: signs[to - 1].bbox.x1 };
    return [{ ...word, bbox, text: letters.slice(from, to).join(''), symbols: signs.slice(from, to) }];
  };
  return [...part(0, at), ...part(at + 1, letters.length).flatMap((rest) => partAtRulings(image, rest, lineHeight))];
}

/** Letters as low as this, in heights of others, are a part of a line below a row. */
const LOWEST_TEXT = 0.3;

/** The middle one. `undefined` without letters. */
function commonHeight(lines: readonly RecognizedLine[]): number | undefined {
  const heights = lines
    .flatMap(({ words }) => words.filter(({ text }) => /[\p{L}\p{N}]/u.test(text)).map(({ bbox }) => heightOf(bbox)))
    .sort((a, b) => a - b);
  return heights[heights.length >> 1];
}

export function withoutFlatWords(lines: readonly RecognizedLine[]): RecognizedLine[] {
  const lowest = LOWEST_TEXT * (commonHeight(lines) ?? 0);
  const isFlat = ({ text, bbox }: Reading) => heightOf(bbox) < lowest && /[\p{L}\p{N}|]/u.test(text);
  return lines
    .map((line) => ({ ...line, words: line.words.filter((word) => !isFlat(word)) }))
    .filter(({ words }) => words.length > 0);
}

export function withoutRulings(image: GrayImage, lines: readonly RecognizedLine[]): RecognizedLine[] {
  const common = commonHeight(lines);
  if (!common) return [...lines];
  return lines
    .map((line) => {
      const words = line.words.filter((word) => !isRuling(image, word, common));
      return { ...line, words: words.flatMap((word) => partAtRulings(image, word, common)) };
    })
    .filter(({ words }) => words.length > 0);
}

/** Points of confidence. Lines below the one are a signature, a logo or the table under a photographed sheet. */
const [LEAST_OF_A_LINE, LEAST_OF_A_SIGN] = [45, 65];

/** Points of confidence: a single digit below it may be a stroke of a signature. */
const SURE_DIGIT = 90;

/** Figures and their signs are left for review, also the "9" beside a unit that can hardly be read. */
export function isScribble({ words }: RecognizedLine): boolean {
  const text = words.map((word) => word.text).join('');
  const isFigure = (word: Reading) =>
    /\d.*\d|^[+–−-]$/.test(word.text) || (/^\d$/.test(word.text) && word.confidence >= SURE_DIGIT);
  if (words.some(isFigure)) return false;
  const certainty = words.reduce((sum, word) => sum + word.text.length * word.confidence, 0) / (text.length || 1);
  return certainty < (text.length > 1 || /\d/.test(text) ? LEAST_OF_A_LINE : LEAST_OF_A_SIGN);
}

export const withoutScribbles = (lines: readonly RecognizedLine[]) => lines.filter((line) => !isScribble(line));

/** Words of some length in one line: a blurred sentence, not a signature or a speck in a photo. */
const [FEWEST_WORDS, FEWEST_LETTERS] = [4, 2];

/** Whether a scribble may be a line of text that only couldn't be read. */
export function mayBeSentence(line: RecognizedLine): boolean {
  const long = line.words.filter(({ text }) => (text.match(/\p{L}/gu)?.length ?? 0) >= FEWEST_LETTERS);
  return isScribble(line) && long.length >= FEWEST_WORDS;
}

/** Of a figure's height: where its sign may stand, how much must be free beyond it, and the sign itself. */
const [REACH, FREE] = [1, 0.8];
const [NARROWEST, WIDEST, THICKEST] = [0.2, 0.8, 0.3];
/** Of the same: the line of a cell is thinner than a "1". */
const THINNEST_DIGIT = 0.15;
/** Of the same: what belongs to its first or last digit, and how far that reaches into its box, which may hold the sign. */
const [LEAST_DIGIT, END_DIGIT] = [0.5, 1.3];

/** A minus at the first digit, or a little apart, as in the type of receipts. After a word it is a dash. */
function hasMinusAt(side: 'left' | 'right', image: GrayImage, { bbox }: Reading, words: readonly Reading[]): boolean {
  const height = heightOf(bbox);
  const [beyond, within] = [(REACH + FREE) * height, END_DIGIT * height];
  const [x0, x1] = (side === 'left' ? [bbox.x0 - beyond, bbox.x0 + within] : [bbox.x1 - within, bbox.x1 + beyond]).map(
    Math.round,
  );
  if (x0 < 0 || x1 > image.width) return false;
  const isInWay = ({ bbox: other }: Reading) =>
    other.x1 > x0 &&
    other.x0 < x1 &&
    (side === 'left' ? other.x0 < bbox.x0 : other.x1 > bbox.x1) &&
    other.y0 < bbox.y1 &&
    other.y1 > bbox.y0;
  if (words.some(isInWay)) return false;
  const around = wordInk(image, { ...bbox, x0, x1 }, 0);
  if (!around) return false;
  const { width: across, height: down } = around.ink;
  const isRuled = ({ x1, y1, x2, y2 }: InkPiece) => y1 === 0 && y2 === down && x2 - x1 < THINNEST_DIGIT * down;
  // Seen in a mirror, what stands behind a figure stands before it.
  const pieces = findPieces(around.ink)
    .filter((piece) => piece.count > 3 && !isRuled(piece))
    .map((piece) => (side === 'left' ? piece : { ...piece, x1: across - piece.x2, x2: across - piece.x1 }));
  const tallest = Math.max(...pieces.map(({ y1, y2 }) => y2 - y1));
  const digits = pieces.filter(({ y1, y2 }) => y2 - y1 > LEAST_DIGIT * Math.min(height, tallest));
  const first = digits.sort((a, b) => a.x1 - b.x1)[0];
  if (!first) return false;
  const size = first.y2 - first.y1;
  // What stands above and below the figure are the lines of its cell.
  const before = pieces.filter(({ x1: left, y1, y2 }) => left < first.x1 && y2 > first.y1 && y1 < first.y2);
  if (before.length !== 1) return false;
  const [{ x1: left, x2: right, y1: top, y2: bottom }] = before;
  const [wide, middle] = [right - left, ((top + bottom) / 2 - first.y1) / size];
  return (
    left > FREE * height * 0.5 &&
    right <= first.x1 &&
    wide > NARROWEST * size &&
    wide < WIDEST * size &&
    bottom - top < THICKEST * size &&
    wide > 1.15 * (bottom - top) &&
    middle > 0.35 &&
    middle < 0.75
  );
}

/** Amounts with their sign behind them, as on bank statements, before a lost one counts there. */
const FEWEST_BEHIND = 3;

/** Mends the words in place. */
export function addLostMinus(image: GrayImage, lines: readonly RecognizedLine[]): void {
  const words = lines.flatMap((line) => line.words);
  const isBehind = words.filter(({ text }) => /^\d[\d.]*,\d\d[+−–-]$/u.test(text.trim())).length >= FEWEST_BEHIND;
  for (const word of words) {
    if (/^\d[\d.]*,\d\d(?!\d)/.test(word.text) && hasMinusAt('left', image, word, words)) word.text = `-${word.text}`;
    else if (isBehind && /^\d[\d.]*,\d\d$/.test(word.text) && hasMinusAt('right', image, word, words)) word.text += '-';
  }
}

/** What the engine takes for text and isn't, such as the lines of a table. */

import { findPieces } from '../../forms/detection/scans/scan-ink.ts';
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

/** What the line of a cell is read as where it stands beside a word. */
const [AT_START, AT_END] = [/^[|[({]$/, /^[|\])}!]$/];
/** Of the height of words: how far above and below a bracket the paper is looked at, and how high a bracket is at least. */
const [ABOVE, LEAST_BRACKET] = [0.3, 0.6];

/** Whether something as high as a bracket stands there beside the line, without the letter at one of the sides. */
function hasBracket(image: GrayImage, { x0, x1, y0, y1 }: PixelBox, lineHeight: number): boolean {
  const above = Math.round(ABOVE * lineHeight);
  const seen = wordInk(image, { x0, x1, y0: Math.max(0, y0 - above), y1: y1 + above }, 0);
  if (!seen) return false;
  const { ink } = seen;
  return findPieces(ink).some(
    (piece) =>
      piece.y2 - piece.y1 > LEAST_BRACKET * lineHeight &&
      piece.y1 > 0 &&
      piece.y2 < ink.height &&
      piece.x1 > 0 &&
      piece.x2 < ink.width,
  );
}

/** "[0156" and "12,00]" in a table with lines. Mends the words in place. */
export function partEdgeRulings(image: GrayImage, lines: readonly RecognizedLine[]): void {
  const common = commonHeight(lines);
  if (!common) return;
  const reach = Math.ceil(BESIDE_RULING * common);
  for (const word of lines.flatMap(({ words }) => words)) {
    const isEdge = (kind: RegExp, at: 0 | -1) => {
      const [sign, next] = [word.symbols?.at(at), word.symbols?.at(at < 0 ? -2 : 1)];
      if (!sign || !next || !kind.test(sign.text) || word.text.at(at) !== sign.text) return false;
      // Without the edge of the letter beside it, next to which a thin line looks like paper.
      const [x0, x1] = at < 0 ? [next.bbox.x1 + 1, sign.bbox.x1 + reach] : [sign.bbox.x0 - reach, next.bbox.x0 - 1];
      // Of a sheet askew, the box may show parts of the next row.
      const top = Math.round((sign.bbox.y0 + sign.bbox.y1 - common) / 2);
      const box = { x0: Math.max(0, x0), x1: Math.min(image.width, x1), y0: Math.max(0, top), y1: top + common };
      return box.x1 > box.x0 && hasRuling(image, box, 0, common) && !hasBracket(image, box, common);
    };
    const cut = (text: string, symbols: Reading['symbols'] = []) => {
      const [first, last] = [symbols[0].bbox, symbols[symbols.length - 1].bbox];
      Object.assign(word, { text, symbols, bbox: { ...word.bbox, x0: first.x0, x1: last.x1 } });
    };
    if (isEdge(AT_START, 0)) cut(word.text.slice(1), word.symbols?.slice(1));
    if (isEdge(AT_END, -1)) cut(word.text.slice(0, -1), word.symbols?.slice(0, -1));
  }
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

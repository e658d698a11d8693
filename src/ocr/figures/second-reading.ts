/**
 * Worn or blurred digits are misread without a doubt, such as "85,85" as "89,89", and nobody sees a wrong amount. So the
 * figures of a page, but for the clearest, are read again from another picture of them: enlarged, in plain black and
 * white, in rows.
 */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import { pictureFile } from '../picture/picture-file.ts';
import { wordInk } from '../picture/word-ink.ts';
import { isBeside } from '../words/letter-rows.ts';
import { CERTAIN, DOUBTFUL, linesOf, type PixelBox, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

/** How high a figure is drawn, in pixels, and whether in plain black and white. */
interface Look {
  high: number;
  isPlain: boolean;
}

export const SECOND: Look = { high: 44, isPlain: true };
/** For figures of which the second reading is another one. */
export const THIRD: Look = { high: 20, isPlain: false };
/** Of that height: the paper around a figure, and between two. */
const [MARGIN, GAP] = [0.12, 0.8];
/** Of the same: a row is about as long as a line of text. */
const LONGEST_ROW = 45;
/** Of a figure's height: how near a digit stands that the engine left out. */
const NEAR = 0.35;
/** Letters that a small figure is taken for. */
const LONGEST_ODD = 4;

const digitsOf = (text: string) => text.replace(/\D/g, '');
const lettersOf = (text: string) => text.replace(/\P{L}/gu, '');
const isFigure = (text: string) => digitsOf(text).length * 2 >= text.trim().length && /\d/.test(text);

interface Drawn extends GrayImage {
  word: Reading;
}

function draw(image: GrayImage, word: Reading, box: PixelBox, { high, isPlain }: Look): Drawn | undefined {
  const tall = box.y1 - box.y0;
  const seen = wordInk(image, box, Math.max(3, Math.round(MARGIN * tall)));
  if (!seen) return undefined;
  const { part, paper, dark } = seen;
  const scale = high / tall;
  const [width, height] = [Math.max(1, Math.round(part.width * scale)), Math.round(part.height * scale)];
  const data = new Uint8Array(width * height);
  const range = Math.max(1, paper - dark);
  for (let y = 0; y < height; y++) {
    const fromY = Math.min(part.height - 1, Math.max(0, (y + 0.5) / scale - 0.5));
    const [top, down] = [Math.floor(fromY), fromY % 1];
    const [upper, lower] = [top * part.width, Math.min(part.height - 1, top + 1) * part.width];
    for (let x = 0; x < width; x++) {
      const fromX = Math.min(part.width - 1, Math.max(0, (x + 0.5) / scale - 0.5));
      const [left, across] = [Math.floor(fromX), fromX % 1];
      const right = Math.min(part.width - 1, left + 1);
      const above = part.data[upper + left] * (1 - across) + part.data[upper + right] * across;
      const below = part.data[lower + left] * (1 - across) + part.data[lower + right] * across;
      const gray = above * (1 - down) + below * down;
      const light = Math.min(1, Math.max(0, (gray - dark) / range));
      data[y * width + x] = 255 * (isPlain ? Math.round(light) : light);
    }
  }
  return { word, data, width, height };
}

async function readRow(worker: OcrWorker, row: readonly Drawn[], high: number): Promise<string[]> {
  const gap = Math.round(GAP * high);
  const height = Math.max(...row.map((figure) => figure.height)) + gap;
  const width = row.reduce((sum, figure) => sum + figure.width + gap, gap);
  const data = new Uint8Array(width * height).fill(255);
  let left = gap;
  const ends = row.map((figure) => {
    for (let y = 0; y < figure.height; y++)
      data.set(figure.data.subarray(y * figure.width, (y + 1) * figure.width), (y + (gap >> 1)) * width + left);
    left += figure.width + gap;
    return left - gap / 2;
  });
  const file = pictureFile({ data, width, height }, { x0: 0, y0: 0, x1: width, y1: height });
  const texts = row.map(() => '');
  const indexAt = (x: number) => ends.findIndex((end) => x < end);
  for (const word of linesOf(await worker.recognize(file, 'line')).flatMap(({ words }) => words)) {
    // Single digits far from each other are taken for one number.
    const isOne = indexAt(word.bbox.x0 + gap / 2) === indexAt(word.bbox.x1 - gap / 2);
    for (const { text, bbox } of isOne ? [word] : (word.symbols ?? [word])) {
      const at = indexAt((bbox.x0 + bbox.x1) / 2);
      if (at >= 0) texts[at] += text.trim();
    }
  }
  return texts;
}

/** Reads each box by itself, though many in one picture. */
export async function readApart(
  worker: OcrWorker,
  image: GrayImage,
  boxes: ReadonlyMap<Reading, PixelBox>,
  look: Look,
): Promise<Map<Reading, string>> {
  const { high } = look;
  const rows: Drawn[][] = [];
  let length = Number.POSITIVE_INFINITY;
  for (const [word, box] of boxes) {
    const figure = draw(image, word, box, look);
    if (!figure) continue;
    length += figure.width + GAP * high;
    if (length > LONGEST_ROW * high) {
      rows.push([]);
      length = figure.width;
    }
    rows[rows.length - 1].push(figure);
  }
  const readings = new Map<Reading, string>();
  for (const row of rows) {
    const texts = await readRow(worker, row, high);
    for (const [index, { word }] of row.entries()) readings.set(word, texts[index]);
  }
  return readings;
}

/** With the digits that the engine left out at its ends. */
function wholeBox({ bbox }: Reading, unread: readonly InkPiece[]): PixelBox {
  const reach = NEAR * (bbox.y1 - bbox.y0);
  const whole = { ...bbox };
  for (const { x1, y1, x2, y2 } of unread) {
    const letter = { x0: x1, y0: y1, x1: x2, y1: y2 };
    if (!isBeside(bbox, letter) || x1 > bbox.x1 + reach || x2 < bbox.x0 - reach) continue;
    Object.assign(whole, { x0: Math.min(whole.x0, x1), x1: Math.max(whole.x1, x2) });
  }
  return whole;
}

/** A word that lost its first or last letter. */
const isCut = ({ text, bbox }: Reading, { x0, x1 }: PixelBox) =>
  /^\p{L}{2,}$/u.test(text) && bbox.x0 - x0 + x1 - bbox.x1 > NEAR * (bbox.y1 - bbox.y0);

/** The same marks between other digits, or further digits at an end. `undefined` when there is more to it. */
function withDigits(text: string, digits: string): string | undefined {
  const known = digitsOf(text);
  let next = 0;
  if (digits.length === known.length) return text.replace(/\d/g, () => digits[next++]);
  if (digits.endsWith(known)) return digits.slice(0, -known.length) + text;
  return digits.startsWith(known) ? text + digits.slice(known.length) : undefined;
}

/** The number of an article or a contract, without amounts and dates. */
const CODE = /^(?=.*\d)[\p{Lu}\d][\p{Lu}\d/.–-]{2,}[\p{Lu}\d]$/u;
/** Among digits, the engine takes letters for these. */
const TAKEN_FOR: Readonly<Record<string, string>> = { B: '8', G: '6', I: '1', O: '0', S: '5$', T: '7', Z: '27' };

/** With the letters that only the second reading has: "683516" is "683S16". */
function withLetters(text: string, again: string): string {
  const signs = [...again];
  const isAlike = (sign: string, at: number) => sign === text[at] || TAKEN_FOR[sign]?.includes(text[at]);
  // What has letters already was read as such a number, and the second reading may have one too many.
  return !lettersOf(text) && signs.length === text.length && signs.every(isAlike) ? again : text;
}

/** Between small figures, "1,7" is read as "ART", and unsurely. */
const isOddIn = ({ words }: RecognizedLine, { text, confidence }: Reading) =>
  confidence < DOUBTFUL &&
  text.trim().length <= LONGEST_ODD &&
  2 * words.filter((other) => isFigure(other.text)).length > words.length;
const DECIMAL = /^\d[\d.]*,\d+$/;

const countDecimals = (words: readonly Reading[], mark: string) =>
  words.filter(({ text }) => new RegExp(`\\d[${mark}]\\d\\d?$`).test(text.trim())).length;

/** A comma is taken for a point, but no point has a tail. */
function withCommas(text: string, again: string): string {
  if (again.length !== text.length || digitsOf(again) !== digitsOf(text)) return text;
  return text.replace(/(?<=\d)\.(?=\d\d?(?:[^\d.]|$))/g, (mark, at: number) => (again[at] === ',' ? ',' : mark));
}

/**
 * Mends the words in place. Where the readings differ, the word becomes doubtful, so that it is reviewed. `letters` are
 * those of the picture.
 */
export async function readFiguresAgain(
  worker: OcrWorker,
  image: GrayImage,
  lines: readonly RecognizedLine[],
  letters: readonly InkPiece[],
): Promise<void> {
  const words = lines.flatMap((line) => line.words);
  const isUnread = ({ x1, y1, x2, y2 }: InkPiece) => {
    const middle = (x1 + x2) / 2;
    return !words.some(({ bbox }) => bbox.x0 < middle && bbox.x1 > middle && bbox.y0 < y2 && bbox.y1 > y1);
  };
  const unread = letters.filter(isUnread);
  const boxes = new Map<Reading, PixelBox>();
  const odd = new Set(lines.flatMap((line) => line.words.filter((word) => isOddIn(line, word))));
  for (const word of words) {
    const box = wholeBox(word, unread);
    const isWhole = box.x0 === word.bbox.x0 && box.x1 === word.bbox.x1;
    if (isFigure(word.text) ? word.confidence < CERTAIN || !isWhole : odd.has(word) || isCut(word, box))
      boxes.set(word, box);
  }
  const second = await readApart(worker, image, boxes, SECOND);
  for (const [word, text] of second) {
    if (isFigure(word.text)) continue;
    if (odd.has(word) && DECIMAL.test(text)) Object.assign(word, { text, confidence: DOUBTFUL });
    else if (text.includes(word.text) && /^\p{L}+$/u.test(text)) Object.assign(word, { text, bbox: boxes.get(word) });
    second.delete(word);
  }
  if (countDecimals(words, ',') > countDecimals(words, '.')) {
    for (const [word, text] of second) word.text = withCommas(word.text, text);
  }
  for (const [word, text] of second) {
    const code = text.replace(/^[^\p{L}\d]+/u, '').replaceAll('l', 'I');
    if (!CODE.test(code) || lettersOf(code).length <= lettersOf(word.text).length) continue;
    Object.assign(word, { text: withLetters(word.text.trim(), code), confidence: Math.min(word.confidence, DOUBTFUL) });
  }
  const isOther = (word: Reading, text: string) =>
    digitsOf(text) !== digitsOf(word.text) && lettersOf(text).length <= lettersOf(word.text).length && text !== '';
  const disputed = [...second].filter(([word, text]) => isOther(word, text)).map(([word]) => word);
  const third = await readApart(worker, image, new Map(disputed.map((word) => [word, boxes.get(word)!])), THIRD);
  for (const [word, text] of third) {
    const digits = digitsOf(text);
    if (digits === digitsOf(word.text)) continue;
    if (digits === digitsOf(second.get(word)!)) word.text = withDigits(word.text, digits) ?? word.text;
    word.confidence = Math.min(word.confidence, DOUBTFUL);
  }
}

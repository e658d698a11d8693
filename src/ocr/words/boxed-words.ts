/**
 * Words with each letter in a box of its own. The engine reads the lines between the boxes as letters, too, and finds no
 * words. Here the letters are read set close together, and a box left free parts two words.
 */

import { ibanCheckDigitsOk } from '../../formats/iban.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import { findLetterBoxes, type Stroke } from '../picture/letter-boxes.ts';
import { pictureFile } from '../picture/picture-file.ts';
import { wordInk } from '../picture/word-ink.ts';
import { isOver } from './passed-over.ts';
import { DOUBTFUL, linesOf, type PixelBox, type RecognizedLine } from './words.ts';

type Reading = RecognizedLine['words'][number];

/** In points: half a line and its edge, what more a scan blurs, and the least ink in a box, in either direction. */
const [LINE, BLUR, LEAST_INK] = [0.8, 0.6, 1];
/** Of a box: how much of its height or width a line takes, and how far it reaches into it. Letters stand in the middle. */
const [LINE_SHARE, LINE_REACH] = [0.7, 0.2];
/** Of the paper's light: letters are darker than halfway to it. */
const DARK = 0.7;
/** Of a box's width: how far from its middle a letter stands. */
const OFF_MIDDLE = 0.2;
/** Of the boxes' height: between two letters, between words, and around the row. */
const [GAP, BLANK, AROUND] = [0.08, 0.4, 0.3];

/** Points of confidence, over all letters, and the share of boxes with one letter each: other rows are left to the reading of the page. */
const [LEAST_CERTAINTY, LEAST_SINGLE] = [50, 0.75];

interface Letter {
  /** Of its box, counted from the left. */
  place: number;
  box: PixelBox;
  /** Where it stands in the picture that is read. */
  x: number;
}

/** From one end up to the other, what lies behind the line there, which a curved sheet moves into its box. */
function behindLine(isLine: (at: number) => boolean, from: number, to: number): number {
  const step = Math.sign(to - from);
  const reach = Math.round(LINE_REACH * Math.abs(to - from));
  let start = from;
  for (let at = 0; at < reach; at++) if (isLine(from + step * at)) start = from + step * (at + 2);
  return start;
}

/** What is darker than `level` between two strokes. `undefined` for a free box. */
function inkBetween({ data, width }: GrayImage, left: Stroke, right: Stroke, level: number, scale: number) {
  const [line, side] = [LINE, LINE + BLUR].map((points) => Math.ceil(points * scale));
  const [x0, x1] = [Math.max(0, Math.round(left.x) + side), Math.min(width, Math.round(right.x) - side)];
  const [y0, y1] = [Math.max(left.y0, right.y0) + line, Math.min(left.y1, right.y1) - line];
  const isInk = (x: number, y: number) => data[y * width + x] < level;
  const count = (from: number, to: number, isDark: (at: number) => boolean) => {
    let sum = 0;
    for (let at = from; at < to; at++) if (isDark(at)) sum++;
    return sum;
  };
  const isRow = (y: number) => count(x0, x1, (x) => isInk(x, y)) > LINE_SHARE * (x1 - x0);
  const isColumn = (x: number) => count(y0, y1, (y) => isInk(x, y)) > LINE_SHARE * (y1 - y0);
  const [top, foot] = [behindLine(isRow, y0, y1), behindLine(isRow, y1 - 1, y0 - 1) + 1];
  const [start, end] = [behindLine(isColumn, x0, x1), behindLine(isColumn, x1 - 1, x0 - 1) + 1];
  const box = { x0: end, x1: start, y0: top, y1: foot };
  let all = 0;
  for (let x = start; x < end; x++) {
    const ink = count(top, foot, (y) => isInk(x, y));
    if (ink === 0) continue;
    all += ink;
    [box.x0, box.x1] = [Math.min(box.x0, x), Math.max(box.x1, x + 1)];
  }
  return all >= (LEAST_INK * scale) ** 2 ? box : undefined;
}

/**
 * Further boxes at an end, whose lines are too pale or bent, as long as a letter stands in the middle of each. `isOpen`
 * where something else stands beside the row: a caption, or more of its letters.
 */
function boxesBeyond(image: GrayImage, row: readonly Stroke[], side: -1 | 1, level: number, scale: number) {
  const pitch = (row[row.length - 1].x - row[0].x) / (row.length - 1);
  const added: Stroke[] = [];
  let end = row[side < 0 ? 0 : row.length - 1];
  for (;;) {
    const next = { ...end, x: end.x + side * pitch };
    if (next.x < 0 || next.x > image.width) return { added: [], isOpen: true };
    const [left, right] = side < 0 ? [next, end] : [end, next];
    const letter = inkBetween(image, left, right, level, scale);
    if (!letter) return { added, isOpen: false };
    if (Math.abs((letter.x0 + letter.x1) / 2 - (left.x + right.x) / 2) > OFF_MIDDLE * pitch)
      return { added: [], isOpen: true };
    added.push(next);
    end = next;
  }
}

/** What stands in each box that isn't free, and the gray of the paper. */
function findBoxedLetters(image: GrayImage, inner: readonly Stroke[], scale: number) {
  const [first, last] = [inner[0], inner[inner.length - 1]];
  const whole = wordInk(image, { x0: Math.round(first.x), x1: Math.round(last.x), y0: first.y0, y1: first.y1 }, 0);
  if (!whole) return undefined;
  const level = (whole.paper + Math.min(whole.dark, DARK * whole.paper)) / 2;
  const [before, behind] = ([-1, 1] as const).map((side) => boxesBeyond(image, inner, side, level, scale));
  const row = [...before.added.reverse(), ...inner, ...behind.added];
  const letters = row.slice(1).flatMap((right, place) => {
    const box = inkBetween(image, row[place], right, level, scale);
    return box ? [{ place, box }] : [];
  });
  return { row, letters, paper: whole.paper, level, isOpen: before.isOpen || behind.isOpen };
}

/** The letters close together. */
function drawRow({ data, width }: GrayImage, found: readonly Omit<Letter, 'x'>[], paper: number) {
  const high = Math.max(...found.map(({ box }) => box.y1 - box.y0));
  const margin = Math.round(AROUND * high);
  let across = margin;
  const letters = found.map((letter, index): Letter => {
    const isNext = index > 0 && letter.place === found[index - 1].place + 1;
    if (index > 0) across += Math.round((isNext ? GAP : BLANK) * high);
    const x = across;
    across += letter.box.x1 - letter.box.x0 + 2;
    return { ...letter, x };
  });
  const size = { width: across + margin, height: high + 2 * margin };
  const picture = { data: new Uint8Array(size.width * size.height).fill(paper), ...size };
  for (const { box, x } of letters) {
    for (let y = box.y0; y < box.y1; y++) {
      const from = y * width + box.x0 - 1;
      picture.data.set(data.subarray(from, from + box.x1 - box.x0 + 2), (margin + y - box.y0) * size.width + x);
    }
  }
  return { picture, letters };
}

/** In points: the dots above a letter. */
const [LEAST_DOT, HIGHEST_DOTS] = [0.4, 2.5];
const WITH_DOTS: Readonly<Record<string, string>> = { A: 'Ä', O: 'Ö', U: 'Ü' };

/** Whether two dots stand above a letter, with paper between. So far apart from others, the engine often drops them. */
function hasDots({ data, width }: GrayImage, { x0, x1, y0, y1 }: PixelBox, level: number, scale: number): boolean {
  const dots = new Set<number>();
  let from = -1;
  for (let y = y0; y < y1; y++) {
    const size = dots.size;
    let isFree = true;
    for (let x = x0; x < x1; x++) {
      if (data[y * width + x] >= level) continue;
      isFree = false;
      dots.add(x);
    }
    if (from < 0 && size < dots.size) from = y;
    if (from >= 0 && isFree) break;
    if (from >= 0 && y - from > HIGHEST_DOTS * scale) return false;
  }
  const columns = [...dots].sort((a, b) => a - b);
  const second = columns.findIndex((x, index) => index > 0 && x - columns[index - 1] > 1);
  const [left, right] = [columns.slice(0, second), columns.slice(second)];
  const isWhole = right[right.length - 1] - right[0] === right.length - 1;
  const [smaller, larger] = [left.length, right.length].sort((a, b) => a - b);
  return second > 0 && isWhole && smaller > LEAST_DOT * scale && smaller > larger / 2;
}

/** Its check digits tell a "0" from an "O". */
function mendIban(word: Reading): void {
  const text = word.text.slice(0, 2) + word.text.slice(2).replaceAll('O', '0').replaceAll('I', '1');
  if (/^[A-Z]{2}\d{13,}$/.test(text) && ibanCheckDigitsOk(text)) word.text = text;
}

async function readRow(worker: OcrWorker, image: GrayImage, strokes: readonly Stroke[], scale: number) {
  const found = findBoxedLetters(image, strokes, scale);
  if (!found || found.letters.length === 0) return undefined;
  const { picture, letters } = drawRow(image, found.letters, found.paper);
  const { width, height } = picture;
  const lines = linesOf(await worker.recognize(pictureFile(picture, { x0: 0, y0: 0, x1: width, y1: height }), 'line'));
  const signs = lines.flatMap(({ words }) =>
    words.flatMap(({ symbols = [], confidence }) => symbols.map((sign) => ({ ...sign, confidence }))),
  );
  const words: Reading[] = [];
  let [before, singles] = [-2, 0];
  for (const { place, box, x } of letters) {
    const isHere = ({ bbox }: (typeof signs)[number]) => {
      const middle = (bbox.x0 + bbox.x1) / 2;
      return middle >= x && middle <= x + box.x1 - box.x0 + 2;
    };
    const here = signs.filter(isHere);
    const read = here
      .map((sign) => sign.text)
      .join('')
      .replaceAll('|', '');
    const text = WITH_DOTS[read] && hasDots(image, box, found.level, scale) ? WITH_DOTS[read] : read;
    const confidence = Math.min(here.length === 1 && !found.isOpen ? 100 : DOUBTFUL, here[0]?.confidence ?? 0);
    if (here.length === 1) singles++;
    const last = words.at(-1);
    if (!last || place > before + 1) words.push({ text, confidence, bbox: { ...box } });
    else {
      last.text += text;
      last.confidence = Math.min(last.confidence, confidence);
      last.bbox = { ...last.bbox, x1: box.x1, y0: Math.min(last.bbox.y0, box.y0), y1: Math.max(last.bbox.y1, box.y1) };
    }
    before = place;
  }
  for (const word of words) mendIban(word);
  const certainty = signs.reduce((sum, { confidence }) => sum + confidence, 0) / letters.length;
  const isRead =
    certainty > LEAST_CERTAINTY && singles >= LEAST_SINGLE * letters.length && words.every(({ text }) => text);
  return { ...found, words, isRead };
}

/** The words in boxes, and the picture without them. */
export async function readBoxedWords(worker: OcrWorker, image: GrayImage, scale: number) {
  const lines: RecognizedLine[] = [];
  let rest = image;
  for (const strokes of findLetterBoxes(image, scale)) {
    const read = await readRow(worker, image, strokes, scale);
    if (!read?.isRead) continue;
    const { row } = read;
    const margin = Math.ceil(LINE * scale);
    const [x0, x1] = [Math.floor(row[0].x) - margin, Math.ceil(row[row.length - 1].x) + margin];
    const [y0, y1] = [Math.min(...row.map((stroke) => stroke.y0)), Math.max(...row.map((stroke) => stroke.y1))];
    const bbox = { x0, x1, y0, y1 };
    // What is left of the strokes of a bent row may make another.
    if (lines.some((line) => isOver(line.bbox, bbox))) continue;
    lines.push({ bbox, baseline: { ...bbox, y0: y1 }, words: read.words });
    if (rest === image) rest = { ...image, data: image.data.slice() };
    for (let y = Math.max(0, y0 - margin); y < Math.min(image.height, y1 + margin); y++)
      rest.data.fill(read.paper, y * image.width + Math.max(0, x0), y * image.width + Math.min(image.width, x1));
  }
  return { lines, rest };
}

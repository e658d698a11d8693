/**
 * Text that the engine passed over: the column of prices on a receipt, or a row below the head of a table. Its letters are
 * seen in the picture, and are read by themselves.
 */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import { withMarksBehind } from '../picture/marks-behind.ts';
import { findLetters } from '../picture/pale-ink.ts';
import { pictureFile } from '../picture/picture-file.ts';
import { isBeside, isPrint, rowsOfLetters } from './letter-rows.ts';
import { linesOf, type PixelBox, type RecognizedLine } from './words.ts';

type Reading = RecognizedLine['words'][number];

/** Points of confidence: what was read below the one is read again, and what is read with the other is believed. */
const [UNREAD, BELIEVED] = [40, 80];
/** More on a page are a drawing, or text that lies on its head. */
const MOST_ROWS = 80;
/** Pixels around a row of letters, and of its height, the room above it for the dots of an "Ö". */
const MARGIN = 6;
const DOTS = 0.3;
/** Of its height: how wide a figure is at least, and how far from others one stands that is alone. */
const [NARROWEST, ALONE] = [0.3, 0.35];
/** Of its letters' height: how high a word is. */
const HIGHEST = 1.7;

export const isOver = (a: PixelBox, b: PixelBox) => isBeside(a, b) && a.x0 < b.x1 && a.x1 > b.x0;

/** Unsure figures, too: they are looked at once more, and reviewed. */
const isBelieved = ({ text, confidence }: Reading) =>
  confidence >= (/^[\d.,:]+$/.test(text) ? UNREAD : BELIEVED) && /[\p{L}\p{N}]/u.test(text);

async function readRow(worker: OcrWorker, image: GrayImage, row: PixelBox): Promise<RecognizedLine | undefined> {
  const above = Math.max(MARGIN, Math.round(DOTS * (row.y1 - row.y0)));
  const [x0, y0] = [Math.max(0, row.x0 - MARGIN), Math.max(0, row.y0 - above)];
  const [x1, y1] = [Math.min(image.width, row.x1 + MARGIN), Math.min(image.height, row.y1 + MARGIN)];
  const [line] = linesOf(await worker.recognize(pictureFile(image, { x0, y0, x1, y1 }), 'line'));
  const moved = (box: PixelBox) => ({ x0: box.x0 + x0, x1: box.x1 + x0, y0: box.y0 + y0, y1: box.y1 + y0 });
  const words = line?.words.filter(isBelieved) ?? [];
  if (words.length === 0) return undefined;
  // Around so few letters, the engine takes the whole height of the picture for theirs.
  const { y0: head, y1: foot } = row;
  const placed = words.map((word) => ({
    ...word,
    bbox: { ...moved(word.bbox), y0: head, y1: foot },
    symbols: word.symbols?.map((sign) => ({ ...sign, bbox: moved(sign.bbox) })),
  }));
  return { ...line, baseline: moved(line.baseline), bbox: moved(line.bbox), words: placed };
}

/** Pixels between the sides of two boxes; 0 where one stands above the other. */
const gapBetween = (a: PixelBox, b: PixelBox) => Math.max(a.x0 - b.x1, b.x0 - a.x1, 0);

/** How far the baseline of a line runs from the foot of what stands beside it, on a slanted sheet too. */
function footGap({ baseline: { x0, y0, x1, y1 } }: RecognizedLine, beside: RecognizedLine): number {
  const slope = x1 === x0 ? 0 : (y1 - y0) / (x1 - x0);
  return Math.abs(y0 + (beside.baseline.x0 - x0) * slope - beside.baseline.y0);
}

/** The line that this one is a part of. Another column has lines at the same height, which come first in the text. */
function lineBeside(lines: readonly RecognizedLine[], line: RecognizedLine): RecognizedLine | undefined {
  const beside = lines.filter(({ bbox }) => isBeside(bbox, line.bbox));
  const gap = ({ bbox }: RecognizedLine) => gapBetween(bbox, line.bbox);
  const widest = Math.min(...beside.map(gap)) + line.bbox.y1 - line.bbox.y0;
  return beside.filter((other) => gap(other) <= widest).sort((a, b) => footGap(a, line) - footGap(b, line))[0];
}

/** Among the words of its line, or as a line of its own in its column. */
export function insertLine(lines: RecognizedLine[], line: RecognizedLine): void {
  const same = lineBeside(lines, line);
  if (same) {
    same.words = [...same.words, ...line.words].sort((a, b) => a.bbox.x0 - b.bbox.x0);
    return;
  }
  const isBelow = ({ bbox }: RecognizedLine) => bbox.y0 > line.bbox.y0;
  const isInColumn = ({ bbox }: RecognizedLine) => gapBetween(bbox, line.bbox) === 0;
  const below = lines.findIndex((other) => isBelow(other) && isInColumn(other));
  const at = below < 0 ? lines.findLastIndex(isInColumn) + 1 || lines.length : below;
  lines.splice(at, 0, { ...line, block: lines[Math.max(0, at - 1)]?.block });
}

/** Reads rows of letters by themselves, into the lines. What it finds replaces the words there that aren't sure. */
async function readRows(
  worker: OcrWorker,
  image: GrayImage,
  lines: RecognizedLine[],
  rows: readonly PixelBox[],
  isSure: (word: Reading) => boolean,
): Promise<void> {
  const sure = lines.flatMap((line) => line.words).filter(isSure);
  for (const row of rows) {
    const line = await readRow(worker, image, withMarksBehind(image, row));
    if (!line) continue;
    const isReplaced = (word: Reading) => !isSure(word) && line.words.some(({ bbox }) => isOver(bbox, word.bbox));
    for (const other of lines) other.words = other.words.filter((word) => !isReplaced(word));
    const isNew = ({ bbox }: Reading) => !sure.some((word) => isOver(bbox, word.bbox));
    line.words = line.words.filter(isNew);
    if (line.words.length > 0) insertLine(lines, line);
  }
}

/** A single figure in a cell, and not a part of the word beside it. */
function isAlone(row: PixelBox, words: readonly Reading[]): boolean {
  const height = row.y1 - row.y0;
  const isNear = ({ bbox }: Reading) =>
    isBeside(bbox, row) && bbox.x0 < row.x1 + ALONE * height && bbox.x1 > row.x0 - ALONE * height;
  return row.x1 - row.x0 > NARROWEST * height && !words.some(isNear);
}

/** Of a word's width: the ink between two rows, such as a "g" that reaches below its own. */
const MOST_BETWEEN_ROWS = 0.1;

/** The strokes of a headline cross its whole height, and its bold letters may show smaller pieces inside. */
function isPaper({ data, width }: GrayImage, { x0, x1, y0, y1 }: PixelBox, height: number): boolean {
  let [darkest, lightest] = [255, 0];
  for (let y = y0; y < y1; y++) {
    for (let at = y * width + x0; at < y * width + x1; at++) {
      if (data[at] < darkest) darkest = data[at];
      if (data[at] > lightest) lightest = data[at];
    }
  }
  const across = data.subarray(height * width + x0, height * width + x1);
  const dark = across.filter((gray) => gray < (darkest + lightest) / 2).length;
  return dark < MOST_BETWEEN_ROWS * (x1 - x0);
}

/** The engine may take two rows for one, and give only the text of either. */
function spansRows(image: GrayImage, box: PixelBox, letters: readonly InkPiece[]): boolean {
  const inside = letters.filter((letter) => {
    const [x, y] = [(letter.x1 + letter.x2) / 2, (letter.y1 + letter.y2) / 2];
    return x > box.x0 && x < box.x1 && y > box.y0 && y < box.y1;
  });
  const rows = rowsOfLetters(inside);
  const areParted = (row: PixelBox, lower: PixelBox) =>
    lower.y0 >= row.y1 && isPaper(image, box, Math.floor((row.y1 + lower.y0) / 2));
  return rows.some((row) => rows.some((other) => areParted(row, other)));
}

/** Between the lines of its cell, a figure is taken for a word as high as the cell. */
function isTooHigh(image: GrayImage, { confidence, bbox }: Reading, letters: readonly InkPiece[]): boolean {
  if (confidence >= BELIEVED) return false;
  const own = letters.filter(({ x1, y1, x2, y2 }) => isOver({ x0: x1, y0: y1, x1: x2, y1: y2 }, bbox));
  // Not the highest of them: of the large bold figures of a total, only pieces may be seen.
  const [head, foot] = [Math.min(...own.map(({ y1 }) => y1)), Math.max(...own.map(({ y2 }) => y2))];
  if (own.length === 0 || bbox.y1 - bbox.y0 <= HIGHEST * (foot - head)) return false;
  return isPaper(image, bbox, (head - bbox.y0 > bbox.y1 - foot ? bbox.y0 + head : foot + bbox.y1) >> 1);
}

/** Of its height: how wide a figure is whose digits run into each other. Boxes to tick are as wide as they are high. */
const [LEAST_BLURRED, MOST_BLURRED] = [1.1, 6];
/** Of a word in its row: how high it is. */
const [LOWEST_BLURRED, HIGHEST_BLURRED] = [0.6, 1.4];

/**
 * In a photo the digits of a number may be one piece of ink, which has no other letter beside it, but words in its row.
 * `single` are such pieces.
 */
export function blurredFigures(single: readonly InkPiece[], lines: readonly RecognizedLine[]): InkPiece[] {
  const words = lines.flatMap((line) => line.words).filter((word) => isBelieved(word) && word.text.length > 1);
  return single.filter(({ x1, y1, x2, y2 }) => {
    const [wide, height] = [(x2 - x1) / (y2 - y1), y2 - y1];
    const isAlike = ({ bbox }: Reading) =>
      height > LOWEST_BLURRED * (bbox.y1 - bbox.y0) &&
      height < HIGHEST_BLURRED * (bbox.y1 - bbox.y0) &&
      isBeside(bbox, { x0: x1, y0: y1, x1: x2, y1: y2 });
    return wide > LEAST_BLURRED && wide < MOST_BLURRED && words.some(isAlike);
  });
}

/** Adds to the lines what was passed over. `letters` are those of the picture. */
export async function readPassedOver(
  worker: OcrWorker,
  image: GrayImage,
  lines: RecognizedLine[],
  letters: readonly InkPiece[],
): Promise<void> {
  const misplaced = new Set(
    lines.flatMap(({ words }) =>
      words.filter((word) => spansRows(image, word.bbox, letters) || isTooHigh(image, word, letters)),
    ),
  );
  const isSure = (word: Reading) => word.confidence >= UNREAD && !misplaced.has(word);
  const sure = lines.flatMap((line) => line.words).filter(isSure);
  const isRead = ({ x1, y1, x2, y2 }: InkPiece) => {
    const [x, y] = [(x1 + x2) / 2, (y1 + y2) / 2];
    return sure.some(({ bbox }) => bbox.x0 <= x && bbox.x1 >= x && bbox.y0 <= y && bbox.y1 >= y);
  };
  const words = lines.flatMap((line) => line.words);
  const rows = rowsOfLetters(
    letters.filter((letter) => !isRead(letter)),
    1,
  ).filter((row) => row.letters.length > 1 || isAlone(row, words));
  if (rows.length <= MOST_ROWS) await readRows(worker, image, lines, rows, isSure);
}

/** Grays below are dark, and the share of a picture from which on it may have light letters on them. */
const [DARK, LEAST_DARK] = [90, 0.05];

/** Most of a row is its ground, and the letters are what differs from it. In the shadow on a photo they are darker. */
function hasLightLetters({ data, width }: GrayImage, { x0, y0, x1, y1 }: PixelBox): boolean {
  const size = (x1 - x0) * (y1 - y0);
  const grays = new Uint8Array(size);
  for (let y = y0; y < y1; y++) grays.set(data.subarray(y * width + x0, y * width + x1), (y - y0) * (x1 - x0));
  const sum = grays.reduce((total, gray) => total + gray, 0);
  return sum / size > grays.sort()[size >> 1];
}

/**
 * The same for light letters in a dark picture, such as the name on an X-ray: what the engine makes of them is chance.
 * Even areas, such as the heads of tables, are made light before.
 */
export async function readLightLetters(
  worker: OcrWorker,
  image: GrayImage,
  lines: RecognizedLine[],
  scale: number,
): Promise<InkPiece[]> {
  const { data, width, height } = image;
  let dark = 0;
  for (const gray of data) if (gray < DARK) dark++;
  if (dark < LEAST_DARK * data.length) return [];
  const negative = { data: data.map((gray) => 255 - gray), width, height };
  const rows = rowsOfLetters(findLetters(negative, scale).letters).filter(
    (row) => isPrint(row.letters) && hasLightLetters(image, row),
  );
  if (rows.length <= MOST_ROWS) await readRows(worker, negative, lines, rows, () => false);
  return rows.flatMap(({ letters }) => letters);
}

/**
 * Text that the engine passed over: the column of prices on a receipt, or a row below the head of a table. Its letters are
 * seen in the picture, and are read by themselves.
 */

import type { InkPiece } from '../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../pdf/raster/gray-page.ts';
import type { OcrWorker } from './ocr-worker.ts';
import { findLetters } from './pale-ink.ts';
import { pictureFile } from './picture-file.ts';
import { linesOf, type PixelBox, type RecognizedLine } from './words.ts';

type Reading = RecognizedLine['words'][number];

/** Points of confidence: what was read below the one is read again, and what is read with the other is believed. */
const [UNREAD, BELIEVED] = [40, 80];
/** Of a letter's height: the widest gap between two letters of a line. */
const WIDEST_GAP = 1.5;
const FEWEST_LETTERS = 2;
/** More on a page are a drawing, or text that lies on its head. */
const MOST_ROWS = 80;
/** Pixels around a row of letters. */
const MARGIN = 6;

const sharedHeight = (a: PixelBox, b: PixelBox) => Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0);
const isBeside = (a: PixelBox, b: PixelBox) => sharedHeight(a, b) > 0.5 * Math.min(a.y1 - a.y0, b.y1 - b.y0);
const isOver = (a: PixelBox, b: PixelBox) => isBeside(a, b) && a.x0 < b.x1 && a.x1 > b.x0;

/** The letters that stand beside each other, from left to right. */
export function rowsOfLetters(all: readonly InkPiece[]): (PixelBox & { letters: InkPiece[] })[] {
  const rows: (PixelBox & { letters: InkPiece[] })[] = [];
  for (const piece of [...all].sort((a, b) => a.x1 - b.x1)) {
    const { x1, y1, x2, y2 } = piece;
    const letter = { x0: x1, y0: y1, x1: x2, y1: y2 };
    const row = rows.find((other) => isBeside(other, letter) && x1 - other.x1 < WIDEST_GAP * (other.y1 - other.y0));
    if (!row) rows.push({ ...letter, letters: [piece] });
    else {
      Object.assign(row, { x1: Math.max(row.x1, x2), y0: Math.min(row.y0, y1), y1: Math.max(row.y1, y2) });
      row.letters.push(piece);
    }
  }
  return rows.filter(({ letters }) => letters.length >= FEWEST_LETTERS);
}

/** Unsure figures, too: they are looked at once more, and reviewed. */
const isBelieved = ({ text, confidence }: Reading) =>
  confidence >= (/^[\d.,:]+$/.test(text) ? UNREAD : BELIEVED) && /[\p{L}\p{N}]/u.test(text);

async function readRow(worker: OcrWorker, image: GrayImage, row: PixelBox): Promise<RecognizedLine | undefined> {
  const [x0, y0] = [Math.max(0, row.x0 - MARGIN), Math.max(0, row.y0 - MARGIN)];
  const [x1, y1] = [Math.min(image.width, row.x1 + MARGIN), Math.min(image.height, row.y1 + MARGIN)];
  const [line] = linesOf(await worker.recognize(pictureFile(image, { x0, y0, x1, y1 }), 'line'));
  const moved = (box: PixelBox) => ({ x0: box.x0 + x0, x1: box.x1 + x0, y0: box.y0 + y0, y1: box.y1 + y0 });
  const words = line?.words.filter(isBelieved) ?? [];
  if (words.length === 0) return undefined;
  const placed = words.map((word) => ({ ...word, bbox: moved(word.bbox) }));
  return { ...line, baseline: moved(line.baseline), bbox: moved(line.bbox), words: placed };
}

/** Among the words of its line, or as a line of its own below the one above it. */
function insertLine(lines: RecognizedLine[], line: RecognizedLine): void {
  const same = lines.find(({ bbox }) => isBeside(bbox, line.bbox));
  if (same) {
    same.words = [...same.words, ...line.words].sort((a, b) => a.bbox.x0 - b.bbox.x0);
    return;
  }
  const below = lines.findIndex(({ bbox }) => bbox.y0 > line.bbox.y0);
  const at = below < 0 ? lines.length : below;
  lines.splice(at, 0, { ...line, block: lines[Math.max(0, at - 1)]?.block });
}

/** Adds to the lines what was passed over, and gives the letters of the picture. `scale` is pixels per point. */
export async function readPassedOver(
  worker: OcrWorker,
  image: GrayImage,
  lines: RecognizedLine[],
  scale: number,
): Promise<InkPiece[]> {
  const words = lines.flatMap((line) => line.words);
  const read = words.filter(({ confidence }) => confidence >= UNREAD);
  const isRead = ({ x1, y1, x2, y2 }: InkPiece) => {
    const [x, y] = [(x1 + x2) / 2, (y1 + y2) / 2];
    return read.some(({ bbox }) => bbox.x0 <= x && bbox.x1 >= x && bbox.y0 <= y && bbox.y1 >= y);
  };
  const letters = findLetters(image, scale);
  const rows = rowsOfLetters(letters.filter((letter) => !isRead(letter)));
  if (rows.length > MOST_ROWS) return letters;
  for (const row of rows) {
    const line = await readRow(worker, image, row);
    if (!line) continue;
    const isReplaced = (word: Reading) =>
      word.confidence < UNREAD && line.words.some(({ bbox }) => isOver(bbox, word.bbox));
    for (const other of lines) other.words = other.words.filter((word) => !isReplaced(word));
    const isNew = ({ bbox }: Reading) => !read.some((word) => isOver(bbox, word.bbox));
    line.words = line.words.filter(isNew);
    if (line.words.length > 0) insertLine(lines, line);
  }
  return letters;
}

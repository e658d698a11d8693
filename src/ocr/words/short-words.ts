/**
 * Short words such as the "7 h" in the cells of a table. The engine makes nothing of a picture that shows only such a
 * word. So those that are left over are read together, from two pictures of them.
 */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { readApart, SECOND, THIRD } from '../figures/second-reading.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import { withMarksBehind } from '../picture/marks-behind.ts';
import { isBeside, rowsOfLetters } from './letter-rows.ts';
import { insertLine, isOver } from './passed-over.ts';
import { nearlyAgree } from './unsure-print.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from './words.ts';

type Reading = RecognizedLine['words'][number];

/** Points of confidence: what was read below the one is chance, and the other gets what two pictures gave alike. */
const [UNREAD, READ_TWICE] = [40, 90];
/** Of its height: the room that parts a word from the next one, and how near a word stands that it belongs to. */
const [BLANK, BESIDE] = [0.45, 0.25];
/** Of the words in its row: how high it is. */
const [LOWEST, HIGHEST] = [0.5, 1.4];
/** More on a page are a drawing, or text that lies on its head. */
const MOST_WORDS = 150;

/** What is left for review though the second picture gave something else. */
const TEXT = /^[\p{L}\p{N}]+[.,]?$/u;

const heightOf = ({ y0, y1 }: PixelBox) => y1 - y0;

/** The words in a row of letters, with their marks. */
function partAtBlanks(image: GrayImage, letters: readonly InkPiece[]): PixelBox[] {
  const words: PixelBox[] = [];
  for (const { x1, y1, x2, y2 } of letters) {
    const last = words.at(-1);
    const height = Math.max(last ? heightOf(last) : 0, y2 - y1);
    if (!last || x1 - last.x1 > BLANK * height) words.push({ x0: x1, y0: y1, x1: x2, y1: y2 });
    else Object.assign(last, { x1: Math.max(last.x1, x2), y0: Math.min(last.y0, y1), y1: Math.max(last.y1, y2) });
    words.push(withMarksBehind(image, words.pop()!));
  }
  return words;
}

/** Letters that look alike whether large or small, and those of full height beside them, of which such a small one has this share. */
const [ALIKE, FULL, SMALL] = [/^[cosuvwxzm]$/i, /^[^gjpqyQ,;()]*[\p{Lu}\dbdfhkl][^gjpqyQ,;()]*$/u, 0.85];

/** A letter by itself is read as a large one. */
function withItsCase(text: string, box: PixelBox, words: readonly Reading[]): string {
  if (!ALIKE.test(text)) return text;
  const isLower = ({ text: beside, bbox }: Reading) =>
    FULL.test(beside) && isBeside(bbox, box) && heightOf(box) < SMALL * heightOf(bbox);
  return words.some(isLower) ? text.toLowerCase() : text;
}

/** Adds them to the lines. `letters` are those of the picture. */
export async function readShortWords(
  worker: OcrWorker,
  image: GrayImage,
  lines: RecognizedLine[],
  letters: readonly InkPiece[],
): Promise<void> {
  const isRead = ({ text, confidence }: Reading) => confidence >= UNREAD || text.trim().length > 1;
  const read = lines.flatMap(({ words }) => words).filter(isRead);
  const isUnread = ({ x1, y1, x2, y2 }: InkPiece) => {
    const [x, y] = [(x1 + x2) / 2, (y1 + y2) / 2];
    return !read.some(({ bbox }) => bbox.x0 <= x && bbox.x1 >= x && bbox.y0 <= y && bbox.y1 >= y);
  };
  /** Other print than a word of its row, and not a part of one. */
  const isInText = (box: PixelBox) => {
    const height = heightOf(box);
    const row = read.filter(({ bbox }) => isBeside(bbox, box));
    const isAlike = ({ bbox }: Reading) => height > LOWEST * heightOf(bbox) && height < HIGHEST * heightOf(bbox);
    const isNear = ({ bbox }: Reading) => bbox.x0 < box.x1 + BESIDE * height && bbox.x1 > box.x0 - BESIDE * height;
    return row.some(isAlike) && !row.some(isNear);
  };
  const found = rowsOfLetters(letters.filter(isUnread), 1)
    .flatMap((row) => partAtBlanks(image, row.letters))
    .filter(isInText);
  if (found.length === 0 || found.length > MOST_WORDS) return;
  const boxes = new Map(found.map((bbox): [Reading, PixelBox] => [{ text: '', confidence: READ_TWICE, bbox }, bbox]));
  const first = await readApart(worker, image, boxes, SECOND);
  const second = await readApart(worker, image, boxes, THIRD);
  for (const [word, bbox] of boxes) {
    const [one, other] = [first.get(word) ?? '', second.get(word) ?? ''];
    if (!TEXT.test(one) && !(/[\p{L}\p{N}]/u.test(one) && nearlyAgree(one, other))) continue;
    Object.assign(word, { text: withItsCase(one, bbox, read), confidence: one === other ? READ_TWICE : DOUBTFUL });
    for (const line of lines) line.words = line.words.filter((old) => isRead(old) || !isOver(old.bbox, bbox));
    insertLine(lines, { bbox, baseline: { ...bbox, y0: bbox.y1 }, words: [word] });
  }
}

/**
 * Single digits that stand below each other, such as the numbers of items. The engine passes over them, or takes their
 * column for a line that runs up the page.
 */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import { isBeside, rowsOfLetters } from '../words/letter-rows.ts';
import { insertLine, isOver } from '../words/passed-over.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from '../words/words.ts';
import { readApart, SECOND, THIRD } from './second-reading.ts';

type Reading = RecognizedLine['words'][number];

/** Of a digit's height: the least room between two rows. The letters of a line that runs up the page stand closer. */
const LEAST_ROOM = 0.4;

const heightOf = ({ y0, y1 }: PixelBox) => y1 - y0;
const middleOf = ({ x0, x1 }: PixelBox) => (x0 + x1) / 2;
const runsUp = ({ baseline: { x0, x1, y0, y1 } }: RecognizedLine) => Math.abs(y1 - y0) > Math.abs(x1 - x0);
const boxOf = ({ x1, y1, x2, y2 }: InkPiece): PixelBox => ({ x0: x1, y0: y1, x1: x2, y1: y2 });

function isTurnedColumn({ bbox }: RecognizedLine, pieces: readonly InkPiece[]): boolean {
  const inside = pieces.filter(({ x1, y1, x2, y2 }) => {
    const [x, y] = [(x1 + x2) / 2, (y1 + y2) / 2];
    return x > bbox.x0 && x < bbox.x1 && y > bbox.y0 && y < bbox.y1;
  });
  const rows = rowsOfLetters(inside, 1).sort((a, b) => a.y0 - b.y0);
  const isApart = rows.slice(1).filter((row, index) => row.y0 - rows[index].y1 > LEAST_ROOM * heightOf(row));
  return rows.length > 0 && isApart.length >= (rows.length - 1) / 2;
}

/** On an upright page, without the lines that are columns of digits. `pieces` are all of a letter's size. */
export function withoutTurnedColumns(lines: RecognizedLine[], pieces: readonly InkPiece[]): RecognizedLine[] {
  const turned = lines.filter(runsUp);
  if (turned.length > lines.length / 2) return lines;
  const columns = new Set(turned.filter((line) => isTurnedColumn(line, pieces)));
  return lines.filter((line) => !columns.has(line));
}

/** Of its height: how wide a digit is. A box to tick is as wide as it is high. */
const [NARROWEST, WIDEST] = [0.2, 0.9];
/** Of the words beside it: how high. */
const [LOWEST, HIGHEST] = [0.5, 1.4];
/** Of its height: how far others stand, how even a column is, and how far it reaches. */
const [ALONE, EVEN, COLUMN_REACH] = [0.35, 0.4, 15];
/** Points of confidence, below which a single sign that was read there doesn't count, and of a digit that was read once. */
const [UNREAD, READ_ONCE] = [40, 90];

/** The digits that have text beside them, and others or the name of their column above or below. */
function findDigits(single: readonly InkPiece[], words: readonly Reading[]): PixelBox[] {
  const isPlaced = (box: PixelBox) => {
    const height = heightOf(box);
    const [wide, row] = [(box.x1 - box.x0) / height, words.filter(({ bbox }) => isBeside(bbox, box))];
    // Also that of "m³", which stands higher than its word.
    const isNear = ({ bbox }: Reading) =>
      bbox.x0 < box.x1 + ALONE * height &&
      bbox.x1 > box.x0 - ALONE * height &&
      bbox.y0 < box.y1 + ALONE * height &&
      bbox.y1 > box.y0;
    const isAlike = ({ bbox }: Reading) => height > LOWEST * heightOf(bbox) && height < HIGHEST * heightOf(bbox);
    return wide > NARROWEST && wide < WIDEST && row.some(isAlike) && !words.some(isNear);
  };
  const placed = single.map(boxOf).filter(isPlaced);
  const others = [...placed, ...words.map(({ bbox }) => bbox)];
  const isInColumn = (box: PixelBox) => {
    const height = heightOf(box);
    const isEven = (other: PixelBox) =>
      [other.x0 - box.x0, other.x1 - box.x1, middleOf(other) - middleOf(box)].some(
        (shift) => Math.abs(shift) < EVEN * height,
      );
    return others.some(
      (other) =>
        other !== box && !isBeside(other, box) && Math.abs(other.y0 - box.y0) < COLUMN_REACH * height && isEven(other),
    );
  };
  return placed.filter(isInColumn);
}

/** More on a page are a drawing. */
const MOST_DIGITS = 300;

/** Adds them to the lines, and other single letters for review. `single` are pieces of the picture with no letter beside them. */
export async function readSingleDigits(
  worker: OcrWorker,
  image: GrayImage,
  lines: RecognizedLine[],
  single: readonly InkPiece[],
): Promise<void> {
  const isRead = ({ text, confidence }: Reading) => confidence >= UNREAD || text.trim().length > 1;
  const words = lines.flatMap((line) => line.words).filter(isRead);
  const digits = findDigits(single, words).map((bbox): Reading => ({ text: '', confidence: READ_ONCE, bbox }));
  if (digits.length > MOST_DIGITS) return;
  const boxes = new Map(digits.map((word) => [word, word.bbox]));
  const first = await readApart(worker, image, boxes, THIRD);
  const unsure = [...boxes].filter(([word]) => !/^\d$/.test(first.get(word) ?? ''));
  const second = await readApart(worker, image, new Map(unsure), SECOND);
  for (const word of digits) {
    word.text = second.get(word) ?? first.get(word) ?? '';
    if (second.has(word)) {
      if (!/^\d$/.test(word.text) && (!/^\p{L}$/u.test(word.text) || word.text !== first.get(word))) continue;
      word.confidence = DOUBTFUL;
    }
    const { bbox } = word;
    const isReplaced = (other: Reading) => !isRead(other) && isOver(other.bbox, bbox);
    for (const line of lines) line.words = line.words.filter((other) => !isReplaced(other));
    insertLine(lines, { bbox, baseline: { ...bbox, y0: bbox.y1 }, words: [word] });
  }
}

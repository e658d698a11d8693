/**
 * The print on the back of a thin sheet, where it shines through. The engine reads words and figures in it that stand
 * nowhere. Its letters are paler than those of the sheet and mirrored: the longest rows of pale letters are read both ways.
 */

import { darkestAround, type Ground } from '../../forms/detection/scans/scan-ground.ts';
import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { Pixels } from '../../pdf/raster/pixels.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import { rowsOfLetters } from '../words/letter-rows.ts';
import { certaintyOf, linesOf, type PixelBox } from '../words/words.ts';
import { pictureFile } from './picture-file.ts';

/** Of the paper's light, that ink takes away: more than this doesn't shine through. */
const PALE = 0.4;
/** Of a letter's pixels: the darkest, among which specks count little. */
const DARKEST = 0.1;
/** Letters of a row that tells, and how many rows are read to find out. */
const [FEWEST_IN_ROW, ROWS_READ] = [8, 4];
/** Letters of a pale row that may be print of the sheet itself, such as its foot. */
const FEWEST_OF_PRINT = 4;
/** Points of confidence: of rows that are read the right way, from which on the other isn't tried, and how much less that has. */
const [READABLE, SURE, LESS] = [75, 80, 20];
/** Of the ink of the rows that are read: how much that of other letters on the back may be, such as a bold headline. */
const DARKER = 1.5;
/** In points: as far from a darker letter, its edge is as pale. */
const EDGE = 1.5;
/** Pixels around a row. */
const MARGIN = 6;

type Row = PixelBox & { letters: InkPiece[] };
type Way = 'plain' | 'sideways' | 'headlong';

function inkOfLetter({ data, width }: GrayImage, ground: Ground, { x1, y1, x2, y2 }: InkPiece): number {
  const grays = new Uint8Array((x2 - x1) * (y2 - y1));
  for (let y = y1, at = 0; y < y2; y++, at += x2 - x1) grays.set(data.subarray(y * width + x1, y * width + x2), at);
  const paper = ground.data[((y1 + y2) >> 2) * ground.width + ((x1 + x2) >> 2)];
  return 1 - grays.sort()[Math.floor(DARKEST * grays.length)] / (paper || 1);
}

/** The row with its ink made dark, and mirrored. */
function partOf({ data, width, height }: GrayImage, row: PixelBox, way: Way): GrayImage {
  const [x0, y0] = [Math.max(0, row.x0 - MARGIN), Math.max(0, row.y0 - MARGIN)];
  const [x1, y1] = [Math.min(width, row.x1 + MARGIN), Math.min(height, row.y1 + MARGIN)];
  const part = { data: new Uint8Array((x1 - x0) * (y1 - y0)), width: x1 - x0, height: y1 - y0 };
  for (let y = 0; y < part.height; y++) {
    const from = (way === 'headlong' ? y1 - 1 - y : y0 + y) * width;
    const line = data.subarray(from + x0, from + x1);
    part.data.set(way === 'sideways' ? line.slice().reverse() : line, y * part.width);
  }
  const sorted = part.data.slice().sort();
  const [dark, paper] = [sorted[Math.floor(0.02 * sorted.length)], sorted[sorted.length >> 1]];
  part.data = part.data.map((gray) => Math.min(255, Math.max(0, (255 * (gray - dark)) / (paper - dark || 1))));
  return part;
}

async function certaintyWhen(worker: OcrWorker, image: GrayImage, rows: readonly Row[], way: Way): Promise<number> {
  const words = [];
  for (const row of rows) {
    const part = partOf(image, row, way);
    const whole = { x0: 0, y0: 0, x1: part.width, y1: part.height };
    words.push(...linesOf(await worker.recognize(pictureFile(part, whole), 'line')).flatMap((line) => line.words));
  }
  return certaintyOf(words);
}

const middleOf = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

/**
 * Makes paper of it, in place, and tells whether there was any. `image` is the gray of the pixels, and `letters` are those
 * in it. `scale` is pixels per point.
 */
export async function clearShownThrough(
  worker: OcrWorker,
  { data: colors }: Pixels,
  { image, ground, letters }: { image: GrayImage; ground: Ground; letters: readonly InkPiece[] },
  scale: number,
): Promise<boolean> {
  const inks = new Map(letters.map((letter) => [letter, inkOfLetter(image, ground, letter)]));
  const pale = rowsOfLetters(
    letters.filter((letter) => inks.get(letter)! < PALE),
    FEWEST_OF_PRINT,
  ).sort((a, b) => b.letters.length - a.letters.length);
  const read = pale.filter((row) => row.letters.length >= FEWEST_IN_ROW).slice(0, ROWS_READ);
  if (read.length === 0) return false;
  const plain = await certaintyWhen(worker, image, read, 'plain');
  if (plain > SURE) return false;
  let behind: { way: Way; certainty: number } | undefined;
  for (const way of ['sideways', 'headlong'] as const) {
    const certainty = await certaintyWhen(worker, image, read, way);
    if (certainty >= Math.max(READABLE, plain + LESS, behind?.certainty ?? 0)) behind = { way, certainty };
  }
  if (!behind) return false;
  const inkOfRow = (row: Row) => middleOf(row.letters.map((letter) => inks.get(letter)!));
  const most = DARKER * Math.max(...read.map(inkOfRow));
  const kept: PixelBox[] = [];
  for (const row of pale) {
    if (inkOfRow(row) > most || read.includes(row)) continue;
    const upright = await certaintyWhen(worker, image, [row], 'plain');
    if (upright >= READABLE && upright > (await certaintyWhen(worker, image, [row], behind.way))) kept.push(row);
  }
  const { width, height, data } = image;
  const darkest = darkestAround(image, scale, EDGE);
  for (let y = 0; y < height; y++) {
    const beside = kept.filter(({ y0, y1 }) => y >= y0 - MARGIN && y < y1 + MARGIN);
    for (let x = 0; x < width; x++) {
      const [at, near] = [y * width + x, (y >> 1) * ground.width + (x >> 1)];
      const paper = ground.data[near];
      if (data[at] >= paper || darkest.data[near] < paper * (1 - most)) continue;
      if (beside.some(({ x0, x1 }) => x >= x0 - MARGIN && x < x1 + MARGIN)) continue;
      for (let color = 4 * at; color < 4 * at + 3; color++)
        colors[color] = Math.min(255, (colors[color] * paper) / (data[at] || 1));
    }
  }
  return true;
}

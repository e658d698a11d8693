/** Figures that lie under a stamp as a whole: nothing of them is read, but their place in the table isn't empty. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { PixelBox, RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

/** Other numbers, such as those of houses and items, also stand below each other by chance. */
const AMOUNT = /^[+−–-]?\d[\d.]*,\d\d[+−–-]?$/u;
/** Of a figure's height: how even the ends of a column are. */
const EVEN = 0.4;
const FEWEST_IN_COLUMN = 4;
/** Of a cell's place: how much ink a figure or a stamp takes at least. The lines of a table take less. */
const LEAST_INK = 0.1;
/** Of the paper's light: what is darker is ink. */
const INK = 0.6;
/** Points of confidence, and of a column's height: what else was read there is a part of the stamp. */
const [READ, HIGHEST] = [40, 1.5];
/** Of a row's height, above and below: the next row may reach into it. */
const EDGE = 0.25;

function columnsOf(amounts: readonly Reading[]): Reading[][] {
  const columns: Reading[][] = [];
  for (const amount of [...amounts].sort((a, b) => a.bbox.x1 - b.bbox.x1)) {
    const column = columns.at(-1);
    const last = column?.at(-1)?.bbox;
    if (last && amount.bbox.x1 - last.x1 < EVEN * (last.y1 - last.y0)) column!.push(amount);
    else columns.push([amount]);
  }
  return columns.filter(({ length }) => length >= FEWEST_IN_COLUMN);
}

function paperOf({ data }: GrayImage): number {
  const counts = new Uint32Array(256);
  for (let at = 0; at < data.length; at += 97) counts[data[at]]++;
  return counts.indexOf(Math.max(...counts));
}

function inkShare({ data, width }: GrayImage, { x0, y0, x1, y1 }: PixelBox, level: number): number {
  let count = 0;
  for (let y = y0; y < y1; y++)
    for (const gray of data.subarray(y * width + x0, y * width + x1)) if (gray < level) count++;
  return count / ((x1 - x0) * (y1 - y0) || 1);
}

/** `image` still shows the stamps. */
export function hasCoveredCells(image: GrayImage, lines: readonly RecognizedLine[]): boolean {
  const words = lines.flatMap((line) => line.words);
  const columns = columnsOf(words.filter(({ text }) => AMOUNT.test(text.trim())));
  const level = INK * paperOf(image);
  return columns.some((column) => {
    const boxes = column.map(({ bbox }) => bbox);
    const middle = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];
    const [x0, x1] = [middle(boxes.map((box) => box.x0)), middle(boxes.map((box) => box.x1))];
    const size = middle(boxes.map(({ y0, y1 }) => y1 - y0));
    const [top, bottom] = [Math.min(...boxes.map(({ y0 }) => y0)), Math.max(...boxes.map(({ y1 }) => y1))];
    const isFilled = (cell: PixelBox) =>
      words.some(
        (word) =>
          (column.includes(word) || (word.confidence >= READ && word.bbox.y1 - word.bbox.y0 < HIGHEST * size)) &&
          Math.min(word.bbox.x1, cell.x1) - Math.max(word.bbox.x0, cell.x0) > 0 &&
          Math.min(word.bbox.y1, cell.y1) > Math.max(word.bbox.y0, cell.y0),
      );
    const rows = words.filter(({ bbox }) => bbox.y1 - bbox.y0 < HIGHEST * size);
    return rows.some(({ bbox: { y0, y1 } }) => {
      const edge = Math.round(EDGE * (y1 - y0));
      const cell = { x0, x1, y0: y0 + edge, y1: y1 - edge };
      return y0 > top && y1 < bottom && !isFilled(cell) && inkShare(image, cell, level) > LEAST_INK;
    });
  });
}

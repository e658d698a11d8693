/**
 * A sheet that was scanned on its head or on its side. Its letters tell: those of a row stand on one line, and reach up
 * to different heights. Where that looks wrong, a few rows are read both ways.
 */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { type PageTurn, pageTurn } from '../../pdf/text/page-turn.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import { rowsOfLetters } from '../words/letter-rows.ts';
import { certaintyOf, linesOf, type PixelBox } from '../words/words.ts';
import { pictureFile } from './picture-file.ts';

/** Shorter rows may be the columns of a table, seen from the side. */
const FEWEST_IN_ROW = 8;
/** Of a row's height: how far letters are from its line. And of its letters, how many are as near by chance. */
const [EVEN, BY_CHANCE] = [0.1, 0.4];
/** Of the letters that stand on their line: from so many on that reach to the same height, the sheet may lie on its head. */
const MAY_LIE = 0.98;
/** So many rows are read to find out. */
const ROWS_READ = 4;
/** Points of confidence: of rows that are read the right way, from which on the other isn't tried, and how much less that has. */
const [READABLE, SURE, LESS] = [65, 85, 10];
/** Pixels around a row. */
const MARGIN = 6;

const middleOf = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

/** As if the sheet were turned clockwise by a quarter around the corner of the picture. */
const onItsSide = (letters: readonly InkPiece[]): InkPiece[] =>
  letters.map(({ x1, y1, x2, y2, count }) => ({ x1: -y2, x2: -y1, y1: x1, y2: x2, count }));

function look(letters: readonly InkPiece[]) {
  const rows = rowsOfLetters(letters, FEWEST_IN_ROW);
  let [all, feet, heads] = [0, 0, 0];
  for (const { letters: row, y0, y1 } of rows) {
    const nearMiddle = (edges: number[]) => {
      const middle = middleOf([...edges]);
      return edges.filter((edge) => Math.abs(edge - middle) <= EVEN * (y1 - y0)).length;
    };
    all += row.length;
    feet += nearMiddle(row.map(({ y2 }) => y2));
    heads += nearMiddle(row.map(({ y1: head }) => head));
  }
  return { rows, feet, heads, clarity: Math.max(feet, heads) - BY_CHANCE * all };
}

/** A part of the picture, turned clockwise. */
function turnedPart({ data, width }: GrayImage, { x0, y0, x1, y1 }: PixelBox, turn: PageTurn): GrayImage {
  const isOnSide = turn % 180 !== 0;
  const [across, down] = isOnSide ? [y1 - y0, x1 - x0] : [x1 - x0, y1 - y0];
  const part = { data: new Uint8Array(across * down), width: across, height: down };
  const step = { 0: [1, width], 90: [-width, 1], 180: [-1, -width], 270: [width, -1] }[turn];
  const start = (turn === 90 || turn === 180 ? y1 - 1 : y0) * width + (turn > 90 ? x1 - 1 : x0);
  for (let y = 0, to = 0; y < down; y++) {
    for (let x = 0, from = start + y * step[1]; x < across; x++, to++, from += step[0]) part.data[to] = data[from];
  }
  return part;
}

/** By how much the sheet has to be turned clockwise to be read; 0 also where that can't be told. */
export async function turnOfSheet(
  worker: OcrWorker,
  image: GrayImage,
  letters: readonly InkPiece[],
): Promise<PageTurn> {
  const [level, side] = [look(letters), look(onItsSide(letters))];
  const isOnSide = side.clarity > level.clarity;
  const { rows, feet, heads } = isOnSide ? side : level;
  if (rows.length === 0 || (!isOnSide && heads < MAY_LIE * feet)) return 0;
  const read = rows
    .sort((a, b) => b.letters.length - a.letters.length)
    .slice(0, ROWS_READ)
    .map(({ x0, y0, x1, y1 }) => (isOnSide ? { x0: y0, x1: y1, y0: -x1, y1: -x0 } : { x0, y0, x1, y1 }))
    .map(({ x0, y0, x1, y1 }) => ({
      x0: Math.max(0, x0 - MARGIN),
      y0: Math.max(0, y0 - MARGIN),
      x1: Math.min(image.width, x1 + MARGIN),
      y1: Math.min(image.height, y1 + MARGIN),
    }));
  const certaintyWhen = async (turn: PageTurn) => {
    const words = [];
    for (const row of read) {
      const part = turnedPart(image, row, turn);
      const whole = { x0: 0, y0: 0, x1: part.width, y1: part.height };
      const lines = linesOf(await worker.recognize(pictureFile(part, whole), 'line'));
      words.push(...lines.flatMap((line) => line.words));
    }
    return certaintyOf(words);
  };
  // Capital letters and figures are all as high, and mostly stand upright.
  const likely = isOnSide ? pageTurn(heads > feet ? 270 : 90) : 0;
  const other = pageTurn(likely + 180);
  const certainty = await certaintyWhen(likely);
  if (certainty > SURE) return likely;
  const ofOther = await certaintyWhen(other);
  if (Math.max(certainty, ofOther) < READABLE || Math.abs(certainty - ofOther) < LESS) return 0;
  return ofOther > certainty ? other : likely;
}

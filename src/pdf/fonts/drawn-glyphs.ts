/** What the shapes of letters say about their font: how high they are, and in which style. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { type ContentOp, inlineImageHeadEnd, parseContentOps } from '../content/content-ops.ts';
import { dictEntry, operandFlag, operandNumber } from '../content/operands.ts';
import { decodeStreamBytes } from '../content/page-content.ts';
import { type Matrix, multiplyMatrix, type Point, transformPoint } from '../geometry/matrix.ts';
import { type Box, cornersOf } from '../geometry/rect.ts';
import { dictAt, entryAt, numberArray } from '../objects/dict-entries.ts';
import type { Outline } from './files/program-outlines.ts';

/** In thousandths of the size, for a font whose glyphs the file draws itself. */
export function readDrawnOutline(document: PDFDocument, font: PDFDict, name: string | undefined): Outline {
  const glyphs = dictAt(font, 'CharProcs');
  const bytes = name && glyphs ? decodeStreamBytes(document, entryAt(glyphs, name)) : null;
  const [a, b, c, d, e, f] = numberArray(entryAt(font, 'FontMatrix'), 6) ?? [0.001, 0, 0, 0.001, 0, 0];
  let matrix: Matrix = [1000 * a, 1000 * b, 1000 * c, 1000 * d, 1000 * e, 1000 * f];
  const saved: Matrix[] = [];
  const contours: Point[][] = [];
  for (const op of bytes ? parseContentOps(bytes) : []) {
    const { operator, operands } = op;
    const numbers = operands.map((operand) => operandNumber(operand));
    const points = numbers.flatMap((x, at): Point[] =>
      at % 2 ? [] : [transformPoint(matrix, [x, numbers[at + 1] ?? 0])],
    );
    if (operator === 'q') saved.push(matrix);
    else if (operator === 'Q') matrix = saved.pop() ?? matrix;
    else if (operator === 'cm' && numbers.length === 6) matrix = multiplyMatrix(numbers as unknown as Matrix, matrix);
    else if (operator === 'm') contours.push(points);
    else if (/^[lcvy]$/.test(operator)) contours.at(-1)?.push(...points);
    else if (operator === 're') {
      const [x, y, width, height] = numbers;
      contours.push(boxOn(matrix, { x1: x, y1: y, x2: x + width, y2: y + height }));
    } else if (operator === 'BI') contours.push(...inkOfMask(bytes!, op).map((box) => boxOn(matrix, box)));
  }
  return contours;
}

const boxOn = (matrix: Matrix, { x1, y1, x2, y2 }: Box): Point[] =>
  cornersOf([x1, y1, x2, y2]).map((corner) => transformPoint(matrix, corner));

/** Letters of old typesetting programs and large printers are pictures: a box for each stretch of ink in a row. */
function inkOfMask(content: Uint8Array, op: ContentOp): Box[] {
  const entries = op.operands[0]?.type === 'dict' ? op.operands[0].entries : [];
  const entry = (long: string, short: string) => dictEntry(entries, long) ?? dictEntry(entries, short);
  const headEnd = inlineImageHeadEnd(content, op);
  if (!operandFlag(entry('ImageMask', 'IM')) || entry('Filter', 'F') || headEnd === undefined) return [];
  const [width, height] = [operandNumber(entry('Width', 'W')), operandNumber(entry('Height', 'H'))];
  const decode = entry('Decode', 'D');
  const ink = decode?.type === 'array' && operandNumber(decode.items[0]) === 1 ? 1 : 0;
  const isInk = (x: number, y: number) => {
    const byte = content[headEnd + 1 + y * Math.ceil(width / 8) + (x >> 3)];
    return x < width && ((byte >> (7 - (x & 7))) & 1) === ink;
  };
  const boxes: Box[] = [];
  for (let y = 0; y < height && headEnd + y < op.end; y++) {
    for (let x = 0; x < width; x++) {
      const from = x;
      while (isInk(x, y)) x++;
      if (x > from) boxes.push({ x1: from / width, x2: x / width, y1: 1 - (y + 1) / height, y2: 1 - y / height });
    }
  }
  return boxes;
}

export const topOf = (outline: Outline) => Math.max(...outline.flatMap((contour) => contour.map(([, y]) => y)));

/** From where to where the leftmost ink reaches at a height. */
function inkAt(outline: Outline, height: number): [from: number, to: number] | undefined {
  const crossings = outline.flatMap((contour) =>
    contour.flatMap(([x, y], index) => {
      const [nextX, nextY] = contour[(index + 1) % contour.length];
      return y > height !== nextY > height ? [x + ((height - y) / (nextY - y)) * (nextX - x)] : [];
    }),
  );
  const [from, to] = crossings.sort((one, other) => one - other);
  return to === undefined ? undefined : [from, to];
}

/** Letters that begin with an upright stem, and how wide it is at least in a bold font, as a share of their height. */
const STEMS: readonly [letters: string, bold: number][] = [
  ['lhk', 0.142],
  ['HEDFPRLI', 0.163],
  ['nmr', 0.205],
  ['i', 0.15],
];
/** Courier's stems, as a share of what makes a font bold, and a few more. */
const THIN = 0.6;
/** Shares of the height between which nothing joins them. */
const [LOW, HIGH] = [0.18, 0.32];

/** An "l" may have a tail, and the "I" of some typefaces without serifs has them. Slanted small letters have none. */
const FEET = { upright: 'hnmrHPFkiTl', italic: 'HPFRTE' };

/** What the first letter with a stem tells; `undefined` when the font has none of them. */
export function styleOfStems(
  outlineOf: (letter: string) => Outline | undefined,
): { bold: boolean; isThin: boolean; italic: boolean; serif?: boolean } | undefined {
  const inkOf = (letter: string, ...heights: number[]) => {
    const outline = outlineOf(letter);
    const height = outline?.length ? topOf(outline) : 0;
    const inks = height > 0 ? heights.map((share) => inkAt(outline!, share * height)) : [];
    return inks.length > 0 && !inks.includes(undefined) ? { height, inks: inks as [number, number][] } : undefined;
  };
  for (const [letters, boldShare] of STEMS) {
    for (const letter of letters) {
      const stem = inkOf(letter, LOW, HIGH);
      if (!stem) continue;
      const [low, high] = stem.inks;
      // The arms of a bold "k" join its stem at one of the heights, so only the left edge tells the slant.
      const italic = (high[0] - low[0]) / ((HIGH - LOW) * stem.height) > 0.12;
      const [foot] = Array.from(FEET[italic ? 'italic' : 'upright'], (footed) => inkOf(footed, 0.02, HIGH)).filter(
        Boolean,
      );
      const [wide, narrow] = foot?.inks.map(([from, to]) => to - from) ?? [];
      const weight = Math.min(low[1] - low[0], high[1] - high[0]) / (boldShare * stem.height);
      return { bold: weight > 1, isThin: weight < THIN, italic, serif: foot && wide > 1.5 * narrow };
    }
  }
  return undefined;
}

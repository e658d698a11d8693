/** The shapes of a font whose glyphs the file draws itself: how high they are, and what their stems say about its style. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { parseContentOps } from '../content/content-ops.ts';
import { operandNumber } from '../content/operands.ts';
import { decodeStreamBytes } from '../content/page-content.ts';
import { type Matrix, multiplyMatrix, type Point, transformPoint } from '../geometry/matrix.ts';
import { dictAt, entryAt, numberArray } from '../objects/dict-entries.ts';

/** Closed contours in thousandths of the size; curves are taken for the lines between their points. */
type Outline = readonly (readonly Point[])[];

export function readOutline(document: PDFDocument, font: PDFDict, name: string | undefined): Outline {
  const glyphs = dictAt(font, 'CharProcs');
  const bytes = name && glyphs ? decodeStreamBytes(document, entryAt(glyphs, name)) : null;
  const [a, b, c, d, e, f] = numberArray(entryAt(font, 'FontMatrix'), 6) ?? [0.001, 0, 0, 0.001, 0, 0];
  let matrix: Matrix = [1000 * a, 1000 * b, 1000 * c, 1000 * d, 1000 * e, 1000 * f];
  const saved: Matrix[] = [];
  const contours: Point[][] = [];
  for (const { operator, operands } of bytes ? parseContentOps(bytes) : []) {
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
      const corners: Point[] = [
        [x, y],
        [x + width, y],
        [x + width, y + height],
        [x, y + height],
      ];
      contours.push(corners.map((corner) => transformPoint(matrix, corner)));
    }
  }
  return contours;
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
  ['lIhbkHEDFPRLi', 0.155],
  ['nmru', 0.215],
];

/** What the first letter with a stem tells; `undefined` when the font has none of them. */
export function styleOfStems(
  outlineOf: (letter: string) => Outline | undefined,
): { bold: boolean; italic: boolean; serif: boolean } | undefined {
  for (const [letters, boldShare] of STEMS) {
    for (const letter of letters) {
      const outline = outlineOf(letter);
      const height = outline?.length ? topOf(outline) : 0;
      if (!outline || height <= 0) continue;
      const [foot, low, high] = [0.02, 0.15, 0.4].map((share) => inkAt(outline, share * height));
      if (!foot || !low || !high) continue;
      const stem = high[1] - high[0];
      const slope = (high[0] + high[1] - low[0] - low[1]) / 2 / (0.25 * height);
      return { bold: stem > boldShare * height, italic: slope > 0.12, serif: foot[1] - foot[0] > 1.6 * stem };
    }
  }
  return undefined;
}

/** Draws the two small signs: a note's icon and the mark for an insertion. */

import {
  concatTransformationMatrix,
  fill,
  type PDFDict,
  type PDFDocument,
  setFillingRgbColor,
  stroke,
} from '@cantoo/pdf-lib';
import { roundedRectPath } from '../../pdf/drawing/appearance.ts';
import { type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, type Rect } from '../../pdf/geometry/rect.ts';
import { colorAt, rectOf, turnOf } from './annotation-entries.ts';
import { BLACK, path, pen, ROUND_CAPS, setAppearance, turnedAt, uprightIn, WHITE, YELLOW } from './drawing.ts';

/** Points. */
export const NOTE_SIZE = 22;

/** Height and right end of the icon's lines of text. */
const NOTE_LINES = [
  [14, 16],
  [10, 16],
  [6, 12],
];

export function drawNote(doc: PDFDocument, annot: PDFDict): void {
  const [x1, y1, x2, y2] = rectOf(annot);
  setAppearance(doc, annot, [
    concatTransformationMatrix((x2 - x1) / NOTE_SIZE, 0, 0, (y2 - y1) / NOTE_SIZE, x1, y1),
    setFillingRgbColor(...(colorAt(annot, 'C') ?? YELLOW)),
    ...roundedRectPath(1, 1, 20, 20, 5),
    fill(),
    ...pen(WHITE, 1.6),
    ROUND_CAPS,
    ...NOTE_LINES.flatMap(([y, end]) =>
      path([
        [6, y],
        [end, y],
      ]),
    ),
    stroke(),
  ]);
}

/** Around a caret at a point of the baseline, for a line of that height that is turned by `rotation` degrees. */
export function caretRect(point: Point, height: number, rotation: number): Rect {
  const corners: Point[] = [
    [-0.5 * height, -0.45 * height],
    [0.5 * height, 0.15 * height],
  ];
  return boundingRect(corners.map((corner) => transformPoint(turnedAt(point, rotation), corner)));
}

/** The point that `caretRect` was given. */
export function caretPoint(annot: PDFDict): Point {
  const { width, height, matrix } = uprightIn(rectOf(annot), turnOf(annot));
  return transformPoint(matrix, [width / 2, 0.75 * height]);
}

export function drawCaret(doc: PDFDocument, annot: PDFDict): void {
  const { width, height, transform } = uprightIn(rectOf(annot), turnOf(annot));
  const [foot, tip] = [height / 12, (11 * height) / 12];
  const roof = path([
    [0.1 * width, foot],
    [0.5 * width, tip],
    [0.9 * width, foot],
  ]);
  setAppearance(doc, annot, [transform, ...pen(colorAt(annot, 'C') ?? BLACK, 1), ROUND_CAPS, ...roof, stroke()]);
}

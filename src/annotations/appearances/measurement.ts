/** Draws a measured distance, perimeter or area from its entries, with its label upright as the page is seen. */

import {
  closePath,
  concatTransformationMatrix,
  fill,
  type PDFDict,
  type PDFDocument,
  type PDFOperator,
  type PDFPage,
  popGraphicsState,
  pushGraphicsState,
  rectangle,
  setFillingRgbColor,
  setGraphicsState,
  stroke,
} from '@cantoo/pdf-lib';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { embedStandardFont } from '../../pdf/fonts/standard-fonts.ts';
import { type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, growRect } from '../../pdf/geometry/rect.ts';
import { nameAt } from '../../pdf/objects/dict-entries.ts';
import { MEASURE_KINDS } from '../measuring/measuring.ts';
import { colorAt, numbersOf, opacityOf, pointsOf, setEntries, textOf } from './annotation-entries.ts';
import { BLACK, path, penOf, ROUND_CAPS, setAppearance, textAt, turnedAt, WHITE } from './drawing.ts';

const LABEL_SIZE = 9;
const AREA_OPACITY = 0.12;

export function isMeasurement(annot: PDFDict): boolean {
  return MEASURE_KINDS.has(nameAt(annot, 'IT'));
}

/**
 * In degrees against the clock from the x axis, by the first two points only: from 0 0 to 10 10 is
 * 45.
 */
const directionOf = ([start, end]: Point[]) => (Math.atan2(end[1] - start[1], end[0] - start[0]) * 180) / Math.PI;

/**
 * A bar of 10 points across each end. It is upright before it is turned by the line's direction,
 * so it stands square to the line.
 */
function ticks(points: Point[]): PDFOperator[] {
  const tick: Point[] = [
    [0, -5],
    [0, 5],
  ];
  return points.flatMap((end) => path(tick.map((point) => transformPoint(turnedAt(end, directionOf(points)), point))));
}

/** A distance's label runs along its line, from left to right as seen. */
function labelMatrix(subtype: string | undefined, points: Point[], rotation: number) {
  // The mean of the corners places the label of an area or a distance; a perimeter has its label
  // at the last point.
  const mean = (axis: number) => points.reduce((sum, point) => sum + point[axis], 0) / points.length;
  if (subtype !== 'Line') return turnedAt(subtype === 'Polygon' ? [mean(0), mean(1)] : points.at(-1)!, rotation);
  const direction = directionOf(points);
  // A line drawn from right to left has direction 180 and a cosine of -1 on an unturned page, so
  // its label is turned by another 180. The small limit keeps rounding errors from flipping the
  // label of a line that runs straight up or down.
  const isUpsideDown = Math.cos(((direction - rotation) * Math.PI) / 180) < -1e-9;
  return turnedAt([mean(0), mean(1)], direction + (isUpsideDown ? 180 : 0));
}

/** Also sets the rectangle, which has to hold the label. */
export async function drawMeasurement(doc: PDFDocument, annot: PDFDict, page: PDFPage): Promise<void> {
  const subtype = nameAt(annot, 'Subtype');
  const points = pointsOf(numbersOf(annot, subtype === 'Line' ? 'L' : 'Vertices'));
  // Too few points for a direction: the annotation keeps its rectangle and whatever look it had.
  if (points.length < 2) return;
  const color = colorAt(annot, 'C') ?? BLACK;
  const label = textOf(annot, 'Contents').replace(/\s/g, ' ');
  const font = await embedStandardFont(doc, { family: 'sans', bold: false, italic: false }, label);
  const width = font.widthOfTextAtSize(label, LABEL_SIZE);
  const matrix = labelMatrix(subtype, points, pageRotation(page));
  // The white box behind the label starts 3 below this and is 15 high. At 4 it spans 1 to 16 and
  // clears the line; at -4.5 it spans -7.5 to 7.5, centred on its point.
  const raise = subtype === 'Line' ? 4 : -4.5;
  // The corners of a generous area around the label, turned with it. It reaches a full label width
  // to either side, though the text needs only half.
  const reach = pointsOf([-width, -9, -width, 18, width, -9, width, 18]).map((point) => transformPoint(matrix, point));
  // Set before the drawing is stored, because setAppearance reads the rectangle back from the
  // annotation.
  setEntries(annot, {
    Rect: growRect(boundingRect([...points, ...reach]), 12),
    ...(subtype === 'Polygon' && { IC: color }),
  });

  // The saved state confines the faint fill to the area; otherwise the label and its white box
  // would be just as faint. The name Area has to match the key in the states below.
  const area = [
    pushGraphicsState(),
    setGraphicsState('Area'),
    setFillingRgbColor(...color),
    ...path(points),
    fill(),
    popGraphicsState(),
  ];
  // The points are in page space, so they are stroked before the matrix moves the origin to the
  // label. Nothing in page space may follow it, as the matrix isn't undone.
  const drawing = [
    ...penOf(annot),
    ROUND_CAPS,
    ...(subtype === 'Polygon' ? [...area, ...path(points), closePath()] : path(points)),
    ...(subtype === 'Line' ? ticks(points) : []),
    stroke(),
    concatTransformationMatrix(...matrix),
    ...(label ? [setFillingRgbColor(...WHITE), rectangle(-width / 2 - 3, raise - 3, width + 6, 15), fill()] : []),
    setFillingRgbColor(...color),
    ...textAt([-width / 2, raise + 1.5], font.encodeText(label), 'F1', LABEL_SIZE),
  ];
  // Setting ca replaces the fill opacity in force, so the annotation's own is multiplied in: an
  // opacity of 0.5 gives 0.06.
  const states = subtype === 'Polygon' ? { Area: { ca: AREA_OPACITY * opacityOf(annot) } } : undefined;
  setAppearance(doc, annot, drawing, { Font: { F1: font.ref }, states });
}

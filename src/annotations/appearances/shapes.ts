/** Draws rectangles, ellipses, lines and arrows from their entries. */

import {
  closePath,
  fill,
  fillAndStroke,
  type PDFDict,
  type PDFDocument,
  type PDFObject,
  type PDFOperator,
  rectangle,
  setFillingRgbColor,
  stroke,
} from '@cantoo/pdf-lib';
import { ellipsePath } from '../../pdf/drawing/appearance.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { boundingRect, growRect } from '../../pdf/geometry/rect.ts';
import { entryAt, hasName, itemsOf } from '../../pdf/objects/dict-entries.ts';
import { borderWidthOf, colorAt, innerRectOf, numbersOf, pointsOf, setEntries } from './annotation-entries.ts';
import { cloudArcWidth, cloudPath } from './clouds.ts';
import { path, penOf, ROUND_CAPS, setAppearance } from './drawing.ts';

/** The pale area inside a shape of that colour. */
export function paleColor(color: Rgb): Rgb {
  // Each part goes four fifths of the way to 1, that is to white: 0 becomes 0.8, 0.5 becomes 0.9,
  // and 1 stays.
  return color.map((part) => part + (1 - part) * 0.8) as Rgb;
}

export function drawShape(doc: PDFDocument, annot: PDFDict): void {
  const width = borderWidthOf(annot);
  const isEllipse = hasName(annot, 'Subtype', 'Circle');
  const arcWidth = isEllipse ? undefined : cloudArcWidth(annot);
  // A stroke lies half on either side of its path, hence half the border's width; a cloud adds
  // half an arc. A border of 2 with arcs of 10 gives 6.
  const [x1, y1, x2, y2] = innerRectOf(annot, (width + (arcWidth ?? 0)) / 2);
  const corners: Point[] = [
    [x1, y1],
    [x2, y1],
    [x2, y2],
    [x1, y2],
  ];
  const outline = isEllipse
    ? ellipsePath(x1, y1, x2, y2)
    : arcWidth
      ? cloudPath(corners, arcWidth)
      : [rectangle(x1, y1, x2 - x1, y2 - y1)];
  const interior = colorAt(annot, 'IC');
  // Painting uses up a path, so the outline is given once for the area and again for the border.
  // The area comes first, or it would cover the inner half of the border. At width 0 the stroke is
  // left out, because PDF draws such a line as thin as the device can.
  setAppearance(doc, annot, [
    ...penOf(annot),
    ...(interior ? [setFillingRgbColor(...interior), ...outline, fill()] : []),
    ...(width > 0 ? [...outline, stroke()] : []),
  ]);
}

export function arrowHeadLength(lineWidth: number): number {
  // Up to a line width of 2 the head stays at 8; a width of 3 gives 12.
  return Math.max(8, 4 * lineWidth);
}

/** The two strokes of an arrow that points from `from` to `tip`. */
export function arrowHead(from: Point, tip: Point, lineWidth: number): PDFOperator[] {
  // The angle looks from the tip back along the line, and each barb turns about 26 degrees away
  // from it. With the tip in the middle of the path, closing it joins the two barbs to a triangle.
  const back = Math.atan2(from[1] - tip[1], from[0] - tip[0]);
  const length = arrowHeadLength(lineWidth);
  const barb = (angle: number): Point => [tip[0] + length * Math.cos(angle), tip[1] + length * Math.sin(angle)];
  return path([barb(back - Math.PI / 7), tip, barb(back + Math.PI / 7)]);
}

/** Only arrows are drawn. */
export function lineEnding(annot: PDFDict, kind: PDFObject | undefined, from: Point, tip: Point): PDFOperator[] {
  // A missing kind becomes the text "undefined", which draws nothing.
  if (!String(kind).endsWith('Arrow')) return [];
  const head = arrowHead(from, tip, borderWidthOf(annot));
  if (String(kind).endsWith('OpenArrow')) return [...head, stroke()];
  const interior = colorAt(annot, 'IC');
  return interior
    ? [setFillingRgbColor(...interior), ...head, closePath(), fillAndStroke()]
    : [...head, closePath(), stroke()];
}

export function drawLine(doc: PDFDocument, annot: PDFDict): void {
  const [start, end] = pointsOf(numbersOf(annot, 'L'));
  if (!end) return;
  const width = borderWidthOf(annot);
  const [first, last] = itemsOf(entryAt(annot, 'LE'));
  // Other programs leave less room around a line than this head needs.
  setEntries(annot, { Rect: growRect(boundingRect([start, end]), arrowHeadLength(width)) });
  // The heads use the pen and caps set here, so they follow the line. The first ending belongs to
  // the start, so its arrow comes from the end.
  setAppearance(doc, annot, [
    ...penOf(annot),
    ROUND_CAPS,
    ...path([start, end]),
    stroke(),
    ...lineEnding(annot, first, end, start),
    ...lineEnding(annot, last, start, end),
  ]);
}

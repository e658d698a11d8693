/** Tells by its drawing whether a tick box is empty. */

import { decodePDFRawStream, type PDFRawStream } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { operandNumber } from '../../pdf/content/operands.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { boundingRect } from '../../pdf/geometry/rect.ts';

/** Letters, pictures and whatever else could be a tick without lines or areas. */
const OTHER_INK = /^(Tj|TJ|'|"|Do|sh|BI)$/;
const COLOR = /^(g|rg|k|scn?)$/;

/** Of half a box: a frame stays that far away from the middle, a tick or a cross doesn't. */
const FREE_MIDDLE = 0.5;

function distanceToLine([px, py]: Point, [ax, ay]: Point, [bx, by]: Point): number {
  const [dx, dy] = [bx - ax, by - ay];
  const along = ((px - ax) * dx + (py - ay) * dy) / (dx * dx + dy * dy || 1);
  const at = Math.min(1, Math.max(0, along));
  return Math.hypot(ax + at * dx - px, ay + at * dy - py);
}

/** As the ground of a box is, on which a tick can be seen. */
function isPale(painting: readonly ContentOp[]): boolean {
  const values = painting.findLast(({ operator }) => COLOR.test(operator))?.operands.map((one) => operandNumber(one));
  return !!values && values.every((value) => (values.length === 4 ? value < 0.4 : value > 0.6));
}

/** A frame and a ground at the most. */
export function isEmptyBox(drawing: PDFRawStream): boolean {
  const ops = parseContentOps(drawing.contents.length > 0 ? decodePDFRawStream(drawing).decode() : new Uint8Array());
  if (ops.some(({ operator }) => OTHER_INK.test(operator))) return false;
  const { shapes } = readPageScene(ops);
  const [x1, y1, x2, y2] = boundingRect(shapes.flatMap(({ points }) => points));
  const middle: Point = [(x1 + x2) / 2, (y1 + y2) / 2];
  const room = (FREE_MIDDLE * Math.min(x2 - x1, y2 - y1)) / 2;
  return shapes.every(({ points, filled, painting }) => {
    const isAside = points.every((point, at) => distanceToLine(middle, points[Math.max(0, at - 1)], point) >= room);
    return isAside && (!filled || isPale(painting));
  });
}

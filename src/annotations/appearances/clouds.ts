/** The edge of a cloud, which marks what was changed on a plan: a row of arcs around the area. */

import { appendBezierCurve, moveTo, type PDFDict, type PDFOperator } from '@cantoo/pdf-lib';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { dictAt, hasName, numberAt } from '../../pdf/objects/dict-entries.ts';

/** The width of an arc, in points for each step of intensity. */
const ARC_WIDTH = 9;
/** Of its width; with this the arc is nearly half a circle. */
const HANDLE = 0.66;
/** A huge plan with fine arcs would ask for millions. */
const MOST_ARCS = 5000;

/** How wide the arcs are; undefined for what is no cloud. */
export function cloudArcWidth(annot: PDFDict): number | undefined {
  const effect = dictAt(annot, 'BE');
  if (!hasName(effect, 'S', 'C')) return undefined;
  return ARC_WIDTH * Math.min(Math.max(numberAt(effect, 'I') ?? 1, 0.5), 4);
}

/** Closed, with arcs to the outside whichever way the corners go round. */
export function cloudPath(corners: readonly Point[], arcWidth: number): PDFOperator[] {
  const sides = corners.map((start, index) => [start, corners[(index + 1) % corners.length]] as const);
  const area = sides.reduce((sum, [[x1, y1], [x2, y2]]) => sum + x1 * y2 - x2 * y1, 0);
  const outwards = area > 0 ? 1 : -1;
  const arcs = sides.flatMap(([[x1, y1], [x2, y2]]) => {
    const count = Math.min(MOST_ARCS, Math.round(Math.hypot(x2 - x1, y2 - y1) / arcWidth) || 1);
    const [dx, dy] = [(x2 - x1) / count, (y2 - y1) / count];
    const [outX, outY] = [dy * outwards * HANDLE, -dx * outwards * HANDLE];
    return Array.from({ length: count }, (_, arc) => {
      const [x, y] = [x1 + arc * dx, y1 + arc * dy];
      return appendBezierCurve(x + outX, y + outY, x + dx + outX, y + dy + outY, x + dx, y + dy);
    });
  });
  return [moveTo(...corners[0]), ...arcs];
}

/** Text without a width of its own breaks where its page ends: nobody would see the rest. */

import type { Point } from '../../pdf/geometry/matrix.ts';
import { normalizeRect } from '../../pdf/geometry/rect.ts';

/** Points between a full line and the edge. */
const MARGIN = 4;

/** The widest line in points for text that starts here. `page` is the visible part of the page, `angle` in degrees. */
export function widestLine(page: readonly number[], [x, y]: Point, angle: number, size: number): number {
  const [x1, y1, x2, y2] = normalizeRect(page);
  const way = (at: number, step: number, low: number, high: number) =>
    Math.abs(step) < 1e-6 ? Number.POSITIVE_INFINITY : ((step > 0 ? high : low) - at) / step;
  const radians = (angle * Math.PI) / 180;
  const room = Math.min(way(x, Math.cos(radians), x1, x2), way(y, Math.sin(radians), y1, y2));
  // A letter fits everywhere. What begins beside the page has no edge to keep to.
  return room > 0 ? Math.max(room - MARGIN, size) : Number.POSITIVE_INFINITY;
}

/** How far below the first baseline the last one may lie. */
export function roomBelow(page: readonly number[], start: Point, angle: number): number {
  return widestLine(page, start, angle - 90, 0);
}

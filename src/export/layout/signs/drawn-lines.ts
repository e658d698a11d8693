/** Lines that a page draws along its text. */

import type { Box } from '../../../pdf/geometry/rect.ts';

/** In points. */
const THICKEST = 1.5;
const TOUCHING = 1;

/** A line under several words or tabs is often drawn in pieces. */
export function joinedLines(strokes: readonly Box[]): Box[] {
  const lines: Box[] = [];
  const flat = strokes.filter(({ x1, x2, y1, y2 }) => y2 - y1 < THICKEST && x2 - x1 > 2 * (y2 - y1));
  for (const stroke of flat.sort((a, b) => a.x1 - b.x1)) {
    const last = lines.find(({ x2, y1 }) => Math.abs(y1 - stroke.y1) < TOUCHING && stroke.x1 - x2 < TOUCHING);
    if (last) last.x2 = Math.max(last.x2, stroke.x2);
    else lines.push({ ...stroke });
  }
  return lines;
}

/** Those of a table meet others. */
export const meetsUpright = ({ x1, x2, y1, y2 }: Box, strokes: readonly Box[]) =>
  strokes.some(
    (other) =>
      other.y2 - other.y1 > 2 * THICKEST &&
      other.y1 < y2 + TOUCHING &&
      other.y2 > y1 - TOUCHING &&
      [x1, x2].some((end) => [other.x1, other.x2].some((side) => Math.abs(side - end) < TOUCHING)),
  );

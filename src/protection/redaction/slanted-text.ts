/** Areas for text that stands at a slant: one box around it would take its neighbours along. */

import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import type { Quad } from '../../pdf/geometry/quad.ts';
import { boundingRect, type Rect } from '../../pdf/geometry/rect.ts';

/** As a share of the box around it. */
const LEAST_FILLED = 0.85;
/** Boxes across the height of a line; their corners reach beyond its edge by a few hundredths of it. */
const ACROSS = 5;

/** One after the other around the middle: programs disagree on the order in a file. */
function cornersAround(quad: readonly number[]): Point[] {
  const corners = [0, 2, 4, 6].map((index): Point => [quad[index], quad[index + 1]]);
  const [x, y] = [0, 1].map((axis) => corners.reduce((sum, corner) => sum + corner[axis], 0) / 4);
  return corners.sort((a, b) => Math.atan2(a[1] - y, a[0] - x) - Math.atan2(b[1] - y, b[0] - x));
}

const between = (a: Point, b: Point, share: number): Point => [
  a[0] + (b[0] - a[0]) * share,
  a[1] + (b[1] - a[1]) * share,
];

export function isSlanted(quad: readonly number[]): boolean {
  const corners = cornersAround(quad);
  const [x1, y1, x2, y2] = boundingRect(corners);
  const doubled = corners.reduce((sum, [x, y], index) => {
    const [nextX, nextY] = corners[(index + 1) % 4];
    return sum + x * nextY - nextX * y;
  }, 0);
  return Math.abs(doubled) / 2 < LEAST_FILLED * (x2 - x1) * (y2 - y1);
}

/** Small upright boxes that together cover the text. */
export function slantedAreas(quad: readonly number[]): Rect[] {
  const [a, b, c, d] = cornersAround(quad);
  const [width, height] = [Math.hypot(b[0] - a[0], b[1] - a[1]), Math.hypot(d[0] - a[0], d[1] - a[1])];
  const step = Math.min(width, height) / ACROSS;
  const [columns, rows] = [width, height].map((side) => Math.max(1, Math.ceil(side / step)));
  const corner = (column: number, row: number) =>
    between(between(a, b, column / columns), between(d, c, column / columns), row / rows);
  return Array.from({ length: columns * rows }, (_, index) => {
    const [column, row] = [index % columns, Math.floor(index / columns)];
    return boundingRect([0, 1].flatMap((x) => [0, 1].map((y) => corner(column + x, row + y))));
  });
}

export function slantedOutline(quad: readonly number[]): string {
  const [first, ...others] = cornersAround(quad).map((corner) => corner.map(formatPdfNumber).join(' '));
  return [`${first} m`, ...others.map((corner) => `${corner} l`), 'h'].join(' ');
}

/** Where a text runs along the piece: its lower left corner, its size, and its angle in degrees. */
export function slantedFrame([upX, upY, , , x, y, endX, endY]: Quad) {
  const rotate = (Math.atan2(endY - y, endX - x) * 180) / Math.PI;
  return { x, y, width: Math.hypot(endX - x, endY - y), height: Math.hypot(upX - x, upY - y), rotate };
}

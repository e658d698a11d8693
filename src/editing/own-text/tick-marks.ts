/** Ticks and crosses as strokes on a page, upright as seen. */

import { LineCapStyle, type PDFPage, rgb } from '@cantoo/pdf-lib';
import { pageRotation, rotatedPlacement } from '../../pdf/drawing/page-placement.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';

type Stroke = [x1: number, y1: number, x2: number, y2: number];

/** In the unit square, from its lower left corner. */
const STROKES: Record<'check' | 'cross', Stroke[]> = {
  check: [
    [0.12, 0.52, 0.4, 0.22],
    [0.4, 0.22, 0.9, 0.84],
  ],
  cross: [
    [0.18, 0.18, 0.82, 0.82],
    [0.18, 0.82, 0.82, 0.18],
  ],
};

/** Fills the square at the rectangle's seen lower left corner. */
export function drawTickOrCross(
  page: PDFPage,
  kind: 'check' | 'cross',
  rect: readonly number[],
  [red, green, blue]: Readonly<Rgb>,
): void {
  const { x, y, width, height, rotate } = rotatedPlacement(rect, pageRotation(page));
  const side = Math.min(width, height);
  const [cos, sin] = [Math.cos((rotate * Math.PI) / 180) * side, Math.sin((rotate * Math.PI) / 180) * side];
  const point = (u: number, v: number) => ({ x: x + u * cos - v * sin, y: y + u * sin + v * cos });
  for (const [x1, y1, x2, y2] of STROKES[kind]) {
    page.drawLine({
      start: point(x1, y1),
      end: point(x2, y2),
      thickness: Math.max(1, 0.11 * side),
      color: rgb(red, green, blue),
      lineCap: LineCapStyle.Round,
    });
  }
}

/** Lines of a page's text as boxes on the screen. */

import type { PageViewport } from 'pdfjs-dist';
import type { Point } from '../../pdf/geometry/matrix.ts';
import type { Barriers } from '../../pdf/text/tables/rulings.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { pixelsPerPoint } from '../../viewer/registry.ts';
import { findEditedLines } from '../existing-text/cell-paragraph.ts';

/** Drawn from its top left corner and turned around it. Pixels. */
export interface LineBox {
  left: number;
  top: number;
  width: number;
  height: number;
  /** Radians, with the clock. */
  angle: number;
  /** The first line's text size. */
  fontPx: number;
}

type PlacedLine = Pick<TextLine, 'origin' | 'dir' | 'width' | 'size'>;
type Viewport = Pick<PageViewport, 'convertToViewportPoint' | 'scale' | 'userUnit'>;

/** Shares of the text size above and below the baseline. */
export const ABOVE = 0.98;
const BELOW = 0.28;

/** Around all the lines, in the direction of the first. */
export function linesScreenBox(
  viewport: Viewport,
  lines: readonly PlacedLine[],
  offset: { x: number; y: number } = { x: 0, y: 0 },
): LineBox {
  const [{ dir, origin, size }] = lines;
  const [ux, uy] = dir;
  const frames = lines.map((line) => {
    const [dx, dy] = [line.origin[0] - origin[0], line.origin[1] - origin[1]];
    const [along, up] = [dx * ux + dy * uy, dy * ux - dx * uy];
    return { from: along, to: along + line.width, bottom: up - BELOW * line.size, top: up + ABOVE * line.size };
  });
  const from = Math.min(...frames.map((frame) => frame.from));
  const to = Math.max(...frames.map((frame) => frame.to));
  const bottom = Math.min(...frames.map((frame) => frame.bottom));
  const top = Math.max(...frames.map((frame) => frame.top));
  const toScreen = (along: number, up: number) =>
    viewport.convertToViewportPoint(origin[0] + along * ux - up * uy, origin[1] + along * uy + up * ux);

  const [left, upper] = toScreen(from, top);
  const [right, rightUpper] = toScreen(to, top);
  const [lowerLeft, lower] = toScreen(from, bottom);
  return {
    left: left + offset.x,
    top: upper + offset.y,
    width: Math.hypot(right - left, rightUpper - upper),
    height: Math.hypot(lowerLeft - left, lower - upper),
    angle: Math.atan2(rightUpper - upper, right - left),
    fontPx: size * pixelsPerPoint(viewport),
  };
}

function isInside({ left, top, width, height, angle }: LineBox, x: number, y: number, margin: number): boolean {
  const [dx, dy] = [x - left, y - top];
  const along = dx * Math.cos(angle) + dy * Math.sin(angle);
  const down = dy * Math.cos(angle) - dx * Math.sin(angle);
  return along >= -margin && along <= width + margin && down >= -margin && down <= height + margin;
}

/** The first line at a point in pixels of the page element, with its paragraph. */
export function lineAtPoint(
  viewport: Viewport,
  lines: readonly TextLine[],
  [x, y]: Point,
  barriers?: Barriers,
): { line: TextLine; paragraph: TextLine[] } | null {
  const line = lines.find((candidate) => isInside(linesScreenBox(viewport, [candidate]), x, y, 2));
  return line ? { line, paragraph: findEditedLines(lines, line, barriers) } : null;
}

/** Mean distance of the baselines. */
export function averageLinePitch(lines: readonly PlacedLine[]): number {
  const [{ dir, origin, size }] = lines;
  if (lines.length === 1) return 1.25 * size;
  const heights = lines.map((line) => (line.origin[1] - origin[1]) * dir[0] - (line.origin[0] - origin[0]) * dir[1]);
  return (Math.max(...heights) - Math.min(...heights)) / (lines.length - 1);
}

/** How far the first line and the others stand from the left edge of them all, in points. */
export function indents(lines: readonly PlacedLine[]): [first: number, others: number] {
  const [{ dir, origin }, ...others] = lines;
  const edges = others.map((line) => (line.origin[0] - origin[0]) * dir[0] + (line.origin[1] - origin[1]) * dir[1]);
  const body = edges.length > 0 ? Math.min(...edges) : 0;
  return [Math.max(0, -body), Math.max(0, body)];
}

/** Whether the last of several lines is as full as the others. */
export function endsAtEdge(lines: readonly PlacedLine[]): boolean {
  const [{ dir, size }] = lines;
  const ends = lines.map(({ origin, width }) => origin[0] * dir[0] + origin[1] * dir[1] + width);
  return lines.length > 1 && Math.max(...ends) - ends[ends.length - 1] < 0.15 * size;
}

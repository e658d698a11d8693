/** The shape of a paragraph on the page, taken from its old lines and the changes that the user made to it. */

import type { Point } from '../../pdf/geometry/matrix.ts';
import { wrapText } from '../../pdf/text/wrap-text.ts';
import type { TextAlignment } from '../rich-text/rich-runs.ts';
import { type LineAnchor, offsetAlongLine, type RunPart } from './run-tools.ts';

/** Lengths in points. */
export interface ParagraphLayout {
  width?: number;
  /** False keeps the text in one line, however long it gets. */
  wrap?: boolean;
  /** Distance between baselines, no factor. */
  leading?: number;
  /** How far the paragraph moves on the page. */
  dx?: number;
  dy?: number;
  align?: 'left' | TextAlignment;
}

export interface ParagraphFrame {
  /** Left edge of the box on the first baseline. */
  start: Point;
  width: number;
  leading: number;
  align: TextAlignment | undefined;
  /** The text stays in one line, however long it gets. */
  isOneLine: boolean;
  /** The last line reaches the right edge too: the text goes on behind it. */
  endsAtEdge: boolean;
  /** Where a line begins, counted from 0 and from the left edge. */
  indentOf(index: number): number;
  /** How wide new lines may get; `measure` gives widths in points. */
  room(measure: (line: string) => number): number;
  /** Breaks the text into lines that fit. */
  wrap(text: string, measure: (line: string) => number): string[];
  /** Where a line begins, counted from 0, that is `width` wide. */
  lineStart(index: number, width: number): Point;
}

/** How much wider than the old lines the new ones may get; a single line has nothing to its right to respect. */
const MAX_GROWTH = 1.05;

export function sortLines(lines: readonly LineAnchor[]): LineAnchor[] {
  const [ux, uy] = lines[0].dir;
  const height = ({ origin: [x, y] }: LineAnchor) => ux * y - uy * x;
  return [...lines].sort((a, b) => height(b) - height(a));
}

/** Whether the last of several lines is as full as the others. */
export function endsAtEdge(lines: readonly LineAnchor[]): boolean {
  const ends = lines.map((line) => offsetAlongLine(line, lines[0]) + line.width);
  return lines.length > 1 && Math.max(...ends) - ends[ends.length - 1] < 0.15 * lines[0].size;
}

/** `lines` from top to bottom; `first` is what the text begins with. */
export function paragraphFrame(lines: readonly LineAnchor[], first: RunPart, layout: ParagraphLayout): ParagraphFrame {
  const [top] = lines;
  const [ux, uy] = top.dir;
  const edges = lines.map((line) => offsetAlongLine(line, top));
  const right = Math.max(...lines.map((line, index) => edges[index] + line.width));
  const align = layout.align === 'left' ? undefined : layout.align;
  const left = Math.min(...edges);
  // The first line keeps its indent; centred and right-aligned text fills the whole box.
  const isCentred = align === 'center' || align === 'right';
  const firstEdge = isCentred ? left : offsetAlongLine(first, top);
  const bodyEdge = isCentred || lines.length === 1 ? firstEdge : Math.min(...edges.slice(1));

  const width = layout.width || Math.max(right - left, 4 * top.size);
  const indentOf = (index: number) => (index === 0 ? firstEdge : bodyEdge) - left;
  // Old lines were often set closer than the font's widths say; unchanged text must not wrap anew.
  const room = (measure: (line: string) => number) => {
    if (layout.wrap === false) return Number.POSITIVE_INFINITY;
    if (layout.width) return layout.width;
    const natural = Math.max(...lines.map((line, index) => indentOf(index) + measure(line.text))) + 0.01;
    return Math.max(width, lines.length === 1 ? natural : Math.min(natural, width * MAX_GROWTH));
  };
  const bottom = lines[lines.length - 1].origin;
  const height = ux * (top.origin[1] - bottom[1]) - uy * (top.origin[0] - bottom[0]);
  const leading = layout.leading || height / (lines.length - 1) || 1.25 * top.size;
  const place = (along: number, down: number): Point => {
    const shift = along - offsetAlongLine(first, top);
    const [x, y] = first.origin;
    return [x + (layout.dx ?? 0) + ux * shift + uy * down, y + (layout.dy ?? 0) + uy * shift - ux * down];
  };

  return {
    start: place(left, 0),
    width,
    leading,
    align,
    isOneLine: layout.wrap === false,
    endsAtEdge: endsAtEdge(lines),
    indentOf,
    room,
    wrap: (text, measure) =>
      wrapText(text, (line) => indentOf(text.startsWith(line) ? 0 : 1) + measure(line), room(measure)),
    lineStart: (index, lineWidth) => {
      const slack = Math.max(0, width - lineWidth);
      const shift = align === 'center' ? slack / 2 : align === 'right' ? slack : 0;
      return place(left + indentOf(index) + shift, index * leading);
    },
  };
}

/** Lines measured along the direction in which they are read, and the rows that they make. */

import type { TextLine } from './text-lines.ts';

interface Extent {
  left: number;
  right: number;
}

/** A line measured along and across the direction it is read in, so that turned text reads like any other. */
export interface PlacedLine extends Extent {
  line: TextLine;
  /** Height of the baseline; for upright text its y. */
  baseline: number;
}

export function placeLine(line: TextLine, [ux, uy]: TextLine['dir'] = line.dir): PlacedLine {
  const [x, y] = line.origin;
  const left = ux * x + uy * y;
  return { line, left, right: left + line.width, baseline: ux * y - uy * x };
}

/** A bullet or number by itself, which some programs set in another size and a little above or below its text. */
export const LONE_MARKER = /^\s*(?:[•●▪◦‣∙·▶►▸➢➤○■□☐☑☒✓✔\uf095\uf0a7\uf0b7\uf0d8–—-]|\(?(?:\d{1,3}|[a-z])[.)]?)\s*$/;
const MARKER_REACH = { beside: 3, rise: 0.35 };

/** In sizes of the mark; browsers make it no smaller than five sixths of its text. */
const LEAST_HOST_SIZE = 1.15;

/** In points. */
const SAME_HEIGHT = 0.05;

/** Some programs lower the "2" of "CO2" by half the size of its text. */
const LOWEST_MARK = -0.55;

/** Whether a number stands exactly on the height of a text to its left, as in the last column of a table beside text. */
function isInRow(mark: PlacedLine, index: number, sorted: readonly PlacedLine[]): boolean {
  const isBeside = (other: PlacedLine | undefined) => other && Math.abs(other.baseline - mark.baseline) < SAME_HEIGHT;
  for (const step of [1, -1]) {
    for (let i = index + step; isBeside(sorted[i]); i += step) if (sorted[i].right < mark.left) return true;
  }
  return false;
}

/**
 * Footnote marks and the like get the baseline of the text they touch, so that they are read in their place. They come
 * as lines of their own, because they are smaller and raised.
 */
export function settleMarks(lines: readonly PlacedLine[]): PlacedLine[] {
  const sorted = [...lines].sort((a, b) => b.baseline - a.baseline);
  return sorted.map((mark, index) => {
    const { size, text } = mark.line;
    if (text.length > 8) return mark;
    const isMarker = LONE_MARKER.test(text) && !(/^\s*\d+\s*$/.test(text) && isInRow(mark, index, sorted));
    const isHost = (host: PlacedLine) => {
      const raised = mark.baseline - host.baseline;
      const { beside, rise } = MARKER_REACH;
      const ahead = (host.left - mark.right) / host.line.size;
      if (isMarker && ahead > 0 && ahead < beside && Math.abs(raised) < rise * host.line.size) return true;
      const gap = Math.max(mark.left - host.right, host.left - mark.right);
      return (
        host.line.size > LEAST_HOST_SIZE * size &&
        raised > LOWEST_MARK * host.line.size &&
        raised < 0.7 * host.line.size &&
        gap < 0.4 * host.line.size
      );
    };
    for (const step of [1, -1]) {
      for (let i = index + step; sorted[i] && Math.abs(sorted[i].baseline - mark.baseline) < 2 * size; i += step) {
        if (isHost(sorted[i])) return { ...mark, baseline: sorted[i].baseline };
      }
    }
    return mark;
  });
}

/** How far two lines share the same stretch of the line direction; negative when there is a gap between them. */
export function sharedWidth(a: Extent, b: Extent): number {
  return Math.min(a.right, b.right) - Math.max(a.left, b.left);
}

/** Rows from top to bottom, each from left to right; lines on nearly the same height make a row. */
export function inRows(lines: readonly PlacedLine[]): PlacedLine[][] {
  const sorted = [...lines].sort((a, b) => b.baseline - a.baseline || a.left - b.left);
  const rows: PlacedLine[][] = [];
  for (const line of sorted) {
    const row = rows.at(-1);
    if (row && row[0].baseline - line.baseline < 0.2 * Math.min(row[0].line.size, line.line.size)) row.push(line);
    else rows.push([line]);
  }
  for (const row of rows) row.sort((a, b) => a.left - b.left);
  return rows;
}

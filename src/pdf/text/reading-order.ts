/**
 * The order in which a person reads the lines of a page: top to bottom, and column by column where text stands in
 * columns. Tables and forms stay in rows: only running text on both sides of a clear gap makes columns.
 */

import type { TextLine } from './text-lines.ts';

/** A line measured along and across the direction it is read in, so that turned text reads like any other. */
export interface PlacedLine {
  line: TextLine;
  left: number;
  right: number;
  /** Height of the baseline; for upright text its y. */
  baseline: number;
}

export function placeLine(line: TextLine, [ux, uy]: TextLine['dir'] = line.dir): PlacedLine {
  const [x, y] = line.origin;
  const left = ux * x + uy * y;
  return { line, left, right: left + line.width, baseline: ux * y - uy * x };
}

/** How far two lines share the same stretch of the line direction; negative when there is a gap between them. */
export function sharedWidth(a: PlacedLine, b: PlacedLine): number {
  return Math.min(a.right, b.right) - Math.max(a.left, b.left);
}

/**
 * The lines in reading order, in one list per column or stretch between columns. All lines must have the same
 * direction. A page without columns gives one list.
 */
export function readingOrder(lines: readonly PlacedLine[]): PlacedLine[][] {
  const sorted = inRows(lines);
  const columns = findColumns(sorted);
  if (!columns) return sorted.length ? [sorted] : [];
  const { from, to, left, right } = columns;
  return [sorted.slice(0, from), left, right, sorted.slice(to)].flatMap(readingOrder);
}

/** Top to bottom, and left to right among lines that stand on nearly the same height. */
function inRows(lines: readonly PlacedLine[]): PlacedLine[] {
  const sorted = [...lines].sort((a, b) => b.baseline - a.baseline || a.left - b.left);
  const rows: PlacedLine[][] = [];
  for (const line of sorted) {
    const row = rows.at(-1);
    if (row && row[0].baseline - line.baseline < 0.2 * Math.min(row[0].line.size, line.line.size)) row.push(line);
    else rows.push([line]);
  }
  return rows.flatMap((row) => row.sort((a, b) => a.left - b.left));
}

interface Columns {
  /** The stretch of the sorted lines that stands in columns; `to` is exclusive. */
  from: number;
  to: number;
  left: PlacedLine[];
  right: PlacedLine[];
}

/** The longest stretch of neighbouring lines with a gap running through it. */
function findColumns(sorted: readonly PlacedLine[]): Columns | null {
  let best: Columns | null = null;
  for (const x of gapCentres(sorted)) {
    let from = 0;
    for (let i = 0; i <= sorted.length; i++) {
      const crossed = i < sorted.length && sorted[i].left < x && sorted[i].right > x;
      if (i < sorted.length && !crossed && !(i > from && farApart(sorted[i - 1], sorted[i]))) continue;
      if (i - from > (best ? best.to - best.from : 0)) {
        const columns = columnsBetween(sorted, from, i, x);
        if (columns && (!best || columns.to - columns.from > best.to - best.from)) best = columns;
      }
      from = crossed ? i + 1 : i;
    }
  }
  return best;
}

/** The middles of the gaps between lines that stand beside each other. */
function gapCentres(sorted: readonly PlacedLine[]): Set<number> {
  const centres = new Set<number>();
  sorted.forEach((line, index) => {
    let next: PlacedLine | undefined;
    for (const step of [-1, 1]) {
      for (let i = index + step; i >= 0 && i < sorted.length; i += step) {
        const other = sorted[i];
        if (Math.abs(other.baseline - line.baseline) >= 0.8 * line.line.size) break;
        if (other.left >= line.right && (!next || other.left < next.left)) next = other;
      }
    }
    if (next && next.left - line.right >= 0.8 * line.line.size) centres.add(Math.round((line.right + next.left) / 2));
  });
  return centres;
}

function farApart(upper: PlacedLine, lower: PlacedLine): boolean {
  return upper.baseline - lower.baseline > 3.5 * Math.max(upper.line.size, lower.line.size);
}

function columnsBetween(sorted: readonly PlacedLine[], from: number, to: number, x: number): Columns | null {
  const isLeft = (line: PlacedLine) => line.right <= x;
  // Where only one side has text, it belongs to the columns as long as it goes on line by line.
  const start = from + loneLines(sorted.slice(from, to), isLeft);
  const end = to - loneLines(sorted.slice(start, to).reverse(), isLeft);
  const left = sorted.slice(start, end).filter(isLeft);
  const right = sorted.slice(start, end).filter((line) => !isLeft(line));
  if (Math.min(left.length, right.length) < 2 || Math.max(left.length, right.length) < 3) return null;
  const gap = Math.min(...right.map((line) => line.left)) - Math.max(...left.map((line) => line.right));
  if (gap < 0.8 * median(left.map((line) => line.line.size))) return null;
  return isRunningText(left) && isRunningText(right) ? { from: start, to: end, left, right } : null;
}

/** How many lines at the start of the list have nothing beside them and are set apart from the columns. */
function loneLines(lines: readonly PlacedLine[], isLeft: (line: PlacedLine) => boolean): number {
  const column = lines.filter((line) => isLeft(line) === isLeft(lines[0]));
  const alone = lines.findIndex((line) => isLeft(line) !== isLeft(lines[0]));
  if (alone < 0) return lines.length;
  for (let i = Math.min(alone, column.length - 1); i > 0; i--) {
    const distance = Math.abs(column[i - 1].baseline - column[i].baseline);
    if (distance > 2.5 * Math.max(column[i - 1].line.size, column[i].line.size)) return i;
  }
  return 0;
}

/** Whether most lines hold several words and fill their column, unlike the cells of a table or the labels of a form. */
function isRunningText(lines: readonly PlacedLine[]): boolean {
  const width = Math.max(...lines.map((line) => line.right)) - Math.min(...lines.map((line) => line.left));
  const words = lines.map((line) => line.line.text.match(/\p{L}{2,}/gu)?.length ?? 0);
  return median(words) >= 2 && median(lines.map((line) => line.right - line.left)) >= 0.5 * width;
}

/** The upper middle for an even count, 0 for none. */
export function median(numbers: readonly number[]): number {
  return [...numbers].sort((a, b) => a - b)[Math.floor(numbers.length / 2)] ?? 0;
}

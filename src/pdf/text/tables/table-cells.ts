/** The cells between a page's ruling lines: around a point, all of them, the next one, and where text sits in one. */

import type { Box } from '../../geometry/rect.ts';
import type { Barriers, RulingLine, Rulings } from './rulings.ts';

/** A line may fall this much short of a point and still bound a cell there. */
const RULE_OVERLAP_TOLERANCE = 1;
/** More crossings than this are a drawing, not a table. */
const MOST_CROSSINGS = 1_000_000;
/** In points; a taller cell is none to fill in. Those of tables hold texts of any length. */
export const TALLEST_FIELD = 160;
/** Of the page's width: whatever is wider frames a part of the page, apart from low rows of a form. */
const WIDEST_CELL = 0.9;
/** In points. */
export const TALLEST_WIDE_FIELD = 48;

export function cellAt(rulings: Rulings, x: number, y: number): Box | null {
  const lines = sortLines(rulings);
  const [x1, x2] = around(positionsAt(lines.vertical, y), x);
  const [y1, y2] = around(positionsAt(lines.horizontal, x), y);
  const cell = cellBetween([x1, x2], [y1, y2], rulings.width, TALLEST_FIELD, TALLEST_WIDE_FIELD);
  return cell && isEnclosed(cell, lines) ? cell : null;
}

/** All cells of the page up to a height, column by column from the left, each from the bottom. */
export function gridCells(rulings: Rulings, tallest = TALLEST_FIELD, tallestWide = 0): Box[] {
  const lines = sortLines(rulings);
  const xs = middles(lines.vertical);
  const ys = middles(lines.horizontal);
  if (xs.length * ys.length > MOST_CROSSINGS) return [];
  const verticals = ys.map((y) => new Surroundings(positionsAt(lines.vertical, y)));
  const cells: Box[] = [];
  const isKnown = seenBoxes();
  for (const x of xs) {
    const horizontals = new Surroundings(positionsAt(lines.horizontal, x));
    let last: Box | null = null;
    ys.forEach((y, row) => {
      horizontals.moveTo(y);
      const { before: y1, after: y2 } = horizontals;
      // Most places of a drawing end here.
      if (y1 === undefined || y2 === undefined || !isRowHeight(y2 - y1, tallest)) return;
      verticals[row].moveTo(x);
      const { before: x1, after: x2 } = verticals[row];
      if (last && last.x1 === x1 && last.x2 === x2 && last.y1 === y1 && last.y2 === y2) return;
      const cell = cellBetween([x1, x2], [y1, y2], rulings.width, tallest, tallestWide);
      if (!cell) return;
      last = cell;
      if (!isKnown(cell) && isEnclosed(cell, lines)) cells.push(cell);
    });
  }
  return cells;
}

/** Says of each box if one in the same place, to a point, was asked for before. Numbers, as a drawing has 100,000. */
function seenBoxes(): (box: Box) => boolean {
  const rowsOfColumns = new Map<number, Set<number>>();
  const pair = (from: number, to: number) => Math.round(from) * 2 ** 24 + Math.round(to);
  return ({ x1, y1, x2, y2 }) => {
    const column = pair(x1, x2);
    const row = pair(y1, y2);
    const rows = rowsOfColumns.get(column) ?? new Set();
    if (rows.has(row)) return true;
    rowsOfColumns.set(column, rows.add(row));
    return false;
  };
}

export type CellDirection = 'down' | 'up' | 'left' | 'right';

/** The neighbouring cell. "right" goes on to the first cell of the next row where a row ends. */
export function nextCell(rulings: Rulings, cell: Box, direction: CellDirection): Box | null {
  const [x, y] = [(cell.x1 + cell.x2) / 2, (cell.y1 + cell.y2) / 2];
  if (direction === 'down') return cellAt(rulings, x, cell.y1 - 2);
  if (direction === 'up') return cellAt(rulings, x, cell.y2 + 2);
  if (direction === 'left') return cellAt(rulings, cell.x1 - 2, y);
  const right = cellAt(rulings, cell.x2 + 2, y);
  if (right) return right;
  let first = cell;
  for (let steps = 0; steps < 50; steps++) {
    const left = cellAt(rulings, first.x1 - 2, y);
    if (!left) break;
    first = left;
  }
  // The middle of a wide cell can lie over the second one of the next row.
  return cellAt(rulings, first.x1 + 2, first.y1 - 2);
}

/** Where text of a size starts in a cell, vertically centred; smaller when the cell is too low for it. */
export function placeInCell(cell: Box, size: number): { x: number; y: number; size: number } {
  const height = cell.y2 - cell.y1;
  const fitting = Math.min(size, (height - 2) / 1.1);
  return {
    x: cell.x1 + Math.min(4, 0.08 * (cell.x2 - cell.x1)),
    y: cell.y1 + (height - 0.7 * fitting) / 2,
    size: Math.max(4, Math.round(fitting * 2) / 2),
  };
}

/** The positions of all lines that pass a place, in the order of the lines. */
function positionsAt(sorted: readonly RulingLine[], place: number): number[] {
  const positions: number[] = [];
  for (const { at, from, to } of sorted) {
    if (from - RULE_OVERLAP_TOLERANCE <= place && place <= to + RULE_OVERLAP_TOLERANCE) positions.push(at);
  }
  return positions;
}

const isRowHeight = (height: number, tallest: number) => height >= 6 && height <= tallest;

function cellBetween(
  [x1, x2]: readonly (number | undefined)[],
  [y1, y2]: readonly (number | undefined)[],
  pageWidth: number,
  tallest: number,
  tallestWide: number,
): Box | null {
  if (x1 === undefined || x2 === undefined || y1 === undefined || y2 === undefined) return null;
  const width = x2 - x1;
  const limit = width > WIDEST_CELL * pageWidth ? tallestWide : tallest;
  return width < 8 || !isRowHeight(y2 - y1, limit) ? null : { x1, y1, x2, y2 };
}

/** The nearest positions before and after a place that only moves forward, from an ascending list. */
class Surroundings {
  before: number | undefined;
  after: number | undefined;
  private passed = 0;
  private readonly positions: readonly number[];

  constructor(positions: readonly number[]) {
    this.positions = positions;
  }

  moveTo(place: number): void {
    const { positions } = this;
    while (this.passed < positions.length && positions[this.passed] < place) this.before = positions[this.passed++];
    let next = this.passed;
    while (next < positions.length && positions[next] === place) next++;
    this.after = next < positions.length ? positions[next] : undefined;
  }
}

function sortLines({ horizontal, vertical }: Barriers): Barriers {
  const byPosition = (a: RulingLine, b: RulingLine) => a.at - b.at;
  return { horizontal: [...horizontal].sort(byPosition), vertical: [...vertical].sort(byPosition) };
}

/**
 * Whether lines run along the greater part of all four sides. Two tick boxes with a line far above and below them also
 * stand around a place, but make no cell.
 */
function isEnclosed({ x1, y1, x2, y2 }: Box, { horizontal, vertical }: Barriers): boolean {
  return (
    runsAlong(vertical, x1, y1, y2) &&
    runsAlong(vertical, x2, y1, y2) &&
    runsAlong(horizontal, y1, x1, x2) &&
    runsAlong(horizontal, y2, x1, x2)
  );
}

function runsAlong(sorted: readonly RulingLine[], at: number, from: number, to: number): boolean {
  const first = lowerBound(sorted, (line) => line.at >= at - RULE_OVERLAP_TOLERANCE);
  const pieces: RulingLine[] = [];
  let length = 0;
  for (let i = first; i < sorted.length && sorted[i].at <= at + RULE_OVERLAP_TOLERANCE; i++) {
    const line = sorted[i];
    if (line.to <= from || line.from >= to) continue;
    pieces.push(line);
    length += line.to - line.from;
  }
  const enough = 0.6 * (to - from);
  if (length <= enough) return false;
  let covered = 0;
  let end = from;
  for (const piece of pieces.sort((a, b) => a.from - b.from)) {
    const next = Math.min(piece.to, to);
    covered += Math.max(0, next - Math.max(piece.from, end));
    end = Math.max(end, next);
  }
  return covered > enough;
}

/** The nearest position before and after a place, from an ascending list. */
function around(positions: readonly number[], place: number): [number | undefined, number | undefined] {
  return [
    positions[lowerBound(positions, (at) => at >= place) - 1],
    positions[lowerBound(positions, (at) => at > place)],
  ];
}

/** The first index at which a test that stays true once it is true holds. */
function lowerBound<Item>(positions: readonly Item[], test: (item: Item) => boolean): number {
  let low = 0;
  let high = positions.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (test(positions[middle])) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** The middles between neighbouring lines; lines within a point of each other count as one. */
function middles(lines: readonly RulingLine[]): number[] {
  const sorted = lines.map(({ at }) => at).sort((a, b) => a - b);
  const positions = sorted.filter((at, index) => index === 0 || at - sorted[index - 1] > 1);
  return positions.slice(1).map((at, index) => (at + positions[index]) / 2);
}

/** The tables that cells make: those that touch each other, or nearly so. */
export function groupCells(cells: readonly Box[], tolerance: number): Box[][] {
  const left = new Set(cells);
  const touches = (a: Box, b: Box) =>
    a.x1 <= b.x2 + tolerance && b.x1 <= a.x2 + tolerance && a.y1 <= b.y2 + tolerance && b.y1 <= a.y2 + tolerance;
  return cells.flatMap((first) => {
    if (!left.delete(first)) return [];
    const table = [first];
    // Grows while it is walked.
    for (const cell of table) {
      for (const other of left) if (touches(cell, other) && left.delete(other)) table.push(other);
    }
    return [table];
  });
}

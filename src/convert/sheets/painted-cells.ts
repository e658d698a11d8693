/** Planners show by nothing but the colours of empty cells who is away when. Those of a header or of every other row only decorate. */

import type { Gaps } from '../gaps.ts';
import type { MergedArea } from './merged-cells.ts';

/** Rows that are coloured alike say the same. */
const MOST_DECORATION = 3;
/** Enough to tell a planner. */
const ROWS_READ = 500;

export class PaintedCells {
  private readonly rows = new Map<number, { colors: string; hasEmpty: boolean }>();

  /** Of merged cells only the first counts. */
  constructor(private readonly merged: readonly MergedArea[] = []) {}

  /** `color` is whatever tells one from another. */
  add(row: number, column: number, color: string | number, isEmpty: boolean): void {
    if (!this.rows.has(row) && this.rows.size >= ROWS_READ) return;
    if (isEmpty && this.isCovered(row, column)) return;
    const { colors, hasEmpty } = this.rows.get(row) ?? { colors: '', hasEmpty: false };
    this.rows.set(row, { colors: `${colors} ${column}:${color}`, hasEmpty: hasEmpty || isEmpty });
  }

  noteIn(gaps: Gaps): void {
    const kinds = Array.from(this.rows.values()).flatMap(({ colors, hasEmpty }) => (hasEmpty ? [colors] : []));
    if (new Set(kinds).size > MOST_DECORATION) gaps.note('Farben leerer Zellen', 'nicht umgewandelt');
  }

  private isCovered(row: number, column: number): boolean {
    return this.merged.some(
      ({ left, top, right, bottom }) =>
        column >= left && column <= right && row >= top && row <= bottom && (column > left || row > top),
    );
  }
}

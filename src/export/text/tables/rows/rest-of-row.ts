/** The lines below the names of the columns that go on with the last row of the page before. */

import type { Column } from '../table-columns.ts';
import { type TableLine, textsByColumn } from './table-rows.ts';

/** Of those that take several lines: they show that rows begin with their first column. */
const FEWEST_ROWS = 2;

/**
 * The rows with these lines as one of their own, where they would stand above the first text of the row that follows. No
 * other row may begin so.
 */
export function partRestOfRow(groups: readonly TableLine[][], columns: readonly Column[]): TableLine[][] {
  const [first, ...others] = groups;
  const holdsFirst = (line: TableLine) => textsByColumn(line, columns).has(0);
  const start = first?.findIndex(holdsFirst) ?? 0;
  const isWrapped = (group: readonly TableLine[]) => group.length > 1 && !group.slice(1).some(holdsFirst);
  const areRest =
    start > 0 && others.every(([line]) => holdsFirst(line)) && others.filter(isWrapped).length >= FEWEST_ROWS;
  return areRest ? [first.slice(0, start), first.slice(start), ...others] : [...groups];
}

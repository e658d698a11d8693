/** Rows as tall as their text, which in minutes and plans can fill half a page. */

import type { Box } from '../../geometry/rect.ts';
import type { PageTextItem } from '../page-text-items.ts';
import { fillRuledTables, findRuledTables, type RuledTable, tablesWithHiddenRows } from './ruled-tables.ts';
import type { Rulings } from './rulings.ts';
import { TALLEST_FIELD } from './table-cells.ts';

/** Of its height; what a text fills less of is a box to write in, or part of a drawing. */
const LEAST_FILLED = 0.5;
/** In text sizes, from one baseline to the next. */
const LARGEST_SPACING = 2.2;

/** The baselines of a column's texts in a row, from top to bottom. */
type Lines = { baseline: number; size: number }[];

/** Whether the texts are those of one row: its first doesn't go on further down, as the names of several would. */
function isOneRow(columns: readonly Lines[], height: number): boolean {
  const filled = columns.filter(Boolean).map((lines) => lines.sort((a, b) => b.baseline - a.baseline));
  const heights = filled.map((lines) => lines[0].baseline - lines[lines.length - 1].baseline);
  const goesOn = filled[0]?.every(
    ({ baseline, size }, index, lines) => index === 0 || lines[index - 1].baseline - baseline < LARGEST_SPACING * size,
  );
  return goesOn && Math.max(...heights) > LEAST_FILLED * height;
}

const isInside = (inner: Box, outer: RuledTable) =>
  outer.placed.some(
    ({ x1, y1, x2, y2 }) => inner.x1 > x1 - 1 && inner.x2 < x2 + 1 && inner.y1 > y1 - 1 && inner.y2 < y2 + 1,
  );

/** The tables between a page's lines, also those with rows that only a long text makes taller than any field. */
export function findTablesOfText(rulings: Rulings, items: readonly PageTextItem[]): RuledTable[] {
  const usual = findRuledTables(rulings);
  const isTall = ({ y1, y2 }: Box) => y2 - y1 > TALLEST_FIELD;
  const tall = findRuledTables(rulings, Number.POSITIVE_INFINITY).filter(({ placed }) => placed.some(isTall));
  if (tall.length === 0) return usual;
  const places = fillRuledTables(tall, items);
  const hidden = tablesWithHiddenRows(places);
  const whole = tall.filter((table, index) => {
    const rows = new Map<number, Lines[]>();
    for (const [{ str, transform, height }, place] of places) {
      if (place.table !== index || !str.trim()) continue;
      const columns = rows.get(place.row) ?? [];
      rows.set(place.row, columns);
      columns[place.col] = [...(columns[place.col] ?? []), { baseline: transform[5], size: height }];
    }
    const isText = (cell: RuledTable['placed'][number]) =>
      !isTall(cell) || isOneRow(rows.get(cell.row) ?? [], cell.y2 - cell.y1);
    return !hidden.has(index) && table.placed.every(isText);
  });
  const emptied = whole.map((table) => ({ ...table, cells: table.cells.map((row) => row.map(() => '')) }));
  return [...usual.filter(({ placed }) => !whole.some((table) => isInside(placed[0], table))), ...emptied];
}

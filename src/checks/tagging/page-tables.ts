/** All tables of a page: those drawn with lines, and those that only their text shows. */

import type { TextRun } from '../../pdf/content/text-runs.ts';
import type { PageBlocks } from '../../pdf/text/page-blocks.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { partOpenCells } from '../../pdf/text/tables/open-cells.ts';
import {
  divideHiddenRows,
  fillRuledTables,
  findRuledCell,
  type RuledTable,
  tablesWithHiddenRows,
} from '../../pdf/text/tables/ruled-tables.ts';
import { findTableCell, type TableCellRef, type TextTable } from '../../pdf/text/tables/text-tables.ts';
import { closeCells } from './close-cells.ts';
import { findDataTables } from './data-tables.ts';
import type { JoinedRows } from './parted-blocks.ts';

interface PageTables {
  tables: TextTable[];
  listItems: TextTable['rows'];
  joined: readonly JoinedRows[];
  cellOf(run: TextRun): TableCellRef | null;
}

/**
 * Whether the text can be told apart by its cells. Some programs write a whole row, or a number and its heading, in one
 * go; and the pieces of a formula fill only a few of the cells they seem to have.
 */
function isFilled({ rows, columns, placed }: TextTable, cells: readonly TableCellRef[]): boolean {
  const filled = rows.map((_, row) => new Set(cells.filter((cell) => cell.row === row).map(({ col }) => col)).size);
  const sum = filled.reduce((total, count) => total + count, 0);
  const size = placed?.length ?? rows.length * columns.length;
  return filled.filter((count) => count > 1).length >= 0.5 * rows.length && sum >= 0.5 * size;
}

export function findPageTables(
  runs: readonly TextRun[],
  items: readonly PageTextItem[],
  text: PageBlocks,
  lined: readonly RuledTable[],
): PageTables {
  // Where the page was turned after it was written, its rows would be taken for columns.
  const drawn = text.stretches.some(({ lines }) => lines.some(({ line }) => line.dir[0] < 0.9))
    ? []
    : lined.map((table) => partOpenCells(table, items, runs));
  const onlyFilled = <Table extends TextTable>(
    tables: readonly Table[],
    find: (run: TextRun, tables: readonly Table[]) => TableCellRef | null,
  ): Table[] => {
    const cells = tables.length > 0 ? runs.flatMap((run) => find(run, tables) ?? []) : [];
    return tables.filter((table, index) =>
      isFilled(
        table,
        cells.filter((cell) => cell.table === index),
      ),
    );
  };
  const inside = fillRuledTables(drawn, items);
  const withHiddenRows = tablesWithHiddenRows(inside);
  const whole = drawn.map((table, index) =>
    withHiddenRows.has(index) ? divideHiddenRows(table, index, inside) : table,
  );
  const known = whole.filter((table) => table !== undefined);
  fillRuledTables(
    known.filter((table) => !drawn.includes(table)),
    items,
  );
  const ruled = onlyFilled(known, findRuledCell);
  const isBeside = (item: PageTextItem) => {
    const table = whole[inside.get(item)?.table ?? -1];
    return !table || !ruled.includes(table);
  };
  const data = findDataTables(items, text, isBeside, closeCells(runs));
  const loose = onlyFilled(data.tables, findTableCell);
  return {
    tables: [...ruled, ...loose],
    listItems: data.items,
    joined: data.joined,
    cellOf(run) {
      const cell = findTableCell(run, loose);
      return findRuledCell(run, ruled) ?? (cell && { ...cell, table: ruled.length + cell.table });
    },
  };
}

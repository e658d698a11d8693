/** Tables drawn with lines around every cell. What stands in a cell is one text, however many lines it takes. */

import { median } from '../../../formats/arithmetic.ts';
import { joinBlockLines } from '../../../pdf/text/page-blocks.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { standInLines } from '../../../pdf/text/panels.ts';
import { type PlacedLine, placeLine } from '../../../pdf/text/placed-lines.ts';
import { readingOrder } from '../../../pdf/text/reading-order.ts';
import { partOpenCells } from '../../../pdf/text/tables/open-cells.ts';
import { fillRuledTables, type RuledTable, tablesWithHiddenRows } from '../../../pdf/text/tables/ruled-tables.ts';
import type { Rulings } from '../../../pdf/text/tables/rulings.ts';
import { findTablesOfText } from '../../../pdf/text/tables/tall-rows.ts';
import { hasHeaderRow } from '../../../pdf/text/tables/text-tables.ts';
import { groupTextLines } from '../../../pdf/text/text-lines.ts';
import { type FlowPart, type FlowPiece, type FlowRow, type RowSource, rowsOf } from '../flow-rows.ts';
import type { FlowTable, MergedCell } from '../flow-text.ts';
import { cellLines } from './cells/broken-words.ts';
import { isNumeric } from './cells/numeric-text.ts';
import { namesAboveGrid } from './header/names-above-grid.ts';
import { isScale } from './header/names-or-values.ts';
import { totalsBelowGrid } from './rows/totals-below-grid.ts';

/** What is put in reading order as a whole. */
export interface PlacedBlock {
  parts: FlowPart[];
  /** Stand in for it. */
  lines: PlacedLine[];
  /** Where it ends, if rows can go on beside it. */
  bottom?: number;
}

/** Fewer texts than this share of its cells: a form, or a drawing. */
const SMALLEST_FILLED_SHARE = 0.4;

const FEWEST_ROWS_TO_FILL = 4;
/** As in the days of a week above those of the month. */
const MOST_NAME_ROWS = 2;

/**
 * Whether a grid is a list that is still to be filled in, as one of temperatures or holidays: each row begins with its
 * date or name, if it doesn't name the other columns. Those names may stand on the page before.
 */
function isListToFill({ placed, columns }: RuledTable, rowsIn: readonly (readonly (readonly FlowRow[])[])[]): boolean {
  return (
    columns.length > 2 &&
    rowsIn.length >= FEWEST_ROWS_TO_FILL &&
    placed.length === rowsIn.length * columns.length &&
    rowsIn.every(([first, ...others], row) => {
      const isNames = row < MOST_NAME_ROWS && others.every(({ length }) => length > 0);
      return first.length > 0 || isNames;
    })
  );
}

/** Of the cells; fewer may well hold a number beside its name. */
const LARGEST_PARTED_SHARE = 0.15;
const FEWEST_PARTED_ROWS = 3;

/** Numbers beside other texts stand in columns without lines of their own; "€  500" doesn't. */
const isParted = ({ pieces }: FlowRow) =>
  pieces.length > 1 && !pieces.some(({ text }) => /^[€$£]$/.test(text)) && pieces.some(({ text }) => isNumeric(text));

/** Whether a cell only holds names with amounts that end below each other, as the rows below a drawn header do. */
const isOfRows = (rows: readonly FlowRow[]) =>
  rows.length > 1 &&
  rows.every(
    (row) =>
      isParted(row) && isNumeric(row.pieces[row.pieces.length - 1].text) && Math.abs(row.right - rows[0].right) < 1,
  );

function holdsColumns(cells: readonly (readonly FlowRow[])[]): boolean {
  const parted = cells.map((rows) => rows.filter(isParted).length).filter((count) => count > 0);
  const isOften = parted.length > 1 && parted.length > LARGEST_PARTED_SHARE * cells.length;
  return isOften || parted.some((count) => count >= FEWEST_PARTED_ROWS) || cells.some(isOfRows);
}

/** Whether most cells beside each other hold several columns of numbers: their lines were left out in some rows. */
function holdsColumnsBeside(row: readonly (readonly FlowRow[])[]): boolean {
  const filled = row.filter(({ length }) => length > 0);
  const areNumbers = ({ pieces }: FlowRow) => pieces.length > 1 && pieces.every(({ text }) => isNumeric(text));
  const parted = filled.filter((rows) => rows.length > 1 && rows.some(areNumbers)).length;
  return parted > 1 && parted >= 0.5 * filled.length;
}

/**
 * Whether a cell over several columns holds the names of each, below that of their group: the lines between them were left
 * out in the header.
 */
function holdsNamesOfColumns({ placed, columns }: RuledTable, rowsIn: readonly (readonly (readonly FlowRow[])[])[]) {
  return placed.some(({ row, col, cols }) => {
    const lines = rowsIn[row][col];
    const names = lines.at(-1)?.pieces ?? [];
    const isInOwn = ({ left, right }: FlowPiece, index: number) =>
      left > columns[col + index][0] - 1 && right < columns[col + index][1] + 1;
    return row === 0 && cols > 1 && lines.length > 1 && names.length === cols && names.every(isInOwn);
  });
}

/** Where its lines go on below, the grid is only the header of a table whose rows have none between them. */
function goesOnBelow({ columns }: RuledTable, bottom: number, { vertical }: Rulings): boolean {
  const inner = columns.slice(1).map(([left]) => left);
  const isCrossed = (x: number) =>
    vertical.some(({ at, from, to }) => Math.abs(at - x) < 3 && from < bottom - 5 && to > bottom - 5);
  return inner.filter(isCrossed).length > 0.5 * inner.length;
}

/** In text sizes. */
const NEAREST_ROW = 2.5;
const FEWEST_HEADED = 3;

/** Names in boxes, with numbers below that have no lines between them: the grid is the header of their table. */
function headsNumbers(
  { columns }: RuledTable,
  bottom: number,
  inGrid: readonly FlowRow[],
  items: readonly PageTextItem[],
): boolean {
  const isValue = ({ text }: FlowPiece) => isNumeric(text) && !/^\d{1,4}$/.test(text) && !isScale(text);
  if (inGrid.some(({ pieces }) => pieces.some(isValue))) return false;
  const headed = columns.slice(1).filter(([left, right]) =>
    items.some(({ str, transform: [, , c, d, x, y], width }) => {
      const isBelow = y < bottom && y > bottom - NEAREST_ROW * Math.hypot(c, d);
      return isBelow && x > left - 2 && x + width < right + 2 && isNumeric(str.trim());
    }),
  );
  return headed.length >= Math.min(FEWEST_HEADED, columns.length - 1);
}

/** With cents. */
const AMOUNT = /\d[.,]\d\d(?!\d)/;

/** Without the rows that hold nothing. */
function tableOf(cells: readonly string[][], placed: RuledTable['placed'], isBold: boolean): FlowTable {
  const kept = cells.flatMap((row, index) => (row.some(Boolean) ? index : []));
  const rows = kept.map((index) => cells[index]);
  const merged = placed.flatMap((cell): MergedCell[] => {
    const own = kept.filter((index) => index >= cell.row && index < cell.row + cell.rows);
    if (own.length * cell.cols < 2) return [];
    return [{ row: kept.indexOf(own[0]), column: cell.col, rows: own.length, columns: cell.cols }];
  });
  const ofTop = merged.filter(({ row }) => row === 0);
  const names = rows[0].map((text, column) => {
    const cell = ofTop.find((other) => column >= other.column && column < other.column + other.columns);
    return cell ? rows[0][cell.column] : text;
  });
  const height = Math.max(1, ...ofTop.map((cell) => cell.rows));
  const isHeader = height < rows.length && (isBold || hasHeaderRow([names, ...rows.slice(height)]));
  return { kind: 'table', rows, headerRows: isHeader ? height : 0, merged };
}

export function findGridTables(source: RowSource & { rulings: Rulings }): {
  tables: PlacedBlock[];
  inside: ReadonlySet<PageTextItem>;
  /** Lines around texts that make no table of their own; they may be the names of one. */
  boxes: RuledTable[];
} {
  const { items, rulings, boldFonts } = source;
  const ruled = findTablesOfText(rulings, items).map((table) => partOpenCells(table, items));
  const places = fillRuledTables(ruled, items);
  const hidden = tablesWithHiddenRows(places);
  const inside = new Set<PageTextItem>();
  const boxes: RuledTable[] = [];
  const tables = ruled.flatMap((table, index): PlacedBlock[] => {
    const own = [...places].filter(([, place]) => place.table === index);
    const rowsIn = table.cells.map((cells, row) =>
      cells.map((_, column) => {
        const texts = own.filter(([, place]) => place.row === row && place.col === column).map(([item]) => item);
        const lines = groupTextLines(texts).map((line) => placeLine(line));
        return rowsOf(
          readingOrder(lines).flatMap((stretch) => stretch.lines),
          { ...source, items: texts },
        );
      }),
    );
    const filled = rowsIn.flat().filter((rows) => rows.length > 0);
    const bottom = Math.min(...table.placed.map(({ y1 }) => y1));
    const isTable =
      !hidden.has(index) &&
      !goesOnBelow(table, bottom, rulings) &&
      !headsNumbers(table, bottom, filled.flat(), items) &&
      (filled.length >= Math.max(2, SMALLEST_FILLED_SHARE * table.placed.length) || isListToFill(table, rowsIn)) &&
      !holdsColumns(filled) &&
      !holdsNamesOfColumns(table, rowsIn) &&
      !rowsIn.some(holdsColumnsBeside);
    if (!isTable) {
      boxes.push(table);
      return [];
    }
    for (const [item] of own) inside.add(item);
    const free = items.filter((item) => !places.has(item));
    const totals = totalsBelowGrid(
      table,
      own.map(([item]) => item),
      free,
    );
    for (const item of totals.items) inside.add(item);
    const cells = [...cellLines(table, rowsIn, items).map((row) => row.map(joinBlockLines)), ...totals.rows];
    const size = median(filled.flat().map((row) => row.size)) ?? 10;
    // The names of the columns can be left out as a header of the page; the row below them is none.
    const top = rowsIn.find((row) => row.some(({ length }) => length > 0))!;
    const isBold = top.flat().every(({ pieces }) => pieces.every(({ bold }) => bold));
    const { columns, rows } = table;
    const area = { x1: columns[0][0], y1: bottom, x2: columns.at(-1)![1], y2: rows[0].y };
    // Beside an amount there can be texts, as in "Strom | 210,00 € | nach Verbrauch"; a year may be a name itself.
    const isOfNumbers =
      cells[0].slice(1).every((text) => isNumeric(text)) ||
      (!isBold && cells[0].some((text) => isNumeric(text) && AMOUNT.test(text)));
    const above = namesAboveGrid(table, free);
    const isSetApart = !isBold && above?.items.every((item) => item.heavy || boldFonts.has(item.fontName));
    const names = (isOfNumbers || isSetApart) && above;
    if (!names) return [{ parts: [tableOf(cells, table.placed, isBold)], lines: standInLines(area, size) }];
    for (const item of names.items) inside.add(item);
    const placed = table.placed.map((cell) => ({ ...cell, row: cell.row + 1 }));
    return [
      { parts: [tableOf([names.lines.map(joinBlockLines), ...cells], placed, true)], lines: standInLines(area, size) },
    ];
  });
  return { tables, inside, boxes };
}

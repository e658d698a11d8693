/** Rows that the end of a page cuts through, such as a booking whose purpose takes several lines. */

import { joinBlockLines } from '../../../pdf/text/page-blocks.ts';
import { type FlowPage, type FlowPart, type FlowRow, isRow } from '../flow-rows.ts';
import type { FlowTable } from '../flow-text.ts';
import { isNumeric } from './cells/numeric-text.ts';

/** Headers and footers that can stand between a table and the edge of its page, and the head of a statement. */
const MOST_EDGE_ROWS = 6;

export const filledIn = (row: readonly string[]) => row.flatMap((text, column) => (text ? column : []));

const isText = (text: string) => text !== '' && !isNumeric(text);

/**
 * The row of `table` that only goes on with texts of the last row of the one before it: on its page, it comes first below
 * the repeated names of the columns. `undefined` where such rows stand within the tables too.
 */
function restOf(before: FlowTable, table: FlowTable): number | undefined {
  const last = before.rows[before.rows.length - 1];
  // Where rows begin above their first text, it belongs to the next one.
  if (table.rows[0].length !== last.length || before.beginsAbove) return undefined;
  const isNew = (row: readonly string[], index: number) =>
    row.some((text, column) => text !== before.rows[index]?.[column]);
  const start = table.rows.findIndex(isNew);
  if (start < 0 || table.merged?.some(({ row, rows }) => start >= row && start < row + rows)) return undefined;
  const rest = table.rows[start];
  const columns = filledIn(rest);
  // As in "REWE" and "118".
  const goesOn = columns.every((column) => isText(last[column]) && (column < last.length - 1 || isText(rest[column])));
  const isPart = columns.length > 0 && columns[0] > 0 && columns.length <= last.length / 2;
  const isLike = (row: readonly string[]) => filledIn(row).join() === columns.join();
  const others = [...before.rows, ...table.rows.filter((row) => row !== rest)];
  // The name of a column can stand by itself where the lines below it come too near.
  const isRepeated = before.rows.some((row) => columns.every((column) => row[column] === rest[column]));
  return isPart && goesOn && last[0] !== '' && !isRepeated && !others.some(isLike) ? start : undefined;
}

const withoutRow = (table: FlowTable, at: number): FlowTable => ({
  ...table,
  rows: table.rows.toSpliced(at, 1),
  headerRows: Math.min(table.headerRows, at),
  merged: table.merged?.map((cell) => (cell.row > at ? { ...cell, row: cell.row - 1 } : cell)),
});

/** Between two rows at the foot of a page, in text sizes. */
const LARGEST_ROW_DISTANCE = 3;

/**
 * The names of the columns and the first rows of a table, where too few stand on their page to be seen as one, and the
 * next page goes on with the rest.
 */
function startOf(table: FlowTable, above: readonly FlowPart[]): FlowRow[] {
  const columns = table.rows[0].length;
  const isLike = (part: FlowPart | undefined): part is FlowRow => isRow(part) && part.pieces.length === columns;
  const last = above.findLastIndex((part) => !isRow(part) || part.pieces.length > 1);
  if (table.headerRows > 0 || columns < 2 || last < above.length - 1 - MOST_EDGE_ROWS) return [];
  const rows: FlowRow[] = [];
  for (let index = last; isLike(above[index]); index--) {
    const row = above[index] as FlowRow;
    const isNear = rows.length === 0 || row.baseline - rows[0].baseline < LARGEST_ROW_DISTANCE * row.size;
    const isBelow =
      rows.length === 0 || row.pieces.every(({ left }, at) => Math.abs(left - rows[0].pieces[at].left) < 1);
    if (!isNear || !isBelow) return [];
    rows.unshift(row);
    if (row.pieces.every(({ bold }) => bold)) break;
  }
  const [names, ...others] = rows;
  const areNames = names?.pieces.every(({ bold, text }) => bold && !isNumeric(text));
  return areNames && !others.some(({ pieces }) => pieces.every(({ bold }) => bold)) ? rows : [];
}

function withStarts(pages: readonly FlowPage[]): FlowPage[] {
  const joined = [...pages];
  for (let index = 1; index < joined.length; index++) {
    const table = joined[index].flat().find((part) => !isRow(part) || part.pieces.length > 1);
    const start = table && !isRow(table) ? startOf(table, joined[index - 1].flat()) : [];
    if (start.length === 0) continue;
    const rows = start.map(({ pieces }) => pieces.map(({ text }) => text));
    joined[index - 1] = joined[index - 1].map((stretch) => stretch.filter((part) => !start.includes(part as FlowRow)));
    joined[index] = joined[index].map((stretch) =>
      stretch.map((part) => (part === table ? withRowsAbove(table as FlowTable, rows) : part)),
    );
  }
  return joined;
}

const withRowsAbove = (table: FlowTable, rows: string[][]): FlowTable => ({
  ...table,
  rows: [...rows, ...table.rows],
  headerRows: 1,
  merged: table.merged?.map((cell) => ({ ...cell, row: cell.row + rows.length })),
});

/**
 * The rest of a row that was read with the repeated names of the columns, as their second line: they show it by what they
 * have more than on the page before. By column; `undefined` where there is none.
 */
function restInNames({ rows }: FlowTable, table: FlowTable): string[] | undefined {
  const { areNamesWrapped, headerRows } = table;
  const [before, last, [names]] = [rows[0], rows[rows.length - 1], table.rows];
  if (!areNamesWrapped || headerRows !== 1 || names.length !== before.length || rows.length < 2) return undefined;
  const rest = names.map((text, column) => {
    if (text === before[column]) return '';
    const isLonger = before[column] !== '' && text.startsWith(`${before[column]} `) && isText(last[column]);
    return isLonger ? text.slice(before[column].length + 1) : undefined;
  });
  return rest.every((text) => text !== undefined) && rest.some(Boolean) ? rest : undefined;
}

/** The pages with the rest of each such row on the page where it begins. */
export function joinPartedCells(pages: readonly FlowPage[]): FlowPage[] {
  const joined = withStarts(pages);
  for (let index = 1; index < joined.length; index++) {
    const [above, below] = [joined[index - 1].flat(), joined[index].flat()];
    const before = above.slice(-MOST_EDGE_ROWS - 1).findLast((part) => 'kind' in part);
    const table = below.slice(0, MOST_EDGE_ROWS + 1).find((part) => 'kind' in part);
    if (!before || !table) continue;
    const inNames = restInNames(before, table);
    const start = inNames ? undefined : restOf(before, table);
    const rest = inNames ?? (start === undefined ? undefined : table.rows[start]);
    if (!rest) continue;
    const last = before.rows[before.rows.length - 1].map((text, column) => joinBlockLines([text, rest[column]]));
    const whole = { ...before, rows: [...before.rows.slice(0, -1), last] };
    const shorter =
      start === undefined ? { ...table, rows: [before.rows[0], ...table.rows.slice(1)] } : withoutRow(table, start);
    joined[index - 1] = joined[index - 1].map((stretch) => stretch.map((part) => (part === before ? whole : part)));
    joined[index] = joined[index].map((stretch) =>
      stretch.flatMap((part) => (part === table ? (shorter.rows.length > 0 ? shorter : []) : part)),
    );
  }
  return joined;
}

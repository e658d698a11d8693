/** Rows that the end of a page cuts through, such as a booking whose purpose takes several lines. */

import { joinBlockLines } from '../../../pdf/text/page-blocks.ts';
import type { FlowPage } from '../flow-rows.ts';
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

/** The pages with the rest of each such row on the page where it begins. */
export function joinPartedCells(pages: readonly FlowPage[]): FlowPage[] {
  const joined = [...pages];
  for (let index = 1; index < joined.length; index++) {
    const [above, below] = [joined[index - 1].flat(), joined[index].flat()];
    const before = above.slice(-MOST_EDGE_ROWS - 1).findLast((part) => 'kind' in part);
    const table = below.slice(0, MOST_EDGE_ROWS + 1).find((part) => 'kind' in part);
    if (!before || !table) continue;
    const start = restOf(before, table);
    if (start === undefined) continue;
    const rest = table.rows[start];
    const last = before.rows[before.rows.length - 1].map((text, column) => joinBlockLines([text, rest[column]]));
    const whole = { ...before, rows: [...before.rows.slice(0, -1), last] };
    const shorter: FlowTable = {
      ...table,
      rows: table.rows.toSpliced(start, 1),
      headerRows: Math.min(table.headerRows, start),
      merged: table.merged?.map((cell) => (cell.row > start ? { ...cell, row: cell.row - 1 } : cell)),
    };
    joined[index - 1] = joined[index - 1].map((stretch) => stretch.map((part) => (part === before ? whole : part)));
    joined[index] = joined[index].map((stretch) =>
      stretch.flatMap((part) => (part === table ? (shorter.rows.length > 0 ? shorter : []) : part)),
    );
  }
  return joined;
}

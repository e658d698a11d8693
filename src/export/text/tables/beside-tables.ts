/** Tables that stand beside each other. Read as one, they would mix their columns, or even the values of their rows. */

import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import { type FlowPiece, type FlowRow, withPieces } from '../flow-rows.ts';
import type { FlowTable } from '../flow-text.ts';
import { isNumeric } from './cells/numeric-text.ts';
import type { Atom } from './cells/row-atoms.ts';
import { areClasses } from './header/names-or-values.ts';
import type { Header } from './header/read-header.ts';
import type { TableLine } from './rows/table-rows.ts';
import type { Column } from './table-columns.ts';

const FEWEST_OWN_ROWS = 2;
/** Of the rows of either table; so many can stand on one height by chance. */
const MOST_LEVEL_SHARE = 0.5;

/** A name with a number behind it. */
const isNamedValue = (pieces: readonly FlowPiece[]) =>
  /\p{L}/u.test(pieces[0]?.text ?? '') && pieces.slice(1).some(({ text }) => isNumeric(text));

/**
 * The rows of tables that stand beside each other at different distances, one table after the other: most rows of
 * either stand beside none of the other's. Those of one table begin on one height.
 */
export function partUneven(rows: readonly FlowRow[]): FlowRow[][] {
  const gaps = rows.flatMap(({ pieces }, at) =>
    pieces.slice(2).map(({ left }, index) => ({ at, x: (pieces[index + 1].right + left) / 2 })),
  );
  for (const { at, x } of gaps) {
    const isAcross = ({ pieces }: FlowRow) => pieces.some(({ left, right }) => left < x && right > x);
    const isEnd = (row: FlowRow) => isAcross(row) || row.pieces.length === 1;
    const start = rows.slice(0, at).findLastIndex(isAcross) + 1;
    const below = rows.findIndex((row, index) => index > at && isAcross(row));
    const run = rows.slice(start, below < 0 ? undefined : below);
    const [first, last] = [run.findIndex((row) => !isEnd(row)), run.findLastIndex((row) => !isEnd(row))];
    const beside = run.slice(first, last + 1);
    const sides = beside.map(({ pieces }) => [
      pieces.filter(({ right }) => right < x),
      pieces.filter(({ left }) => left > x),
    ]);
    const valued = sides.filter((side) => side.flat().some(({ text }) => isNumeric(text)));
    const [left, right] = [0, 1].map((side) => valued.filter((pieces) => pieces[side].length > 1));
    const level = left.filter((pieces) => right.includes(pieces));
    // The amounts of an item can stand beside the last line of its text, which begins beside its number.
    const areItems = left.every(([, text]) => text.length > 0);
    const areUneven =
      !areItems &&
      Math.min(left.length, right.length) >= FEWEST_OWN_ROWS &&
      level.length <= MOST_LEVEL_SHARE * Math.min(left.length, right.length) &&
      left.every(([pieces]) => pieces.slice(1).some(({ text }) => isNumeric(text))) &&
      right.every(([, pieces]) => isNamedValue(pieces));
    if (!areUneven) continue;
    const [own, other] = [0, 1].map((side) =>
      beside.flatMap((row, index) => (sides[index][side].length > 0 ? withPieces(row, sides[index][side]) : [])),
    );
    const [above, after] = [rows.slice(0, start + first), rows.slice(start + last + 1)];
    return [[...above, ...own], ...partUneven(other), after];
  }
  return [[...rows]];
}

/**
 * A long table folded so that its parts stand beside each other, or two tables with the same first column: where the
 * names of the columns begin anew, so does a table.
 */
export function partRepeated(table: FlowTable): FlowTable[] {
  const [top] = table.rows;
  const titles = table.merged ?? [];
  const width = titles[0]?.columns ?? 0;
  const areTitles =
    titles.length > 1 &&
    titles.length * width === top.length &&
    titles.every(({ row, rows, columns }) => row === 0 && rows === 1 && columns === width);
  if (!areTitles) return partAtNames(table);
  // Each below a title of its own.
  const parts = partAtNames({ ...table, rows: table.rows.slice(1), headerRows: table.headerRows - 1, merged: [] });
  if (parts.length !== titles.length) return [table];
  return parts.map((part, index) => ({
    ...part,
    rows: [top.slice(index * width, (index + 1) * width), ...part.rows],
    headerRows: table.headerRows,
    merged: [{ row: 0, column: 0, rows: 1, columns: width }],
  }));
}

/** The header of tables with the same columns beside each other, where a title begins at the left edge of each. */
export function readTitles(header: readonly TableLine[], columns: readonly Column[]): Header | undefined {
  const [titles, names] = header;
  if (header.length !== 2 || names.atoms.length !== columns.length) return undefined;
  const width = columns.length / titles.atoms.length;
  const isRepeated = names.atoms.every(({ text }, column) => text === names.atoms[column % width]?.text);
  const isAtEdge = ({ left, right, size }: Atom, index: number) => {
    const [first, last] = [columns[index * width], columns[(index + 1) * width - 1]];
    return Math.abs(left - first?.[0]) < size && right < last[1];
  };
  if (titles.atoms.length < 2 || width < 2 || !isRepeated || !titles.atoms.every(isAtEdge)) return undefined;
  return {
    rows: [
      columns.map((_, column) => (column % width === 0 ? [titles.atoms[column / width].text] : [])),
      names.atoms.map(({ text }) => [text]),
    ],
    merged: titles.atoms.map((_, index) => ({ row: 0, column: index * width, rows: 1, columns: width })),
  };
}

function partAtNames(table: FlowTable): FlowTable[] {
  const [names, ...body] = table.rows;
  const starts = names.flatMap((name, column) => (name && name === names[0] ? column : []));
  const width = starts[1] ?? 0;
  const areEven = starts.length > 1 && starts.every((start, index) => start === index * width);
  const isFilled = (start: number) => body.filter((row) => row[start]).length > 1;
  if (!areEven || width < 2 || names.length !== starts.length * width || table.merged?.length) return [table];
  if (!starts.every(isFilled)) return [table];
  return starts.map((start) => {
    const rows = table.rows.map((row) => row.slice(start, start + width));
    return { ...table, rows: rows.slice(0, rows.findLastIndex((row) => row.some(Boolean)) + 1) };
  });
}

const PRICE = /\d ?(?:€|EUR)$|^(?:€|EUR) ?\d/;

/** In widths of the widest other gap. */
const ROOM_BETWEEN_TABLES = 1.8;

/**
 * Where further tables begin beside the first: behind clearly more room than their columns have, or where all lines end.
 * All have names, and numbers behind these.
 */
export function findFurtherTables(
  { rows, columns }: { rows: readonly FlowRow[]; columns: readonly Column[] },
  table: FlowTable,
  rulings: Barriers | undefined,
): number[] {
  const cells = table.rows.slice(table.headerRows);
  const shareOf = (column: number, test: (text: string) => boolean) => {
    const texts = cells.flatMap((row) => row[column] || []);
    return texts.filter(test).length / texts.length;
  };
  // Also classes of ages or sizes name rows.
  const isOfClasses = (column: number) =>
    shareOf(column, (text) => /^\d[\d.,]* ?[-–—] ?\d/.test(text)) > 0.5 &&
    areClasses(cells.flatMap((row) => (row[column] ? { text: row[column] } : [])));
  const isOfNames = (column: number) =>
    column > 1 && (shareOf(column, (text) => /\p{L}{3}/u.test(text)) > 0.5 || isOfClasses(column));
  const starts = columns.flatMap((_, column) => (isOfNames(column) ? column : []));
  const isOfNumbers = (_: Column, column: number) =>
    column === 0 || starts.includes(column) || shareOf(column, isNumeric) > 0.5;
  const isNarrow = (start: number, index: number) => (starts[index + 1] ?? columns.length) - start < 2;
  if (starts.some(isNarrow) || !columns.every(isOfNumbers)) return [];
  // The classes of ages can stand between the numbers of men and women.
  const isOfAmounts = shareOf(0, (text) => isNumeric(text) && /\d[.,\s]\d/.test(text)) > 0.5;
  if (isOfAmounts && !isOfClasses(0)) return [];
  const gaps = columns.slice(1).map(([left], index) => left - columns[index][1]);
  const widest = Math.max(...gaps.filter((_, index) => !starts.includes(index + 1)));
  const [top, bottom] = [rows[0].baseline + rows[0].size, rows[rows.length - 1].baseline - rows[0].size];
  const lines =
    rulings?.horizontal.filter(
      ({ at, from, to }) => at < top && at > bottom && from < columns.at(-1)![1] && to > columns[0][0],
    ) ?? [];
  // Each with a heading above the names, as on a menu.
  const arePrices =
    columns.length === 2 * (starts.length + 1) &&
    table.rows[0].every((text, column) => Boolean(text) === (column % 2 === 0)) &&
    table.rows.slice(1).every((row) => row.every((text, column) => column % 2 === 0 || !text || PRICE.test(text)));
  // Or with the same names above their numbers, and more rows on one side. The goals of two teams fill all rows.
  const isEmptyBelow = (start: number, index: number) =>
    cells
      .at(-1)
      ?.slice(start, starts[index] ?? columns.length)
      .every((text) => !text) ?? false;
  const names = table.rows[table.headerRows - 1];
  const areNamedAlike =
    names !== undefined &&
    starts.every((start) => names.slice(1, starts[0]).every((name, at) => name && name === names[start + 1 + at])) &&
    [0, ...starts].some(isEmptyBelow);
  const isParted = (start: number) => {
    const [own, end] = [gaps[start - 1], columns[start - 1][1]];
    const middle = end + own / 2;
    if (lines.some(({ from, to }) => from < middle && to > middle)) return false;
    const isBetween = (x: number) => x > end - 2 && x < columns[start][0] + 2;
    return (
      arePrices ||
      areNamedAlike ||
      own > ROOM_BETWEEN_TABLES * widest ||
      (lines.some(({ to }) => isBetween(to)) && lines.some(({ from }) => isBetween(from)))
    );
  };
  return starts.every(isParted) ? starts : [];
}

/** Parts a table where others begin beside it, each with its own rows. */
export function partBeside(table: FlowTable, starts: readonly number[]): FlowTable[] {
  const merged = table.merged ?? [];
  const isOver = (start: number) => merged.some(({ column, columns }) => column < start && column + columns > start);
  if (starts.length === 0 || starts.some(isOver)) return [table];
  return [0, ...starts].map((from, index) => {
    const to = starts[index] ?? table.rows[0].length;
    const own = merged.filter(({ column }) => column >= from && column < to);
    const rows = table.rows.map((row) => row.slice(from, to));
    // Its neighbours may have more rows.
    const isOwn = (row: readonly string[], at: number) =>
      row.some(Boolean) || at < table.headerRows || own.some((cell) => at < cell.row + cell.rows);
    return {
      ...table,
      rows: rows.filter(isOwn),
      merged: own.map((cell) => ({ ...cell, column: cell.column - from })),
    };
  });
}

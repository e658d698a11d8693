/** Finds the tables among the rows of a page, and the row and column of each text in them. */

import { joinBlockLines } from '../../pdf/text/page-blocks.ts';
import type { Barriers } from '../../pdf/text/rulings.ts';
import { hasHeaderRow } from '../../pdf/text/text-tables.ts';
import type { FlowPiece, FlowRow } from './flow-rows.ts';
import type { FlowTable } from './flow-text.ts';

type Column = [left: number, right: number];

/** In text sizes. */
const LARGEST_ROW_DISTANCE = 3;
const CONTINUED_CELL_DISTANCE = 1.75;
/** In words. */
const LONGEST_CELL_LINE = 7;

const overlaps = (piece: FlowPiece, [left, right]: Column) => Math.min(piece.right, right) - Math.max(piece.left, left);

/** A heading over several columns says nothing about where they are. */
function isSpanning(piece: FlowPiece, rows: readonly FlowRow[]): boolean {
  const covers = ({ pieces }: FlowRow) =>
    pieces.filter((other) => overlaps(piece, [other.left, other.right]) > 1).length > 1;
  return rows.filter(covers).length > 0.3 * rows.length;
}

function mergeColumns(pieces: readonly FlowPiece[]): Column[] {
  const columns: Column[] = [];
  for (const { left, right } of pieces.toSorted((a, b) => a.left - b.left)) {
    const last = columns.at(-1);
    if (last && left <= last[1] + 1) last[1] = Math.max(last[1], right);
    else columns.push([left, right]);
  }
  return columns;
}

/** The widest text of a column that would be several without it, and is in many rows: a title that runs into the next. */
function findBridge(pieces: readonly FlowPiece[], column: Column, rows: readonly FlowRow[]): FlowPiece | undefined {
  const inside = pieces.filter((piece) => overlaps(piece, column) > 0);
  const widest = inside.reduce((a, b) => (b.right - b.left > a.right - a.left ? b : a), inside[0]);
  const parts = mergeColumns(inside.filter((piece) => piece !== widest));
  const isFilled = ({ pieces: all }: FlowRow) => parts.every((part) => all.some((piece) => overlaps(piece, part) > 1));
  return parts.length > 1 && rows.filter(isFilled).length > Math.max(1, 0.3 * rows.length) ? widest : undefined;
}

function columnsOf(rows: readonly FlowRow[]): Column[] {
  let pieces = rows.flatMap((row) => row.pieces).filter((piece) => !isSpanning(piece, rows));
  for (;;) {
    const columns = mergeColumns(pieces);
    const bridges = columns.map((column) => findBridge(pieces, column, rows)).filter(Boolean);
    if (bridges.length === 0) return columns;
    pieces = pieces.filter((piece) => !bridges.includes(piece));
  }
}

/** Horizontal borders that run along at least half of the table, between two baselines. */
function isDivided(upper: FlowRow, lower: FlowRow, [left, right]: Column, rulings: Barriers | undefined): boolean {
  const between = rulings?.horizontal.filter(({ at }) => at < upper.baseline && at > lower.baseline) ?? [];
  const covered = between.reduce(
    (sum, { from, to }) => sum + Math.max(0, Math.min(to, right) - Math.max(from, left)),
    0,
  );
  return covered > 0.5 * (right - left);
}

/** Lines of text that make one row: those between two borders, else those that only go on with the cells above. */
function groupRows(rows: readonly FlowRow[], columns: readonly Column[], rulings: Barriers | undefined): FlowRow[][] {
  const extent: Column = [columns[0][0], columns.at(-1)![1]];
  const borders = rows.slice(1).filter((row, index) => isDivided(rows[index], row, extent, rulings)).length;
  // A single border is the one below the names of the columns.
  const hasGrid = borders > 1 && borders >= (rows.length - 1) / 3;
  const groups: FlowRow[][] = [];
  for (const row of rows) {
    const above = groups.at(-1)?.at(-1);
    const goesOn =
      above &&
      (hasGrid
        ? !isDivided(above, row, extent, rulings)
        : above.baseline - row.baseline < CONTINUED_CELL_DISTANCE * row.size &&
          row.pieces.length < groups.at(-1)![0].pieces.length &&
          row.left > columns[0][1]);
    if (goesOn) groups.at(-1)!.push(row);
    else groups.push([row]);
  }
  return groups;
}

/** Running text in columns, and headings with their numbers. */
function isNoTable(rows: readonly FlowRow[]): boolean {
  const isSentence = ({ text }: FlowPiece) => text.split(' ').length > LONGEST_CELL_LINE;
  const isOutline = rows.every(({ pieces }) => pieces.length === 2 && /^\d+(\.\d+)*\.?$/.test(pieces[0].text));
  return (
    rows.some(({ pieces }) => pieces.filter(isSentence).length > 1) ||
    (isOutline && rows.some(({ pieces }) => /\d\.\d/.test(pieces[0].text)))
  );
}

function tableOf(rows: readonly FlowRow[], rulings: Barriers | undefined): FlowTable | undefined {
  const columns = columnsOf(rows);
  if (columns.length < 2 || isNoTable(rows)) return undefined;
  const columnAt = (piece: FlowPiece) => {
    const shared = columns.map((column) => overlaps(piece, column));
    return shared.findIndex((width) => width > 1) < 0
      ? shared.indexOf(Math.max(...shared))
      : shared.findIndex((width) => width > 1);
  };
  const cells = groupRows(rows, columns, rulings).map((group) => {
    const pieces = group.flatMap((row) => row.pieces);
    return columns.map((_, column) =>
      joinBlockLines(pieces.filter((piece) => columnAt(piece) === column).map(({ text }) => text)),
    );
  });
  if (cells.length < 2) return undefined;
  const isBoldRow = rows[0].pieces.every(({ bold }) => bold) && !rows.at(-1)!.pieces.every(({ bold }) => bold);
  return { kind: 'table', rows: cells, hasHeader: isBoldRow || hasHeaderRow(cells) };
}

/** A single text can still belong to the table: it goes on with a cell, or its neighbours are empty. */
function belongsToTable(row: FlowRow, run: readonly FlowRow[], next: FlowRow | undefined, rulings?: Barriers): boolean {
  const columns = columnsOf(run);
  const [piece] = row.pieces;
  if (columns.length < 2 || columns.filter((column) => overlaps(piece, column) > 1).length > 1) return false;
  const above = run.at(-1)!;
  const goesOnWithCell =
    above.baseline - row.baseline < CONTINUED_CELL_DISTANCE * row.size && piece.left > columns[0][1];
  const isBesideBorder = rulings?.vertical.some(
    ({ at, from, to }) => at > piece.right && at < columns.at(-1)![1] && from < row.baseline && to > row.baseline,
  );
  const isBetweenRows =
    next && next.pieces.length > 1 && isDivided(above, next, [columns[0][0], columns.at(-1)![1]], rulings);
  return goesOnWithCell || Boolean(isBesideBorder || isBetweenRows);
}

/** The rows with those that make a table put together. */
export function withTables(rows: readonly FlowRow[], rulings?: Barriers): (FlowRow | FlowTable)[] {
  const found: (FlowRow | FlowTable)[] = [];
  let run: FlowRow[] = [];
  const close = () => {
    const table = run.filter(({ pieces }) => pieces.length > 1).length > 1 && tableOf(run, rulings);
    if (table) found.push(table);
    else found.push(...run);
    run = [];
  };
  for (const [index, row] of rows.entries()) {
    const above = run.at(-1);
    if (above && above.baseline - row.baseline > LARGEST_ROW_DISTANCE * Math.max(above.size, row.size)) close();
    if (row.pieces.length > 1 || (run.length > 0 && belongsToTable(row, run, rows[index + 1], rulings))) run.push(row);
    else {
      close();
      found.push(row);
    }
  }
  close();
  return found;
}

/** Tables found from where the text of a page stands, without looking at borders. */

import { type ChunkLine, groupChunkLines } from '../chunk-lines.ts';
import type { PageTextItem } from '../page-text-items.ts';
import { isGroupRow, withGroupRows } from './group-rows.ts';
import { type Column, findSharedCells, joinTallCells, type TableCells } from './shared-cells.ts';
import { joinWrappedRows, lastBaseline } from './wrapped-rows.ts';

export interface TextTable extends TableCells {
  /** Baseline and text size, top to bottom, and the baselines of further lines. */
  rows: Pick<ChunkLine, 'y' | 'size' | 'wrapped'>[];
}

export interface TableCellRef {
  kind: 'cell';
  /** Index into the page's tables. */
  table: number;
  row: number;
  col: number;
}

const NUMERIC_CELL = /^[-+\u2212]?[.,\s]*\d[\d.,\s]*[-+\u2212]?\s*(?:€|EUR|%|Stk\.?|Std\.?)?$/;

/** Two or more lines in a row, close together, that each have several chunks. `groups` gets the lines that name others. */
function groupTableRuns(lines: readonly ChunkLine[], groups: Set<ChunkLine>): ChunkLine[][] {
  const runs: ChunkLine[][] = [];
  for (const [index, line] of lines.entries()) {
    const above = lines[index - 1];
    if (line.chunks.length < 2) {
      if (!isGroupRow(lines, index, runs.at(-1) ?? [], hasHeaderRow)) continue;
      groups.add(line);
      runs.at(-1)!.push(line);
      continue;
    }
    const continues =
      groups.has(above) ||
      (above?.chunks.length >= 2 && lastBaseline(above) - line.y < 3 * Math.max(above.size, line.size));
    if (continues) runs.at(-1)!.push(line);
    else runs.push([line]);
  }
  return runs.filter((run) => run.length >= 2);
}

function mergeColumns(run: readonly ChunkLine[]): Column[] {
  const columns: Column[] = [];
  for (const { x1, x2 } of run.flatMap(({ chunks }) => chunks).sort((a, b) => a.x1 - b.x1)) {
    const last = columns.at(-1);
    if (last && x1 <= last[1] + 1) last[1] = Math.max(last[1], x2);
    else columns.push([x1, x2]);
  }
  return columns;
}

const columnAt = (columns: readonly Column[], x: number) =>
  columns.findIndex(([start, end]) => x >= start - 1 && x <= end + 1);

/** The columns were made of these very chunks, so each has one. */
function cellsForLine({ chunks }: ChunkLine, columns: readonly Column[]): string[] {
  const cells = columns.map(() => '');
  for (const { text, x1, x2 } of chunks) {
    const column = Math.max(0, columnAt(columns, (x1 + x2) / 2));
    cells[column] += cells[column] ? ` ${text}` : text;
  }
  return cells;
}

/**
 * Spreadsheets set words at the left and numbers at the right of their cells, so that the name of a wide column stands
 * beside its numbers and not above them.
 */
function joinNames(columns: readonly Column[], run: readonly ChunkLine[]): Column[] {
  const cells = run.map((line) => cellsForLine(line, columns));
  const isName = (column: number) => cells.every((row, index) => (row[column] !== '') === (index === 0));
  const isNameless = (column: number) =>
    cells[0][column] === '' && cells.slice(1).every((row) => !row[column] || NUMERIC_CELL.test(row[column].trim()));
  return columns.flatMap(([start, end], column): Column[] => {
    if (column > 0 && isName(column - 1) && isNameless(column)) return [];
    const isJoined = column + 1 < columns.length && isName(column) && isNameless(column + 1);
    return [[start, isJoined ? columns[column + 1][1] : end]];
  });
}

/** The columns below the first row, if it has a name for each of them. Their order tells which, wherever they stand. */
function namedColumns([{ chunks: names }, ...body]: readonly ChunkLine[]): Column[] | undefined {
  const columns = body.length > 1 ? mergeColumns(body) : [];
  const isNamed = names.every(
    ({ x1, x2 }, column) =>
      x1 < (columns[column + 1]?.[0] ?? Number.POSITIVE_INFINITY) &&
      x2 > (columns[column - 1]?.[1] ?? Number.NEGATIVE_INFINITY),
  );
  return names.length === columns.length && isNamed ? columns : undefined;
}

/** The columns of these rows, and where their names stand if that is elsewhere. */
function columnsOf(run: readonly ChunkLine[]): TableCells {
  const named = namedColumns(run);
  const columns = named ?? joinNames(mergeColumns(run), run);
  const cells = run.map((line) => cellsForLine(line, columns));
  if (!named) return { columns, cells };
  const [{ chunks }] = run;
  const names = chunks.map(({ x1, x2 }): Column => [x1, x2]);
  const first = chunks.map(({ text }) => text);
  return { columns, cells: cells.with(0, first), names };
}

/** "•" or "a)" alone before a gap. */
const LIST_MARK = /^(?:[^\p{L}\p{N}]|\(?(?:\d{1,2}|\p{L})[.)])$/u;

/** The rows of a list and those of a table that follows at once, apart. */
function partAtLists(run: readonly ChunkLine[]): ChunkLine[][] {
  const isItem = ({ chunks }: ChunkLine) => chunks.length === 2 && LIST_MARK.test(chunks[0].text);
  const parts: ChunkLine[][] = [];
  for (const [index, line] of run.entries()) {
    if (index > 0 && isItem(line) === isItem(run[index - 1])) parts.at(-1)!.push(line);
    else parts.push([line]);
  }
  return parts.filter((part) => part.length >= 2);
}

/** Here a row may take several lines. `starts` are the items that begin a cell, however close they stand to another. */
export function detectTables(items: readonly PageTextItem[], starts?: ReadonlySet<PageTextItem>): TextTable[] {
  const lines = joinWrappedRows(joinTallCells(groupChunkLines(items, starts)));
  const groups = new Set<ChunkLine>();
  const tablesIn = (run: readonly ChunkLine[]): TextTable[] => {
    const rows = run.map(({ y, size, wrapped }) => ({ y, size, wrapped }));
    const body = run.filter((line) => !groups.has(line));
    const found = findSharedCells(body, columnsOf) ?? columnsOf(body);
    if (found.columns.length >= 2) return [{ rows, ...withGroupRows(found, run, groups) }];
    // The text of a list may reach across all columns of the table below it.
    const parts = partAtLists(run);
    return parts[0]?.length < run.length ? parts.flatMap(tablesIn) : [];
  };
  return groupTableRuns(lines, groups).flatMap(tablesIn);
}

/** The cell in which a text run of the page's content begins. */
export function findTableCell(
  { origin, userSize }: { origin: readonly [x: number, y: number]; userSize: number },
  tables: readonly TextTable[],
): TableCellRef | null {
  const x = origin[0] + 0.5;
  for (const [table, { rows, columns: below, names, shared }] of tables.entries()) {
    const row = rows.findIndex(({ y, size, wrapped }) => {
      const isNear = (baseline: number) => Math.abs(origin[1] - baseline) < 0.45 * Math.max(size, userSize);
      return isNear(y) || wrapped?.some(isNear);
    });
    const texts = shared?.get(row);
    const columns = texts?.map(({ x1, x2 }): Column => [x1, x2]) ?? ((row === 0 && names) || below);
    if (
      row < 0 ||
      x < Math.min(columns[0][0], below[0][0]) - 2 ||
      x > Math.max(columns.at(-1)![1], below.at(-1)![1]) + 2
    )
      continue;
    const inside = columnAt(columns, x);
    const distances = columns.map(([start, end]) => Math.min(Math.abs(x - start), Math.abs(x - end)));
    const place = inside >= 0 ? inside : distances.indexOf(Math.min(...distances));
    return { kind: 'cell', table, row, col: texts?.[place].col ?? place };
  }
  return null;
}

/** Whether the first row holds words above every column of numbers, and there is such a column. */
export function hasHeaderRow([first, ...body]: readonly (readonly string[])[]): boolean {
  if (body.length === 0) return false;
  const isNumeric = (text = '') => NUMERIC_CELL.test(text.trim());
  const aboveNumbers = first.filter(
    (_, column) => body.filter((row) => isNumeric(row[column])).length >= Math.max(1, 0.6 * body.length),
  );
  return aboveNumbers.length > 0 && aboveNumbers.every((text) => text.trim() && !isNumeric(text));
}

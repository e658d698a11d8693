/** Rows that name the rows below them, as "Stauden" in a price list: a single text between the rows of one table. */

import type { Chunk, ChunkLine } from '../chunk-lines.ts';
import type { CellPlace, TableCells } from './shared-cells.ts';
import { lastBaseline } from './wrapped-rows.ts';

/** Lines with fewer texts can be labels with their values, between which headings stand. */
const FEWEST_COLUMNS = 3;
const MOST_WORDS = 8;
/** In points. */
const OFF_PLACE = 3;
/** In text sizes. */
const FARTHEST = 3;
const LARGEST = 1.15;
/** In the distance of the rows around. */
const WIDEST_GAP = 2;

const isAligned = (a: Chunk, b: Chunk) =>
  [a.x1 - b.x1, a.x2 - b.x2, (a.x1 + a.x2 - b.x1 - b.x2) / 2].some((off) => Math.abs(off) < OFF_PLACE);

/** At the left of the table or in its middle, and no sentence. */
function isName({ text, x1, x2 }: Chunk, size: number, table: readonly Chunk[]): boolean {
  const [left, right] = [Math.min(...table.map((chunk) => chunk.x1)), Math.max(...table.map((chunk) => chunk.x2))];
  const isInPlace = Math.abs(x1 - left) < size || Math.abs(x1 + x2 - left - right) < 2 * OFF_PLACE;
  return isInPlace && x2 < right + 1 && text.split(' ').length <= MOST_WORDS && !/[.!?;,]$/.test(text);
}

/** Whether the line is as large as the rows around it, and hardly farther from them than they are from each other. */
function isClose(above: ChunkLine, { y, size }: ChunkLine, below: ChunkLine, next: ChunkLine | undefined): boolean {
  const gaps = [lastBaseline(above) - y, y - below.y];
  const pitch = next && next.chunks.length > 1 ? lastBaseline(below) - next.y : Math.min(...gaps);
  return (
    gaps.every((gap) => gap < FARTHEST * size && gap < WIDEST_GAP * pitch) &&
    Math.max(size / below.size, below.size / size) < LARGEST
  );
}

const textsOf = ({ chunks }: ChunkLine) => chunks.map(({ text }) => text);

/**
 * Whether the line at this index stands between rows of one table. `run` holds those above it, and `hasNames` tells
 * whether rows begin with the names of columns: then they are a table of their own.
 */
export function isGroupRow(
  lines: readonly ChunkLine[],
  index: number,
  run: readonly ChunkLine[],
  hasNames: (rows: readonly (readonly string[])[]) => boolean,
): boolean {
  const [line, below, next] = lines.slice(index, index + 3);
  const above = run.at(-1);
  if (!above || above !== lines[index - 1] || !below || below.chunks.length < 2) return false;
  const table = run.flatMap(({ chunks }) => chunks);
  if (!isName(line.chunks[0], line.size, table) || !isClose(above, line, below, next)) return false;
  const end = lines.findIndex(({ chunks }, at) => at > index && chunks.length < 2);
  const group = lines.slice(index + 1, end < 0 ? undefined : end);
  const [most, mostBelow] = [run, group].map((rows) => Math.max(...rows.map(({ chunks }) => chunks.length)));
  return (
    most >= FEWEST_COLUMNS &&
    // "Summen:" leads to a table of its own, if that has fewer columns.
    (mostBelow === most || !line.chunks[0].text.endsWith(':')) &&
    below.chunks.every((chunk) => table.some((other) => isAligned(chunk, other))) &&
    textsOf(below).join() !== textsOf(run[0]).join() &&
    !hasNames(group.map(textsOf))
  );
}

/** The cells of the whole run, of which `table` are those without the rows that name others. */
export function withGroupRows(
  table: TableCells,
  run: readonly ChunkLine[],
  groups: ReadonlySet<ChunkLine>,
): TableCells {
  if (groups.size === 0) return table;
  const { columns, cells, placed, shared } = table;
  const places = run.flatMap((line, row) => (groups.has(line) ? [] : row));
  const own = placed ?? cells.flatMap((texts, row) => texts.map((_, col) => ({ row, col, rows: 1, cols: 1 })));
  const groupRows = run.flatMap((line, row) => (groups.has(line) ? { row, chunk: line.chunks[0] } : []));
  return {
    ...table,
    cells: run.map((line, row) =>
      groups.has(line) ? columns.map((_, col) => (col === 0 ? line.chunks[0].text : '')) : cells[places.indexOf(row)],
    ),
    placed: [
      ...own.map((cell): CellPlace => ({ ...cell, row: places[cell.row] })),
      ...groupRows.map(({ row }): CellPlace => ({ row, col: 0, rows: 1, cols: columns.length })),
    ],
    shared: new Map([
      ...[...(shared ?? [])].map(([row, texts]) => [places[row], texts] as const),
      ...groupRows.map(({ row, chunk: { x1, x2 } }) => [row, [{ x1, x2, col: 0 }]] as const),
    ]),
  };
}

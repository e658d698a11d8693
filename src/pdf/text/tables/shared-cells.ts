/**
 * Cells that several columns or rows of a table without lines share: the name above a group of columns, "Gesamtbetrag"
 * below all but the last, and a name in the middle of its rows.
 */

import type { Chunk, ChunkLine } from '../chunk-lines.ts';

export type Column = [start: number, end: number];

export interface CellPlace {
  row: number;
  col: number;
  /** How many it covers. */
  rows: number;
  cols: number;
}

interface SharedText extends Pick<Chunk, 'x1' | 'x2'> {
  col: number;
}

export interface TableCells {
  columns: Column[];
  /** By row and column; an empty cell has an empty text. */
  cells: string[][];
  /** Where the names of the columns stand, if they are in the first row: a name can be centred above the next column. */
  names?: Column[];
  /** All cells that hold text, where one is shared by several columns or rows. */
  placed?: CellPlace[];
  /** Where the texts stand in rows that have fewer of them than columns, by row. */
  shared?: ReadonlyMap<number, readonly SharedText[]>;
}

const overlap = (a: Pick<Chunk, 'x1' | 'x2'>, b: Pick<Chunk, 'x1' | 'x2'>) =>
  Math.min(a.x2, b.x2) - Math.max(a.x1, b.x1) > 0;

/** In text sizes; no lines of a text stand as close. */
const CLOSE = 0.95;

/** Puts lines that stand in the middle of two rows, beside all of their texts, into the upper one. */
export function joinTallCells(lines: readonly ChunkLine[]): ChunkLine[] {
  const rows: ChunkLine[] = [];
  for (const [index, line] of lines.entries()) {
    const [above, below] = [rows.at(-1), lines[index + 1]];
    const isBetween =
      above &&
      below &&
      above.y - line.y < CLOSE * line.size &&
      line.y - below.y < CLOSE * line.size &&
      above.chunks.length + below.chunks.length > 2 * line.chunks.length &&
      !line.chunks.some((chunk) => [...above.chunks, ...below.chunks].some((other) => overlap(chunk, other)));
    if (!isBetween) {
      rows.push(line);
      continue;
    }
    const tall = line.chunks.map((chunk) => ({ ...chunk, isTall: true }));
    const chunks = [...above.chunks, ...tall].sort((a, b) => a.x1 - b.x1);
    rows[rows.length - 1] = { ...above, chunks, wrapped: [...(above.wrapped ?? []), line.y] };
  }
  return rows;
}

/** In points. */
const SAME_START = 3;

const isExact = (off: number) => Math.abs(off) < 1;

type Range = [first: number, end: number];

/** The columns that end where each name behind the first does; undefined where one ends elsewhere. */
function rangesUpToNames([first, ...others]: readonly Chunk[], columns: readonly Column[]): Range[] | undefined {
  if (Math.abs(first.x1 - columns[0][0]) >= SAME_START) return undefined;
  const ranges: Range[] = [[0, 1]];
  for (const { x2 } of others) {
    const last = columns.findIndex(([, end]) => Math.abs(end - x2) < SAME_START);
    const start = ranges[ranges.length - 1][1];
    if (last < start) return undefined;
    ranges.push([start, last + 1]);
  }
  return ranges;
}

/**
 * The columns below each name: it stands at their left, and they reach to the next one, or at their right, as the names
 * in the line `below` show, or in their middle.
 */
function rangesOfNames(names: readonly Chunk[], columns: readonly Column[], below: readonly Chunk[]): Range[] {
  const areAtRight = names
    .slice(1)
    .every(({ x1, x2 }) =>
      below.some((other) => Math.abs(other.x2 - x2) < SAME_START && Math.abs(other.x1 - x1) >= SAME_START),
    );
  const upToNames = areAtRight && rangesUpToNames(names, columns);
  if (upToNames) return upToNames;
  const atStart = names.map(({ x1 }) => columns.findIndex(([start]) => Math.abs(start - x1) < SAME_START));
  if (!atStart.includes(-1)) return atStart.map((first, index) => [first, atStart[index + 1] ?? columns.length]);
  const ranges = columns.flatMap((_, first) =>
    columns.slice(first).map((__, more): Range => [first, first + more + 1]),
  );
  const found = names.map(({ x1, x2 }) => {
    // A name is rarely exactly in the middle, so the fewest columns win.
    const distances = ranges.map(([first, end]) => {
      const sides = [columns[first][0] - x1, columns[end - 1][1] - x2];
      const off = sides.some(isExact) ? 0 : Math.abs(sides[0] + sides[1]) / 2;
      return off + SAME_START * (end - first);
    });
    return ranges[distances.indexOf(Math.min(...distances))];
  });
  // One that only begins with its first column reaches to the next.
  return found.map(([first, end], index) => {
    const { x1, x2 } = names[index];
    const isAtStart = isExact(columns[first][0] - x1) && !isExact(columns[end - 1][1] - x2);
    return [first, isAtStart ? (found[index + 1]?.[0] ?? columns.length) : end];
  });
}

/** Undefined where no cell is shared. `columnsOf` finds the columns of the rows that have a text in each. */
export function findSharedCells(
  run: readonly ChunkLine[],
  columnsOf: (full: readonly ChunkLine[]) => TableCells,
): TableCells | undefined {
  const most = Math.max(...run.map(({ chunks }) => chunks.length));
  const full = run.filter(({ chunks }) => chunks.length === most);
  if (most < 3 || full.length < 2 || full.length === run.length || full.length < 0.5 * (run.length - 1))
    return undefined;
  const { columns, cells: fullCells, names } = columnsOf(full);
  if (columns.length !== most) return undefined;
  const first = run.indexOf(full[0]);
  const shared = new Map<number, SharedText[]>();
  const placed: CellPlace[] = [];
  const cells: string[][] = [];
  for (const [row, line] of run.entries()) {
    const { chunks } = line;
    const isFull = chunks.length === most;
    const ranges =
      row < first
        ? rangesOfNames(chunks, columns, run[row + 1].chunks)
        : chunks.map((chunk, index): Range => {
            const covered = columns.flatMap(([x1, x2], column) => (overlap(chunk, { x1, x2 }) ? column : []));
            return isFull ? [index, index + 1] : [covered[0] ?? -1, (covered.at(-1) ?? 0) + 1];
          });
    if (ranges.some(([start], index) => start < (ranges[index - 1]?.[1] ?? 0))) return undefined;
    const texts = columns.map(() => '');
    for (const [index, { text, isTall }] of chunks.entries()) {
      const [col, end] = ranges[index];
      placed.push({ row, col, rows: isTall ? 2 : 1, cols: end - col });
      texts[col] = text;
    }
    const isNamesRow = line === full[0] && names;
    if (!isFull || isNamesRow)
      shared.set(
        row,
        chunks.map(({ x1, x2 }, index) => ({ x1, x2, col: ranges[index][0] })),
      );
    cells.push(isFull ? fullCells[full.indexOf(line)] : texts);
  }
  if (!placed.some(({ rows, cols }) => rows > 1 || cols > 1)) return undefined;
  return { columns, cells, placed, shared };
}

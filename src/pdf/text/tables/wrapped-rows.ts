/** Rows of a table whose texts take several lines, as the positions of most invoices do. */

import type { ChunkLine } from '../chunk-lines.ts';

/** Fewer texts beside each other may be a label and its paragraph. */
const FEWEST_CHUNKS = 3;

/** `y` of the line that ends the row. */
export const lastBaseline = ({ y, wrapped }: ChunkLine) => wrapped?.at(-1) ?? y;

/** The chunk that a line goes on with: it stands alone below it and doesn't reach the chunk beside it. */
function continuedChunk(row: ChunkLine, line: ChunkLine, below: ChunkLine | undefined): number {
  const gap = lastBaseline(row) - line.y;
  if (line.chunks.length !== 1 || row.chunks.length < FEWEST_CHUNKS || gap > 1.8 * Math.max(row.size, line.size)) {
    return -1;
  }
  const [{ x1, x2 }] = line.chunks;
  const index = row.chunks.findIndex((chunk) => Math.abs(chunk.x1 - x1) < 2);
  // At the left edge it may as well be the heading of the rows below.
  if (index === 0 && !(below && gap < 0.85 * (line.y - below.y))) return -1;
  return x2 < (row.chunks[index + 1]?.x1 ?? Number.POSITIVE_INFINITY) ? index : -1;
}

/** Baselines within a row stand closer than those of two rows, by at least this much. */
const CLOSER = 0.85;

/** Two of them below each other are two, whatever stands beside them. */
const AMOUNT = /\d,\d\d(?!\d)/;

/** In text sizes: rows that are farther apart belong to two tables. */
const FARTHEST = 3;

/** The chunks of the row that each text of the line goes on with: it begins below one, and ends before the next. */
function chunksAbove(row: ChunkLine, line: ChunkLine): number[] | undefined {
  if (line.chunks.length >= row.chunks.length) return undefined;
  const above = line.chunks.map(({ x1 }) => row.chunks.findIndex((chunk) => Math.abs(chunk.x1 - x1) < 2));
  const fits = line.chunks.every(({ x2, text }, index) => {
    const chunk = row.chunks[above[index]];
    const next = row.chunks[above[index] + 1];
    return chunk && x2 < (next?.x1 ?? Number.POSITIVE_INFINITY) && !(AMOUNT.test(text) && AMOUNT.test(chunk.text));
  });
  return fits ? above : undefined;
}

/**
 * Several texts of a row may go on at once. Rows with empty cells look the same, so the line and those like it below
 * must stand closer to the row than it does to the rows around.
 */
function continuedChunks(rows: readonly ChunkLine[], lines: readonly ChunkLine[], index: number): number[] | undefined {
  const [row, line] = [rows.at(-1)!, lines[index]];
  const above = row.chunks.length < FEWEST_CHUNKS ? undefined : chunksAbove(row, line);
  if (!above) return undefined;
  const gap = lastBaseline(row) - line.y;
  let last = index;
  while (last + 1 < lines.length && lines[last].y - lines[last + 1].y < gap / CLOSER) {
    last++;
    if (!chunksAbove(row, lines[last])) return undefined;
  }
  const neighbours = [
    { line: rows.at(-2), distance: rows.length > 1 ? lastBaseline(rows.at(-2)!) - row.y : 0 },
    { line: lines[last + 1], distance: last + 1 < lines.length ? lines[last].y - lines[last + 1].y : 0 },
  ].filter(({ line: other, distance }) => (other?.chunks.length ?? 0) > 1 && distance < FARTHEST * row.size);
  return neighbours.length > 0 && neighbours.every(({ distance }) => gap < CLOSER * distance) ? above : undefined;
}

/** Puts lines that only go on with texts of the row above into that row. */
export function joinWrappedRows(lines: readonly ChunkLine[]): ChunkLine[] {
  const rows: ChunkLine[] = [];
  for (const [index, line] of lines.entries()) {
    const row = rows.at(-1);
    const single = row ? continuedChunk(row, line, lines[index + 1]) : -1;
    const continued = single >= 0 ? [single] : row && continuedChunks(rows, lines, index);
    if (!row || !continued) {
      rows.push(line);
      continue;
    }
    const chunks = [...row.chunks];
    for (const [at, place] of continued.entries()) {
      const { text, x2 } = line.chunks[at];
      const chunk = chunks[place];
      chunks[place] = { ...chunk, text: `${chunk.text} ${text}`, x2: Math.max(chunk.x2, x2) };
    }
    rows[rows.length - 1] = { ...row, chunks, wrapped: [...(row.wrapped ?? []), line.y] };
  }
  return rows;
}

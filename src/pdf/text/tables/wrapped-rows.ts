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

/** Puts lines that only go on with a text of the row above into that row. */
export function joinWrappedRows(lines: readonly ChunkLine[]): ChunkLine[] {
  const rows: ChunkLine[] = [];
  for (const [index, line] of lines.entries()) {
    const row = rows.at(-1);
    const continued = row ? continuedChunk(row, line, lines[index + 1]) : -1;
    if (!row || continued < 0) {
      rows.push(line);
      continue;
    }
    const chunk = row.chunks[continued];
    rows[rows.length - 1] = {
      ...row,
      chunks: row.chunks.with(continued, { ...chunk, text: `${chunk.text} ${line.chunks[0].text}` }),
      wrapped: [...(row.wrapped ?? []), line.y],
    };
  }
  return rows;
}

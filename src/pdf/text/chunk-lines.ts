/** Lines that reach across the whole page, cut into chunks at their wide gaps: what tables are found in. */

import type { PageTextItem } from './page-text-items.ts';
import { type NormalizedTextItem, normalizeTextItem } from './text-lines.ts';
import { wordBlanks } from './word-blanks.ts';

/** Items that stand close together. */
export interface Chunk {
  text: string;
  x1: number;
  x2: number;
  /** Whether it stands in the middle of two rows of a table. */
  isTall?: boolean;
}

export interface ChunkLine {
  /** Baseline of the item that began the line. */
  y: number;
  /** The largest text size in the line. */
  size: number;
  /** From left to right. */
  chunks: Chunk[];
  /** Baselines of further lines that belong to it; only in rows of tables. */
  wrapped?: number[];
}

interface ItemLine {
  y: number;
  size: number;
  items: (NormalizedTextItem & { isStart: boolean })[];
}

/** The lines of the text that runs from left to right, top to bottom. `starts` begin a chunk wherever they stand. */
export function groupChunkLines(items: readonly PageTextItem[], starts?: ReadonlySet<PageTextItem>): ChunkLine[] {
  const blankOf = wordBlanks(items);
  const horizontal = items
    .flatMap((item, index) => {
      const placed = normalizeTextItem(item, index);
      return placed && Math.abs(item.transform[1]) < 0.001 && placed.ux > 0
        ? [{ ...placed, blank: blankOf(item), isStart: starts?.has(item) ?? false }]
        : [];
    })
    .sort((a, b) => b.y - a.y || a.x - b.x);

  const lines: ItemLine[] = [];
  for (const item of horizontal) {
    const line = firstLineFor(item, lines);
    if (line) {
      line.items.push(item);
      line.size = Math.max(line.size, item.size);
    } else {
      lines.push({ y: item.y, size: item.size, items: [item] });
    }
  }
  return lines.map((line) => ({ y: line.y, size: line.size, chunks: chunksOf(line) }));
}

/** The lines are sorted by height, so only the last few can be near enough. */
function firstLineFor({ y, size }: NormalizedTextItem, lines: readonly ItemLine[]): ItemLine | undefined {
  let found: ItemLine | undefined;
  for (let index = lines.length - 1; index >= 0 && lines[index].y - y < 0.4 * size; index--) {
    if (lines[index].y - y < 0.4 * lines[index].size) found = lines[index];
  }
  return found;
}

function chunksOf({ items, size }: ItemLine): Chunk[] {
  const chunks: Chunk[] = [];
  let blankBefore = 0;
  for (const { str, x, width, blank = 0, isStart } of items.sort((a, b) => a.x - b.x)) {
    const last = chunks.at(-1);
    if (last && !isStart && x - last.x2 - blankBefore < 0.9 * size) {
      last.text += x - last.x2 > 0.12 * size ? ` ${str}` : str;
      last.x2 = Math.max(last.x2, x + width);
    } else {
      chunks.push({ text: str, x1: x, x2: x + width });
    }
    blankBefore = blank;
  }
  return chunks.map((chunk) => ({ ...chunk, text: chunk.text.replace(/\s+/g, ' ').trim() }));
}

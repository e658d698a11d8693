/** Tables without upright lines whose rows are still drawn cell by cell, as browsers and office programs do. */

import type { BoxesAndSegments, RulingLine } from '../../pdf/text/tables/rulings.ts';
import { centreIn, type WordBox } from './word-boxes.ts';

/** In points: how thick a line is, how long the piece below a cell, and how far pieces stand apart that make one line. */
const [THICKEST, SHORTEST_PIECE, JOINT] = [1.6, 16, 1.2];
/** In points. */
const LARGEST_CAPTION = 8.5;
const [LOWEST_ROW, HIGHEST_ROW] = [12, 60];
/** Of their size: how far the names of columns stand above the line. */
const HEAD_REACH = 1.2;
/** In points. */
const NARROWEST_COLUMN = 40;

interface PartedLine {
  y: number;
  /** Where its pieces begin and end, from the left. */
  ends: number[];
}

function partedLines({ boxes, segments }: BoxesAndSegments): PartedLine[] {
  const thin = boxes.filter((box) => (box.stroked || box.filled) && box.y2 - box.y1 <= THICKEST);
  const pieces = [...thin, ...segments.filter(({ y1, y2 }) => Math.abs(y1 - y2) <= 0.5)]
    .map(({ x1, x2, y1, y2 }) => ({ y: (y1 + y2) / 2, from: Math.min(x1, x2), to: Math.max(x1, x2) }))
    .filter(({ from, to }) => to - from >= SHORTEST_PIECE)
    .sort((a, b) => b.y - a.y || a.from - b.from);
  const rows: (typeof pieces)[] = [];
  for (const piece of pieces) {
    const row = rows.at(-1);
    if (row && Math.abs(row[0].y - piece.y) <= 0.5) row.push(piece);
    else rows.push([piece]);
  }
  return rows.flatMap((all): PartedLine[] => {
    all.sort((a, b) => a.from - b.from);
    // Office programs draw borders twice.
    const row = all.filter(
      ({ from, to }, index) => index === 0 || from - all[index - 1].from > JOINT || to - all[index - 1].to > JOINT,
    );
    const isWhole = row.every(({ from }, index) => index === 0 || Math.abs(from - row[index - 1].to) <= JOINT);
    if (row.length < 2 || !isWhole) return [];
    return [{ y: row[0].y, ends: [row[0].from, ...row.map(({ to }) => to)] }];
  });
}

/** Small print right below each piece names the entry above it, so that the lines are none of a table. */
function hasCaptions({ y, ends }: PartedLine, words: readonly WordBox[]): boolean {
  return ends
    .slice(0, -1)
    .every((x) =>
      words.some(
        (word) => word.size <= LARGEST_CAPTION && y - word.y2 > -2 && y - word.y2 < 6 && Math.abs(word.x1 - x) < 10,
      ),
    );
}

/** The names of the columns often stand over the first line, with nothing drawn around them. */
function headOver({ y, ends }: PartedLine, words: readonly WordBox[]): PartedLine | undefined {
  const over = words.filter(
    ({ x1, x2, baseline, size }) =>
      baseline > y && baseline - y < HEAD_REACH * size && x2 > ends[0] && x1 < ends[ends.length - 1],
  );
  const columnOf = (x: number) => ends.findLastIndex((end) => end <= x + 1);
  const columns = over.map(({ x1, x2 }) => [columnOf(x1), columnOf(x2 - 3)]);
  const areNames = columns.every(([first, last]) => first === last) && new Set(columns.flat()).size > 1;
  return areNames ? { y: Math.max(...over.map(({ y2 }) => y2)) + 2, ends } : undefined;
}

/**
 * Whether a column below the first row waits for entries, as that for the new reading of each meter. Tables that are there
 * to be read have a free cell here and there, and narrow columns that part others.
 */
function isToFillIn(lines: readonly PartedLine[], words: readonly WordBox[]): boolean {
  const { ends } = lines[0];
  const isFree = (row: number, column: number) => {
    const cell = { x1: ends[column], y1: lines[row + 1].y, x2: ends[column + 1], y2: lines[row].y };
    return !words.some((word) => centreIn(cell, word));
  };
  const rows = lines.slice(2).map((_, index) => index + 1);
  const columns = ends.slice(1).map((_, index) => index);
  const open = columns.filter((column) => rows.every((row) => isFree(row, column)));
  const isNamed = open.length === columns.length || rows.every((row) => !isFree(row, 0));
  return rows.length > 0 && isNamed && open.some((column) => ends[column + 1] - ends[column] >= NARROWEST_COLUMN);
}

/** The sides that the cells between such lines would have, and the top of their head. `vertical` are the drawn lines. */
export function sidesOfRows(
  shapes: BoxesAndSegments,
  vertical: readonly RulingLine[],
  words: readonly WordBox[],
): { horizontal: RulingLine[]; vertical: RulingLine[] } {
  const isParted = (upper: PartedLine, { y, ends }: PartedLine) => {
    const middle = (upper.y + y) / 2;
    return vertical.some(
      ({ at, from, to }) => from < middle && middle < to && at > ends[0] - 2 && at < ends[ends.length - 1] + 2,
    );
  };
  const isNext = (upper: PartedLine, line: PartedLine) => {
    const height = upper.y - line.y;
    const isSame =
      line.ends.length === upper.ends.length && line.ends.every((x, at) => Math.abs(x - upper.ends[at]) <= JOINT);
    return isSame && height >= LOWEST_ROW && height <= HIGHEST_ROW && !isParted(upper, line);
  };
  const tables: PartedLine[][] = [];
  for (const line of partedLines(shapes)) {
    const table = tables.at(-1);
    if (table && isNext(table[table.length - 1], line)) table.push(line);
    else tables.push([line]);
  }
  const sides: { horizontal: RulingLine[]; vertical: RulingLine[] } = { horizontal: [], vertical: [] };
  for (const table of tables) {
    if (table.length === 1 || hasCaptions(table[table.length - 1], words)) continue;
    const head = headOver(table[0], words);
    const isHeadOpen = head && !isParted(head, table[0]);
    const lines = isHeadOpen ? [head, ...table] : table;
    if (!isToFillIn(lines, words)) continue;
    if (isHeadOpen) sides.horizontal.push({ at: head.y, from: head.ends[0], to: head.ends[head.ends.length - 1] });
    for (const [index, { y, ends }] of lines.slice(1).entries()) {
      sides.vertical.push(...ends.map((at) => ({ at, from: y, to: lines[index].y })));
    }
  }
  return sides;
}

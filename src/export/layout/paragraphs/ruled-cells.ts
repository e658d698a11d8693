/**
 * The lines that a cell between borders holds. In a row of such cells, they stand on the heights of their neighbours. Many
 * tables only have lines between their rows.
 */

import { groupBy } from '../../../formats/group-by.ts';
import type { Barriers, RulingLine } from '../../../pdf/text/tables/rulings.ts';
import type { TextLine } from '../../../pdf/text/text-lines.ts';

const NUMBER = /^[^\p{L}]*\d[^\p{L}]*$/u;

/** The nearest border on each side of a place; `undefined` where one is missing. */
function bordersAround(lines: readonly RulingLine[], at: number, across: number): [number, number] | undefined {
  const places = lines.filter(({ from, to }) => from < across && to > across).map((line) => line.at);
  const [before, behind] = [places.filter((place) => place < at), places.filter((place) => place >= at)];
  return before.length > 0 && behind.length > 0 ? [Math.max(...before), Math.min(...behind)] : undefined;
}

/** A text that wraps has a neighbour of one line. Where the borders between rows are missing, amounts stand below each other. */
function isOneRow(cells: readonly (readonly TextLine[])[]): boolean {
  return (
    cells.some((lines) => lines.length === 1) &&
    cells.some((lines) => lines.length > 1) &&
    !cells.some((lines) => lines.length > 1 && lines.every(({ text }) => NUMBER.test(text)))
  );
}

interface PlacedLine {
  line: TextLine;
  row: string;
  /** Undefined without borders at its sides. */
  column?: string;
}

const overlap = (a: TextLine, b: TextLine) =>
  a.origin[0] < b.origin[0] + b.width && b.origin[0] < a.origin[0] + a.width;

/** Where no borders part the columns of a row, its texts below each other do. */
function cellsOfRow(members: readonly PlacedLine[]): TextLine[][] {
  if (members.every(({ column }) => column)) {
    return [...groupBy(members, ({ column }) => column).values()].map((cell) => cell.map(({ line }) => line));
  }
  const cells: TextLine[][] = [];
  for (const { line } of members) {
    const own = cells.filter((cell) => cell.some((other) => overlap(other, line)));
    for (const cell of own) cells.splice(cells.indexOf(cell), 1);
    cells.push([...own.flat(), line]);
  }
  return cells;
}

/** By each line that shares its cell with others; only those of cells whose row isn't several rows without borders. */
export function linesByCell(
  lines: readonly TextLine[],
  { horizontal, vertical }: Pick<Barriers, 'horizontal' | 'vertical'>,
): Map<TextLine, readonly TextLine[]> {
  const placed = lines.flatMap((line): PlacedLine[] => {
    const { origin, width, size, dir, text } = line;
    if (dir[0] < 0.999 || !text.trim()) return [];
    const [x, y] = [origin[0] + width / 2, origin[1] + 0.3 * size];
    const [row, column] = [bordersAround(horizontal, y, x), bordersAround(vertical, x, y)];
    return row ? [{ line, row: row.map(Math.round).join(), column: column?.map(Math.round).join() }] : [];
  });
  const rows = [...groupBy(placed, ({ row }) => row).values()].map(cellsOfRow);
  return new Map(rows.filter(isOneRow).flatMap((cells) => cells.flatMap((cell) => cell.map((line) => [line, cell]))));
}

/** The lines that a cell with borders on all sides holds. In a row of such cells, they stand on the heights of their neighbours. */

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

/** By each line that shares its cell with others; only those of cells whose row isn't several rows without borders. */
export function linesByCell(
  lines: readonly TextLine[],
  { horizontal, vertical }: Pick<Barriers, 'horizontal' | 'vertical'>,
): Map<TextLine, readonly TextLine[]> {
  const placed = lines.flatMap((line) => {
    const { origin, width, size, dir, text } = line;
    if (dir[0] < 0.999 || !text.trim()) return [];
    const [x, y] = [origin[0] + width / 2, origin[1] + 0.3 * size];
    const [row, column] = [bordersAround(horizontal, y, x), bordersAround(vertical, x, y)];
    return row && column ? { line, row: row.map(Math.round).join(), column: column.map(Math.round).join() } : [];
  });
  const rows = [...groupBy(placed, ({ row }) => row).values()].map((members) =>
    [...groupBy(members, ({ column }) => column).values()].map((cell) => cell.map(({ line }) => line)),
  );
  return new Map(rows.filter(isOneRow).flatMap((cells) => cells.flatMap((cell) => cell.map((line) => [line, cell]))));
}

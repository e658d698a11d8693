/** Lists of details: every line has a name and its value, and only some of these are numbers. */

import type { Atom } from '../cells/row-atoms.ts';
import { hadNoRoom, OPEN_END, type TableLine } from '../rows/table-rows.ts';
import type { Column } from '../table-columns.ts';

/** Two such lines can also be the names of the columns. */
const FEWEST_LINES = 3;

const isLike = (a: Atom, b: Atom) => a.bold === b.bold && Math.abs(a.size - b.size) < 0.1 * b.size;

/** How many lines name the columns above the first number; the others hold details too, whose values are texts. */
export function countNames(
  above: readonly TableLine[],
  below: readonly TableLine[],
  columns: readonly Column[],
): number {
  const isFull = ({ atoms }: TableLine) => atoms.length === 2;
  const amounts = below.filter(isFull).map(({ atoms }) => atoms);
  if (columns.length !== 2 || amounts.length === 0 || !isFull(above[0])) {
    return above.length;
  }
  const isLikeAmounts = ({ atoms }: TableLine) => atoms.every((atom, column) => isLike(atom, amounts[0][column]));
  const start = above.findIndex((line) => isFull(line) && isLikeAmounts(line));
  const details = above.slice(Math.max(0, start)).filter(isFull);
  if (start < 0 || details.length + start < 2 || !details.every(isLikeAmounts)) return above.length;

  const full = details.map(({ atoms }) => atoms);
  if ([...full, ...amounts].every(([name]) => name.text.endsWith(':'))) return start;
  const isNext = ([name]: readonly Atom[], index: number) =>
    /^[\p{Lu}\d]/u.test(name.text) && !full[index].some(({ text }) => OPEN_END.test(text));
  const next = full.slice(1);
  if (!next.every(isNext)) return above.length;
  const hadRoom = next.filter(([, value], index) => !hadNoRoom(full[index][1], value, columns[1]));
  const areAligned = [...full, ...amounts].every(([, { left }]) => Math.abs(left - full[0][1].left) < 1);
  // Below names of columns the unit isn't repeated beside every number.
  const haveUnits = amounts.some(([, { text }]) => /\d [^\d\s]+$/.test(text));
  const signs = [
    hadRoom.length > 0 && hadRoom.length >= 0.5 * next.length,
    areAligned,
    full.length >= FEWEST_LINES,
    haveUnits,
  ];
  return signs.filter(Boolean).length > 1 ? start : above.length;
}

/** Names of rows that are centred over the whole table: several, of different lengths, have their middle in one place. */

import { type Column, middleOf } from '../table-columns.ts';
import { BAND_START, type TableLine } from './table-rows.ts';

/** In points. */
const SAME_MIDDLE = 1;
const OTHER_BEGINNING = 1.5;
/** In text sizes, from the middle of the first column: names can be centred in that too. */
const LEAST_OFFSET = 2;

export function centredBands(lines: readonly TableLine[], columns: readonly Column[]): ReadonlySet<TableLine> {
  if (columns.length < 3) return new Set();
  const atoms = lines.flatMap((line) => line.atoms);
  const [left, end] = [Math.min(...atoms.map((atom) => atom.left)), Math.max(...atoms.map((atom) => atom.right))];
  const [[, right]] = columns;
  const alone = lines.filter(({ atoms: [atom, ...others], size }) => {
    const middle = middleOf(atom);
    const isInMiddle = middle > left + 0.35 * (end - left) && middle < left + 0.65 * (end - left);
    return (
      others.length === 0 &&
      BAND_START.test(atom.text) &&
      isInMiddle &&
      middle - (left + right) / 2 > LEAST_OFFSET * size
    );
  });
  const isAlike = ({ atoms: [atom] }: TableLine) =>
    alone.some(
      ({ atoms: [other] }) =>
        Math.abs(middleOf(other) - middleOf(atom)) < SAME_MIDDLE && Math.abs(other.left - atom.left) > OTHER_BEGINNING,
    );
  return new Set(alone.filter(isAlike));
}

/** The lines of a row without those that name others. */
export function partAtBands(group: readonly TableLine[], bands: ReadonlySet<TableLine>): TableLine[][] {
  const parts: TableLine[][] = [];
  for (const [index, line] of group.entries()) {
    if (index === 0 || bands.has(line) || bands.has(group[index - 1])) parts.push([line]);
    else parts[parts.length - 1].push(line);
  }
  return parts;
}

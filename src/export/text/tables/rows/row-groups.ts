/** Names in the first column that stand beside the middle of several rows, and belong to all of them. */

import { median } from '../../../../formats/arithmetic.ts';
import { sharedWidth } from '../../../../pdf/text/placed-lines.ts';
import type { FlowRow } from '../../flow-rows.ts';
import type { MergedCell } from '../../flow-text.ts';
import { isNumeric } from '../cells/numeric-text.ts';
import { APPLIES } from '../header/names-or-values.ts';
import { type Column, columnsUnder } from '../table-columns.ts';
import { type TableLine, WIDEST_PITCH } from './table-rows.ts';

/** In text sizes. */
const OFF_CENTRE = 0.3;

interface RowGroup {
  first: TableLine;
  last: TableLine;
}

/** A text alone below that of a full row. */
function isFurtherLine(above: TableLine, { atoms, baseline, size }: TableLine): boolean {
  return atoms.length === 1 && !isNumeric(atoms[0].text) && above.baseline - baseline < WIDEST_PITCH * size;
}

/**
 * Whether the rows of each group have the same names in the next column, as "total", "men" and "women", and that of the
 * group stands beside the middle of them.
 */
function areRepeated(names: readonly { baseline: number }[], rows: readonly TableLine[]): boolean {
  const size = rows.length / names.length;
  const isSame = ({ atoms: [{ text }] }: TableLine, index: number) => text === rows[index % size].atoms[0].text;
  const isInMiddle = ({ baseline }: { baseline: number }, index: number) => {
    const [first, last] = [rows[index * size], rows[(index + 1) * size - 1]];
    return Math.abs((first.baseline + last.baseline) / 2 - baseline) < OFF_CENTRE * first.size;
  };
  return Number.isInteger(size) && size > 2 && rows.every(isSame) && names.every(isInMiddle);
}

/**
 * The lines with every such name in the first row of its group. Only where a name stands between two rows, or the groups
 * are alike, is it plain that names are in the middle; and then the groups have to follow from that, one after another.
 */
export function liftGroupNames(
  lines: readonly TableLine[],
  columns: readonly Column[],
): { lines: readonly TableLine[]; groups: RowGroup[] } {
  const none = { lines, groups: [] };
  const isName = (atom: TableLine['atoms'][number]) => columnsUnder(atom, columns)[0] === 0;
  const names = lines.flatMap((line) => line.atoms.filter(isName).map((atom) => ({ atom, baseline: line.baseline })));
  const rows = lines
    .map((line) => ({ ...line, atoms: line.atoms.filter((atom) => !isName(atom)) }))
    .filter(({ atoms }) => atoms.length > 0);
  if (names.length < 2 || names.length >= rows.length) return none;
  const areAlike = areRepeated(names, rows);
  if (rows.length === lines.length && !areAlike) return none;
  const groups: RowGroup[] = [];
  let start = 0;
  // Such a row is a further line of the one above, and no first of a group. With numbers it is whole, as "männlich".
  const goesOn = (row: number) =>
    !rows[row].atoms.some(({ text }) => isNumeric(text)) &&
    rows[row].atoms.some(
      (atom) =>
        /^\p{Ll}/u.test(atom.text) &&
        !APPLIES.test(atom.text) &&
        rows[row - 1]?.atoms.some((above) => sharedWidth(above, atom) > 0),
    );
  for (const { atom, baseline } of names) {
    const end = rows.findIndex(
      (row, index) =>
        index >= start && Math.abs((rows[start].baseline + row.baseline) / 2 - baseline) < OFF_CENTRE * row.size,
    );
    if (end < 0 || (!areAlike && goesOn(start))) return none;
    rows[start].atoms.unshift(atom);
    groups.push({ first: rows[start], last: rows[end] });
    start = end + 1;
    while (start < rows.length && isFurtherLine(rows[start - 1], rows[start])) start++;
  }
  return start === rows.length ? { lines: rows, groups } : none;
}

const FEWEST_GROUPS = 2;

/**
 * The columns with one more for the names of groups that stand at the left of all others between two rows, as a year beside
 * its quarters: no row has another text there, so that nothing else shows this column.
 */
export function withGroupColumn(rows: readonly FlowRow[], columns: readonly Column[]): Column[] {
  const full = rows.filter(({ pieces }) => pieces.length > 1);
  const pitch = median(full.slice(1).map(({ baseline }, index) => full[index].baseline - baseline)) ?? 0;
  const isName = ({ pieces: [piece, ...others], baseline, size }: FlowRow, index: number) => {
    const [above, below] = [rows[index - 1], rows[index + 1]];
    if (others.length > 0 || !above || !below || above.pieces.length < 2 || below.pieces.length < 2) return false;
    const isBeside = [above, below].every(({ left }) => piece.right < left && Math.abs(left - above.left) < 1);
    return (
      isBeside &&
      Math.abs((above.baseline + below.baseline) / 2 - baseline) < OFF_CENTRE * size &&
      above.baseline - below.baseline < Math.max(WIDEST_PITCH * size, 1.1 * pitch)
    );
  };
  const names = rows.filter(isName);
  if (names.length < FEWEST_GROUPS) return [...columns];
  const left = Math.min(...names.map((row) => row.left));
  const below = rows.slice(rows.indexOf(names[0]) - 1);
  // Of an odd number of rows, the one in the middle has the name on its own line.
  const isBesideRow = ({ pieces: [first, second] }: FlowRow) =>
    Math.abs(first.left - left) < 1 && second !== undefined && second.left < columns[0][1];
  const named = below.filter((row) => names.includes(row) || isBesideRow(row));
  const right = Math.max(...named.map(({ pieces: [first] }) => first.right));
  const start = Math.min(...below.flatMap((row) => (named.includes(row) ? (row.pieces[1]?.left ?? []) : row.left)));
  const [[, end], ...others] = columns;
  // A row that names all groups, as their total, begins where they do.
  const areOne = left < columns[0][0] + 1 && start > right && columns[0][1] > start;
  return areOne ? [[left, right], [start, end], ...others] : [...columns];
}

/** `rows` are the lines of each row, of which the first is at `top` in the table. */
export function mergeGroups(
  groups: readonly RowGroup[],
  rows: readonly (readonly TableLine[])[],
  top: number,
): MergedCell[] {
  const rowOf = (line: TableLine) => rows.findIndex((row) => row.includes(line));
  return groups.flatMap(({ first, last }) => {
    const [start, end] = [rowOf(first), rowOf(last)];
    return end > start ? { row: top + start, column: 0, rows: end - start + 1, columns: 1 } : [];
  });
}

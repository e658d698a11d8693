/** Rows of a timetable in which one text stands over all columns, as "Große Pause" beside its time. */

import { wholeLines } from '../../../../pdf/text/tables/ruled-tables.ts';
import type { Barriers } from '../../../../pdf/text/tables/rulings.ts';
import { isNumeric } from '../cells/numeric-text.ts';
import type { Atom } from '../cells/row-atoms.ts';
import { APPLIES } from '../header/names-or-values.ts';
import { type Column, columnsUnder, isAligned, middleOf } from '../table-columns.ts';
import type { TableLine } from './table-rows.ts';

const FEWEST_COLUMNS = 3;
/** In text sizes. */
const OFF_CENTRE = 1.2;

/** Where a table may end at its right: with its last texts or its lines. */
function endsOf(columns: readonly Column[], rulings: Barriers | undefined): number[] {
  const [left, right] = [columns[0][0], columns[columns.length - 1][1]];
  const across = wholeLines(rulings?.horizontal ?? []).filter(({ from, to }) => from < left + 2 && to > right - 2);
  return [right, ...across.map(({ to }) => to)];
}

/** The first of the columns that the last text of a row stands over, or undefined. */
export function columnOfBreak(
  group: readonly TableLine[],
  lines: readonly TableLine[],
  columns: readonly Column[],
  rulings: Barriers | undefined,
): number | undefined {
  const [{ atoms }] = group;
  const text = atoms[atoms.length - 1];
  const start = atoms.length - 1;
  if (group.length > 1 || start < 1 || columns.length - start < FEWEST_COLUMNS) return undefined;
  // A cross in the middle column is that of this column.
  if (isNumeric(text.text) || APPLIES.test(text.text)) return undefined;
  if (atoms.some((atom, index) => index < start && columnsUnder(atom, columns).some((column) => column !== index))) {
    return undefined;
  }
  const inColumn = (atom: Atom) => columnsUnder(atom, columns)[0] === columnsUnder(text, columns)[0];
  const others = lines.flatMap((line) => (line === group[0] ? [] : line.atoms.filter(inColumn)));
  const isOver = (end: number) => Math.abs((columns[start][0] + end) / 2 - middleOf(text)) < OFF_CENTRE * text.size;
  return endsOf(columns, rulings).some(isOver) && !others.some(({ left, right }) => isAligned(text, [left, right]))
    ? start
    : undefined;
}

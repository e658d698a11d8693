/** The lines below a table with which a text of its last row goes on. */

import { isInNumber } from '../../../../pdf/text/page-blocks.ts';
import { sharedWidth } from '../../../../pdf/text/placed-lines.ts';
import type { Barriers } from '../../../../pdf/text/tables/rulings.ts';
import type { FlowRow } from '../../flow-rows.ts';
import { isNumeric } from '../cells/numeric-text.ts';
import { rowAtoms } from '../cells/row-atoms.ts';
import { hasNumbers, isNumber } from '../header/names-or-values.ts';
import { type Column, columnsUnder, middleOf } from '../table-columns.ts';
import { distance, ROOM_ABOVE_TITLE, usualDistance } from './centred-rows.ts';
import {
  areNumberedAlike,
  hadNoRoom,
  isDivided,
  NARROWEST_PITCH,
  NEARER_THAN_ROWS,
  WIDEST_INDENT,
  WIDEST_PITCH,
} from './table-rows.ts';

/** In text sizes: between the last row and a note below the table there is more, as cells have edges. */
const WIDEST_LINE_PITCH = 1.4;

interface EndedTable {
  rows: readonly FlowRow[];
  /** As wide as a blank in its text. */
  blank: number;
  columns: readonly Column[];
}

/** Texts of cells that go on behind their dot. */
const ABBREVIATION =
  /\s(?:einschl|inkl|incl|zzgl|abzgl|bzw|ca|evtl|ggf|mind|max|vgl|versch|z\. ?B|u\. ?a|Dr|Prof|Nr|St)\.$/;

const FEWEST_BELOW_EVERY = 2;
const FEWEST_NUMBERED_ROWS = 3;

/** How many of the lines below a table these are. */
export function countContinued(
  lone: readonly FlowRow[],
  { rows, blank, columns }: EndedTable,
  rulings: Barriers | undefined,
): number {
  const isFull = ({ pieces }: FlowRow) => pieces.length > 1;
  const nearest = Math.min(
    ...rows.slice(1).flatMap((row, index) => (isFull(row) && isFull(rows[index]) ? distance(rows[index], row) : [])),
  );
  const countLike = (above: FlowRow, line: FlowRow) =>
    rows.slice(1).filter((row, index) => {
      const isAsFar = Math.abs(distance(rows[index], row) - distance(above, line)) < 0.05;
      return row.pieces.length === 1 && Math.abs(row.left - line.left) < 1 && isAsFar;
    }).length;
  // As a code stands below the number of every row.
  const numbered = rows.filter((row) => isFull(row) && hasNumbers(row)).length;
  const isBelowEvery = (above: FlowRow, line: FlowRow) =>
    numbered > FEWEST_BELOW_EVERY && countLike(above, line) === numbered - 1;
  const extent: Column = [columns[0][0], columns[columns.length - 1][1]];
  const isParted = (upper: number, lower: number) => isDivided(upper, lower, extent, rulings);
  const areAllParted = rows.slice(1).every((row, index) => isParted(rows[index].baseline, row.baseline));
  // The line below the last row stands below this one.
  const isAboveBorder = (above: FlowRow, { baseline, size }: FlowRow) =>
    areAllParted && !isParted(above.baseline, baseline) && isParted(baseline, baseline - WIDEST_PITCH * size);
  // As the second number of an account does below the other rows.
  const isUsual = (above: FlowRow, line: FlowRow) => isNumeric(line.pieces[0].text) && countLike(above, line) > 1;
  const isNamedAlike = ({ pieces: [{ text, left }] }: FlowRow) =>
    rows.filter(({ pieces: [name] }) => Math.abs(name.left - left) < 1 && areNumberedAlike(name.text, text)).length >=
    FEWEST_NUMBERED_ROWS;
  const count = lone.findIndex((line, index) => {
    const [above, next] = [...rows.slice(-2), ...lone.slice(0, index)].toReversed();
    if (isNamedAlike(line) && distance(above, line) < ROOM_ABOVE_TITLE * usualDistance(rows)) return false;
    if (index === 0 && isUsual(above, line)) return false;
    const [piece] = line.pieces;
    const atomAbove = (row: FlowRow) => rowAtoms(row, blank).find((atom) => sharedWidth(atom, piece) > 0);
    // Other texts of the row can be centred beside the two lines.
    const upper = atomAbove(above) ?? (next && distance(above, line) < NARROWEST_PITCH ? atomAbove(next) : undefined);
    const [first, end] = columnsUnder({ ...piece, gap: 0 }, columns);
    // As the purposes of bookings run on below the code beside their kind.
    const runsOn = ({ pieces, left, right }: FlowRow) =>
      pieces.length === 1 && Math.abs(left - line.left) < 1 && right > columns[first][1] + 1;
    const isWithin = first === end || (first > 0 && columns[end + 1] && rows.some(runsOn));
    if (!upper || !isWithin || distance(above, line) > WIDEST_PITCH) return true;
    if (isInNumber(upper.text, piece.text) || (/\d-$/.test(upper.text) && /^\d/.test(piece.text))) return false;
    const isAligned = [upper.left - piece.left, middleOf(upper) - middleOf(piece)].some((by) => Math.abs(by) < 2);
    // At the left edge it may be a note below the table.
    const isWithinSentence = /^\p{Ll}/u.test(piece.text) && !/[.:;]$/.test(upper.text);
    const indent = piece.left - upper.left;
    const isHanging = isWithinSentence && indent > 0 && indent < WIDEST_INDENT * piece.size;
    // Nearer than any two rows stand, it goes on as a text above it did.
    const isNearer = distance(above, line) < NEARER_THAN_ROWS * nearest && countLike(above, line) > 0;
    // So does what has no room beside the text above, as other single lines of the table.
    const [own] = rowAtoms(line, blank);
    const isCut = countLike(above, line) > 0 && hadNoRoom(upper, own, columns[first]) && !/[.:;]$/.test(upper.text);
    // Without other single lines, the last row alone shows it: its text had no room and its next line is near.
    const isNearCut =
      distance(above, line) < Math.min(NEARER_THAN_ROWS * nearest, WIDEST_LINE_PITCH) &&
      upper.bold === own.bold &&
      // What is longer would have left room for its first word above.
      own.right < Math.max(columns[first][1], upper.right + own.words[0].right - own.left + own.size) &&
      /\p{L}.* /u.test(upper.text) &&
      hadNoRoom(upper, own, columns[first]) &&
      (!/[.:;]$/.test(upper.text) || ABBREVIATION.test(upper.text));
    // The end of a sentence can be a number, as in "sections 6–24".
    const endsText =
      /\p{L}.* /u.test(upper.text) && Math.abs(upper.left - piece.left) < 1 && hadNoRoom(upper, own, columns[first]);
    return (
      !(isAligned || isHanging) ||
      !(
        first > 0 ||
        isWithinSentence ||
        isNearer ||
        isCut ||
        isNearCut ||
        isBelowEvery(above, line) ||
        isAboveBorder(above, line)
      ) ||
      (isNumber(piece) && !endsText)
    );
  });
  return count < 0 ? lone.length : count;
}

/** Rows whose texts are centred beside each other: a short one stands between two lines of a long one. */

import { median } from '../../../../formats/arithmetic.ts';
import { joinBlockLines } from '../../../../pdf/text/page-blocks.ts';
import { sharedWidth } from '../../../../pdf/text/placed-lines.ts';
import { type FlowPiece, type FlowRow, type FlowWord, withWords } from '../../flow-rows.ts';
import { type Atom, rowAtoms, WIDER_THAN_BLANK } from '../cells/row-atoms.ts';
import { areAligned } from '../header/headed-columns.ts';
import { hasNumbers } from '../header/names-or-values.ts';
import { isUnitOfColumns } from '../header/units.ts';
import { NARROWEST_PITCH } from './table-rows.ts';

export const distance = (above: CentredRow, row: FlowRow) =>
  ((above.parts?.at(-1) ?? above).baseline - row.baseline) / Math.max(above.size, row.size);

/** In text sizes. */
export const LARGEST_ROW_DISTANCE = 3;

export const usualDistance = (run: readonly FlowRow[]) =>
  median(run.slice(1).map((row, index) => distance(run[index], row))) ?? LARGEST_ROW_DISTANCE;

/** How much further than its rows a table stands from the title of the next. */
export const ROOM_ABOVE_TITLE = 1.3;

/** Several rows that are one, because their texts are centred beside each other. */
export interface CentredRow extends FlowRow {
  parts?: FlowRow[];
}

export const plainRows = (rows: readonly CentredRow[]): FlowRow[] => rows.flatMap((row) => row.parts ?? row);

/** The texts of a row, parted at gaps behind which one of another row begins. */
const partBelow = ({ pieces }: FlowRow, { pieces: others }: FlowRow, blank: number): FlowPiece[] =>
  pieces.flatMap((piece) => {
    const isStart = ({ left }: FlowWord, index: number) =>
      left - piece.words[index - 1].right > WIDER_THAN_BLANK * blank * piece.size &&
      others.some((other) => Math.abs(other.left - left) < 1);
    const starts = [0, ...piece.words.flatMap((word, index) => (index > 0 && isStart(word, index) ? index : []))];
    return starts.length > 1
      ? starts.map((start, part) => withWords(piece, piece.words.slice(start, starts[part + 1])))
      : piece;
  });

/** The texts of both rows, with those below each other put together. */
function joinTexts(upper: CentredRow, lower: FlowRow, blank: number): CentredRow {
  const pieces = partBelow(upper, lower, blank);
  for (const piece of partBelow(lower, upper, blank)) {
    const index = pieces.findIndex((other) => sharedWidth(other, piece) > 0);
    if (index < 0) pieces.push(piece);
    else {
      const other = pieces[index];
      const text = joinBlockLines([other.text, piece.text]);
      const [left, right] = [Math.min(other.left, piece.left), Math.max(other.right, piece.right)];
      pieces[index] = { ...other, text, left, right, words: [{ text, left, right }] };
    }
  }
  return {
    ...upper,
    pieces: pieces.sort((a, b) => a.left - b.left),
    left: Math.min(upper.left, lower.left),
    right: Math.max(upper.right, lower.right),
    parts: [...(upper.parts ?? [upper]), lower],
  };
}

/** How many texts of a row stand below one of another. */
function countBelow(upper: FlowRow, lower: FlowRow, blank: number): number {
  const above = rowAtoms(upper, blank);
  return rowAtoms(lower, blank).filter((atom) => above.some((other) => sharedWidth(other, atom) > 0)).length;
}

const isOverSeveral = (name: Atom, below: FlowRow) =>
  below.pieces.filter((other) => sharedWidth(other, name) > 0).length > 1;

/** Whether the texts of a row rather name several of the row below each than go on there. */
function areGroups(upper: FlowRow, below: FlowRow, blank: number): boolean {
  if (rowAtoms(upper, blank).every((name) => isOverSeveral(name, below))) return true;
  // The name of the first column stands beside them.
  const names = upper.pieces.filter(({ right }) => right > below.left);
  return names.length > 1 && below.pieces.length >= 2 * names.length;
}

/** Whether none of the texts of a row begins, ends or has its middle where the one above it does. */
function areShifted(upper: FlowRow, lower: FlowRow, blank: number): boolean {
  const above = rowAtoms(upper, blank);
  return !rowAtoms(lower, blank).some((atom) =>
    above.some((other) => sharedWidth(other, atom) > 0 && areAligned(other, atom)),
  );
}

/** Whether long texts go on in the row below. */
function breaksOff(upper: FlowRow, lower: FlowRow, blank: number): boolean {
  const above = rowAtoms(upper, blank);
  const pairs = rowAtoms(lower, blank).flatMap((atom) => {
    const other = above.find((one) => sharedWidth(one, atom) > 0);
    return other ? [[other, atom]] : [];
  });
  const isText = ({ text }: Atom) => text.split(' ').length > 2;
  return pairs.every(([other]) => isText(other)) && pairs.some(([, atom]) => /^\p{Ll}/u.test(atom.text));
}

/** Names of columns above what these are counted in, as years above "EUR million": two rows. */
const areAboveUnits = (upper: FlowRow, lower: FlowRow) =>
  upper.pieces.length > lower.pieces.length &&
  !hasNumbers(upper) &&
  lower.pieces.every(({ text }) => isUnitOfColumns(text));

/** A short text beside the middle of a long one stands between two of its lines. */
export function joinCentred(rows: readonly FlowRow[], blank: number): CentredRow[] {
  const joined: CentredRow[] = [];
  // Numbers may stand on both sides of the text; the headings of several columns aren't one row for that.
  const isBeside = (upper: FlowRow | undefined, lower: FlowRow | undefined) =>
    upper &&
    lower &&
    distance(upper, lower) < NARROWEST_PITCH &&
    (sharedWidth(upper, lower) < 0 ||
      ((hasNumbers(upper) || hasNumbers(lower)) && countBelow(upper, lower, blank) === 0));
  // Two lines of some cells, and the rest of their row at half the height; but not the names of the columns.
  const isAround = (index: number) => {
    const [before, upper, row, lower, after] = rows.slice(Math.max(0, index - 2), index + 3);
    if (index < 2 || !lower || upper.pieces.length !== lower.pieces.length) return false;
    if (Math.max(row.pieces.length, upper.pieces.length) < 2) return false;
    if (upper.pieces.length > 1 && countBelow(upper, lower, blank) < lower.pieces.length) return false;
    const height = upper.baseline - lower.baseline;
    return (
      distance(upper, row) < NARROWEST_PITCH &&
      Math.abs(upper.baseline + lower.baseline - 2 * row.baseline) < 0.1 * row.size &&
      countBelow(upper, row, blank) + countBelow(row, lower, blank) === 0 &&
      before.baseline - upper.baseline > height &&
      !(after && lower.baseline - after.baseline < height) &&
      rows.slice(0, index - 1).some(({ pieces }) => pieces.length > 1)
    );
  };
  for (const [index, row] of rows.entries()) {
    const [above, below] = [rows[index - 1], rows[index + 1]];
    // Beside the first column two full lines are two rows, and the text is the name of both.
    const isName =
      above &&
      below &&
      row.right < above.left &&
      countBelow(above, below, blank) > 1 &&
      !breaksOff(above, below, blank);
    const areBeside = (isBeside(above, row) && isBeside(row, below)) || isAround(index);
    const isMiddle =
      areBeside &&
      countBelow(above, below, blank) > 0 &&
      !isName &&
      !areAboveUnits(above, below) &&
      !areGroups(above, below, blank) &&
      !areShifted(above, below, blank);
    // Where the row has begun with such texts, its middle line may fill all columns.
    const goesOn = above && distance(above, row) < NARROWEST_PITCH && countBelow(above, row, blank) === 0;
    const parts = joined.at(-1)?.parts;
    const isEnd =
      (isBeside(above, row) || goesOn) &&
      parts?.at(-1) === above &&
      !parts?.some(
        (part) => areGroups(part, row, blank) || rowAtoms(part, blank).some((name) => isOverSeveral(name, row)),
      );
    if (isMiddle || isEnd) joined[joined.length - 1] = joinTexts(joined[joined.length - 1], row, blank);
    else joined.push(row);
  }
  return joined;
}

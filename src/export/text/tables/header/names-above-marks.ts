/** Names of narrow columns that hold only crosses or the like: they can stand as close as the words of one text. */

import { type FlowPart, type FlowPiece, type FlowRow, isRow, withWords } from '../../flow-rows.ts';
import { middleOf } from '../table-columns.ts';
import { APPLIES } from './names-or-values.ts';

const FEWEST_MARKS = 3;
/** In text sizes. */
const OFF_MIDDLE = 0.35;
const FARTHEST_ROW = 3;

/** The marks in the rows below, as far as these follow each other. */
function marksBelow(rows: readonly FlowRow[], index: number): FlowPiece[] {
  const end = rows.findIndex(
    (row, at) =>
      at > index && rows[at - 1].baseline - row.baseline > FARTHEST_ROW * Math.max(row.size, rows[at - 1].size),
  );
  return rows.slice(index + 1, end < 0 ? undefined : end).flatMap(({ pieces }) => {
    return pieces.slice(1).filter(({ text }) => APPLIES.test(text));
  });
}

/** The parts of a text at its widest blanks, as few as have every place of a mark in the middle of one of its own. */
function partsAbove(piece: FlowPiece, marks: readonly FlowPiece[]): FlowPiece[] {
  const { words, size } = piece;
  const isSame = (a: number, b: number) => Math.abs(a - b) < OFF_MIDDLE * size;
  const places: number[] = [];
  for (const mark of marks) {
    const middle = middleOf(mark);
    if (middle > piece.left && middle < piece.right && !places.some((place) => isSame(place, middle)))
      places.push(middle);
  }
  if (places.length < 2) return [piece];
  const blanks = words.slice(1).map(({ left }, index) => left - words[index].right);
  for (const least of blanks.toSorted((a, b) => b - a)) {
    const starts = [0, ...blanks.flatMap((blank, index) => (blank > least - 0.01 ? index + 1 : []))];
    const parts = starts.map((start, index) => withWords(piece, words.slice(start, starts[index + 1])));
    const named = places.map((place) => parts.findIndex((part) => isSame(middleOf(part), place)));
    if (!named.includes(-1) && new Set(named).size === places.length) return parts;
  }
  return [piece];
}

export function partNamesAboveMarks(parts: readonly FlowPart[]): FlowPart[] {
  const rows = parts.filter(isRow);
  if (rows.flatMap(({ pieces }) => pieces).filter(({ text }) => APPLIES.test(text)).length < FEWEST_MARKS)
    return [...parts];
  return parts.map((part) => {
    if (!isRow(part) || part.pieces.some(({ text }) => APPLIES.test(text))) return part;
    const marks = marksBelow(rows, rows.indexOf(part));
    if (marks.length < FEWEST_MARKS) return part;
    return { ...part, pieces: part.pieces.flatMap((piece) => partsAbove(piece, marks)) };
  });
}

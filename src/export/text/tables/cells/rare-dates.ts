/** A first column that hardly any row of a page fills, as the dates of a list that goes on there. */

import { type FlowRow, withPieces, withWords } from '../../flow-rows.ts';

const FEWEST_ROWS = 4;
/** Of the rows of a table. */
const LEAST_SHARE = 0.8;
/** In points. */
const SAME_PLACE = 0.3;
const DATE = /^\d{1,2}\.\d{1,2}\.(?:\d{2}|\d{4})?$/;

/** Parts a date from the text behind it, which begins exactly where nearly all rows do. */
export function partRareDates<Row extends FlowRow>(rows: readonly Row[]): Row[] {
  const full = rows.filter(({ pieces }) => pieces.length > 1);
  const isAt = (left: number) => (other: { left: number }) => Math.abs(other.left - left) < SAME_PLACE;
  const start = full.find(({ left }) => full.filter(isAt(left)).length >= LEAST_SHARE * full.length)?.left;
  if (start === undefined || full.length < FEWEST_ROWS) return [...rows];
  return rows.map((row) => {
    const [first, ...others] = row.pieces;
    const [date, next] = first.words;
    if (!next || !isAt(start)(next) || !DATE.test(date.text)) return row;
    const pieces = [withWords(first, [date]), withWords(first, first.words.slice(1)), ...others];
    return { ...row, ...withPieces(row, pieces) };
  });
}

/** Quarters, months and the like behind a year that stands only beside the first of them, as in "2019 I", "II", "III". */

import { type FlowPart, type FlowPiece, isRow, withWords } from '../../flow-rows.ts';
import { YEAR } from './numeric-text.ts';

/** In points. */
const TOLERANCE = 1;
const FEWEST_FURTHER = 2;

/** Where a text begins behind the year that its row begins with. */
const startBehindYear = ({ words: [first, second] }: FlowPiece) =>
  second && YEAR.test(first.text) ? second.left : undefined;

/** Parts a year from the text behind it, where the next rows all begin exactly below this, as in a column of its own. */
export function partAfterYears(parts: readonly FlowPart[]): FlowPart[] {
  const rows = parts.map((part) => (isRow(part) && part.pieces.length > 1 ? part : undefined));
  return parts.map((part, index) => {
    const row = rows[index];
    const start = row && startBehindYear(row.pieces[0]);
    if (!row || start === undefined) return part;
    const below = rows.slice(index + 1);
    const end = below.findIndex((other) => !other || Math.abs(other.left - start) > TOLERANCE);
    if ((end < 0 ? below.length : end) < FEWEST_FURTHER) return part;
    const [first, ...others] = row.pieces;
    return {
      ...row,
      pieces: [withWords(first, first.words.slice(0, 1)), withWords(first, first.words.slice(1)), ...others],
    };
  });
}

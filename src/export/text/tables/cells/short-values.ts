/** The values of a calendar or a matrix, which stand nearer to each other than the columns of other tables do. */

import { type FlowPart, type FlowRow, withWords } from '../../flow-rows.ts';

/** In letters. */
const LONGEST_VALUE = 3;
const FEWEST_VALUES = 4;
const FEWEST_ROWS = 3;
/** In text sizes; a blank is narrower. */
const NARROWEST_GAP = 0.5;

function isOfValues(part: FlowPart): part is FlowRow {
  if ('kind' in part || part.isLabel) return false;
  const words = part.pieces.flatMap((piece) => piece.words);
  return (
    words.length >= FEWEST_VALUES &&
    words.every(({ text }) => text.length <= LONGEST_VALUE) &&
    words.slice(1).every(({ left }, index) => left - words[index].right > NARROWEST_GAP * part.size)
  );
}

export function partShortValues(parts: readonly FlowPart[]): readonly FlowPart[] {
  if (parts.filter(isOfValues).length < FEWEST_ROWS) return parts;
  return parts.map((part) => {
    if (!isOfValues(part)) return part;
    return { ...part, pieces: part.pieces.flatMap((piece) => piece.words.map((word) => withWords(piece, [word]))) };
  });
}

/** Lines of justified text in narrow columns: their blanks can be as wide as the gaps between the cells of a table. */

import { inRows, type PlacedLine } from './placed-lines.ts';

/** In text sizes. */
const EVEN = 0.05;
const WIDEST_BLANK = 5;
const FARTHEST_TEXT = 6;

/** What ends at the same edge may as well be a column of a table, unless it is a line of text. */
const WORDS_OF_TEXT = 4;

/** The numbers of a row could stand at even distances by chance. */
const WORDS_PER_NUMBER = 3;

/** The pieces between which the gaps are equally wide; the last piece of one part can begin the next. */
function evenParts(row: readonly PlacedLine[]): PlacedLine[][] {
  const parts: PlacedLine[][] = [];
  let width = Number.NaN;
  for (const [index, piece] of row.slice(1).entries()) {
    const before = row[index];
    const gap = piece.left - before.right;
    if (Math.abs(gap - width) < EVEN * row[0].line.size) parts.at(-1)!.push(piece);
    else parts.push([before, piece]);
    width = gap;
  }
  return parts;
}

/** The pieces of each such line, from left to right: all its blanks are equally wide, and it ends where text near it does. */
export function justifiedLines(lines: readonly PlacedLine[]): PlacedLine[][] {
  const isJustified = (part: readonly PlacedLine[]) => {
    const { baseline, right, line } = part.at(-1)!;
    const words = part.filter((piece) => /\p{L}/u.test(piece.line.text)).length;
    return (
      part.length > 2 &&
      // The first word may have a bullet.
      part.slice(1).every((piece) => !piece.line.text.trim().includes(' ')) &&
      words >= WORDS_PER_NUMBER * (part.length - words) &&
      part[1].left - part[0].right < WIDEST_BLANK * line.size &&
      lines.some((other) => {
        const distance = Math.abs(other.baseline - baseline) / line.size;
        const isText = other.line.text.split(' ').length >= WORDS_OF_TEXT;
        return isText && distance < FARTHEST_TEXT && Math.abs(other.right - right) < EVEN * line.size;
      })
    );
  };
  return inRows(lines).flatMap((row) => evenParts(row).filter(isJustified));
}

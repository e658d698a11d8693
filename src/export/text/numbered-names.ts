/** Spreadsheets print a number right up to the name in the next column: "10042 Weiß & Söhne" are two cells. */

import { type FlowPart, type FlowPiece, type FlowRow, withWords } from './flow-rows.ts';

const FEWEST_NUMBERS = 3;
/** In points. */
const TOLERANCE = 0.6;

const isRow = (part: FlowPart): part is FlowRow => 'pieces' in part;

/** Where the name begins behind a number such as that of an account. */
function nameAfterNumber({ words }: FlowPiece): number | undefined {
  const isNumbered = words.length > 1 && /^\d{3,}$/.test(words[0].text) && /\p{L}/u.test(words[1].text);
  return isNumbered ? words[1].left : undefined;
}

/** Parts them where a text that stands alone, as the name of the column does, begins exactly above or below the names. */
export function partNumberedNames(parts: readonly FlowPart[]): FlowPart[] {
  const rows = parts.filter(isRow);
  const names = rows.flatMap(({ pieces }) => pieces.map(nameAfterNumber)).filter((left) => left !== undefined);
  if (names.length < FEWEST_NUMBERS) return [...parts];
  const starts = rows.flatMap(({ pieces }) => pieces.slice(1).filter(({ text }) => /\p{L}/u.test(text)));
  const isStart = (left: number | undefined) => {
    const isHere = (other: number) => left !== undefined && Math.abs(other - left) < TOLERANCE;
    return starts.some((start) => isHere(start.left)) && names.filter(isHere).length >= FEWEST_NUMBERS;
  };
  const part = (piece: FlowPiece) =>
    isStart(nameAfterNumber(piece))
      ? [withWords(piece, piece.words.slice(0, 1)), withWords(piece, piece.words.slice(1))]
      : piece;
  return parts.map((row) => (isRow(row) ? { ...row, pieces: row.pieces.flatMap(part) } : row));
}

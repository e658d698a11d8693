/** Lines in narrow cells whose blanks were stretched up to the right edge of the cell, so that they look like columns. */

import { type FlowPart, type FlowPiece, type FlowRow, type FlowWord, withWords } from '../../flow-rows.ts';

/** In text sizes. */
const WIDEST_BLANK = 2;
const UNEVEN = 0.05;
const LINE_DISTANCE = 1.6;

const isRow = (part: FlowPart | undefined): part is FlowRow => part !== undefined && 'pieces' in part;

const blankBefore = (words: readonly FlowWord[], index: number) => words[index].left - words[index - 1].right;

/** The words from a text on that are one line, which breaks off within a word: "mit", "Würst-". */
function stretchedWords(words: readonly FlowWord[], size: number): readonly FlowWord[] {
  const end = words.findIndex(
    (_, index) => index > 0 && Math.abs(blankBefore(words, index) - blankBefore(words, 1)) > UNEVEN * size,
  );
  const own = words.slice(0, end < 0 ? undefined : end);
  const isLine = own.length > 1 && blankBefore(own, 1) < WIDEST_BLANK * size && /\p{Ll}-$/u.test(own.at(-1)!.text);
  return isLine ? own : [];
}

function joinPieces(pieces: readonly FlowPiece[], goesOn: (piece: FlowPiece) => boolean): FlowPiece[] {
  const [piece, ...rest] = pieces;
  if (!piece) return [];
  const line = goesOn(piece)
    ? stretchedWords(
        pieces.flatMap(({ words }) => words),
        piece.size,
      )
    : [];
  if (line.length === 0) return [piece, ...joinPieces(rest, goesOn)];
  const text = line.map((word) => word.text).join(' ');
  const behind = pieces.flatMap((other) => {
    const words = other.words.filter((word) => !line.includes(word));
    return words.length > 0 ? withWords(other, words) : [];
  });
  const whole = withWords(piece, [{ text, left: line[0].left, right: line[line.length - 1].right }]);
  return [whole, ...joinPieces(behind, goesOn)];
}

/** Makes each of them one text without blanks where a column could begin. */
export function joinStretchedLines(parts: readonly FlowPart[]): FlowPart[] {
  return parts.map((row, index) => {
    const below = parts[index + 1];
    if (!isRow(row) || !isRow(below) || row.baseline - below.baseline > LINE_DISTANCE * row.size) return row;
    const goesOn = ({ left }: FlowPiece) =>
      below.pieces.some((piece) => Math.abs(piece.left - left) < 1 && /^\p{Ll}/u.test(piece.text));
    return { ...row, pieces: joinPieces(row.pieces, goesOn) };
  });
}

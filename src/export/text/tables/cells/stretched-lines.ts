/** Lines whose blanks were stretched up to the right edge of a narrow cell or column of text, so that they look like columns. */

import { type FlowPart, type FlowPiece, type FlowRow, type FlowWord, withWords } from '../../flow-rows.ts';
import { OPEN_END } from '../rows/table-rows.ts';
import { isNumeric } from './numeric-text.ts';
import { SMALLEST_GAP } from './row-atoms.ts';

/** In text sizes. */
const WIDEST_BLANK = 2;
const UNEVEN = 0.05;
const LINE_DISTANCE = 1.6;
/** In blanks. */
const WIDER_BEHIND_STOP = 0.4;

const isRow = (part: FlowPart | undefined): part is FlowRow => part !== undefined && 'pieces' in part;

const blankBefore = (words: readonly FlowWord[], index: number) => words[index].left - words[index - 1].right;

/** So many words with the same blanks between them are no row of columns. */
const FEWEST_EVEN_WORDS = 4;
const SAME_BLANK = 0.01;
const FEWEST_NUMBERS = 2;

function areEven(words: readonly FlowWord[], size: number): boolean {
  const blanks = words.slice(1).map((_, index) => blankBefore(words, index + 1));
  return (
    words.length >= FEWEST_EVEN_WORDS &&
    Math.max(...blanks) - Math.min(...blanks) < SAME_BLANK * size &&
    words.every(({ text }) => /\p{L}{2}/u.test(text))
  );
}

/** The words from a text on that have the same blanks between them. */
function wordsOfLine(words: readonly FlowWord[], size: number): readonly FlowWord[] {
  // Typesetters stretch the blanks behind a comma or a full stop further.
  const isBehindStop = (index: number) => /\p{L}[.,;:!?]$/u.test(words[index - 1].text);
  const plain = words.findIndex((_, index) => index > 0 && !isBehindStop(index));
  const blank = plain > 0 ? blankBefore(words, plain) : 0;
  const end = words.findIndex((_, index) => {
    const more = index > 0 ? blankBefore(words, index) - blank : 0;
    return (
      more < -UNEVEN * size || more > (index > 0 && isBehindStop(index) ? WIDER_BEHIND_STOP * blank : UNEVEN * size)
    );
  });
  const own = words.slice(0, end < 0 ? undefined : end);
  return own.length > 1 && blank < WIDEST_BLANK * size ? own : [];
}

/** Whether such a line breaks off within a word ("mit", "Würst-") or has even blanks. */
const isStretched = (line: readonly FlowWord[], size: number, isOfNumbers: boolean) =>
  line.length > 0 && (/\p{Ll}-$/u.test(line.at(-1)!.text) || (isOfNumbers && areEven(line, size)));

const FEWEST_OPEN_WORDS = 3;

/** Whether the words that a line with wide blanks has in one cell can't end here, as "Kinder  und". */
function isOpen(line: readonly FlowWord[], all: readonly FlowWord[], size: number): boolean {
  if (line.length < FEWEST_OPEN_WORDS || blankBefore(line, 1) < SMALLEST_GAP * size) return false;
  const next = all[line.length];
  const isWhole = !next || next.left - line[line.length - 1].right > 1.5 * blankBefore(line, 1);
  return isWhole && OPEN_END.test(line.map(({ text }) => text).join(' ')) && /^\p{Ll}+$/u.test(line.at(-1)!.text);
}

/** A line with the words behind it that a mere blank parts from it: kerning makes that before an "A" narrower. */
function withNearWords(line: readonly FlowWord[], { words, size }: FlowPiece): readonly FlowWord[] {
  const isWord = ({ text }: FlowWord) => /^\p{L}{2}/u.test(text);
  const start = words.indexOf(line[line.length - 1]) + 1;
  const end = words.findIndex(
    (word, index) =>
      index >= start && !(isWord(word) && isWord(words[index - 1]) && blankBefore(words, index) < SMALLEST_GAP * size),
  );
  return start > 0 ? [...line, ...words.slice(start, end < 0 ? undefined : end)] : line;
}

/** The pieces with the words of a line as one text. */
function withLine(pieces: FlowPiece[], line: readonly FlowWord[]): FlowPiece[] {
  const whole = {
    text: line.map(({ text }) => text).join(' '),
    left: line[0].left,
    right: line[line.length - 1].right,
  };
  return pieces.flatMap((piece) => {
    const words = piece.words.flatMap((word) => (word === line[0] ? whole : line.includes(word) ? [] : word));
    return words.length > 0 ? withWords(piece, words) : [];
  });
}

function joinPieces(pieces: readonly FlowPiece[], below: FlowRow, isOfNumbers: boolean): FlowPiece[] {
  const [piece, ...rest] = pieces;
  if (!piece) return [];
  const all = pieces.flatMap(({ words }) => words);
  const even = wordsOfLine(all, piece.size);
  const next = below.pieces.filter(({ left }) => Math.abs(left - piece.left) < 1);
  const goesOn = next.some(({ text }) => isOfNumbers || /^\p{Ll}/u.test(text));
  const isLine =
    (goesOn && isStretched(even, piece.size, isOfNumbers)) || (next.length > 0 && isOpen(even, all, piece.size));
  if (!isLine) return [piece, ...joinPieces(rest, below, isOfNumbers)];
  const line = withNearWords(even, pieces.find(({ words }) => words.includes(even[even.length - 1])) ?? piece);
  const text = line.map((word) => word.text).join(' ');
  const behind = pieces.flatMap((other) => {
    const words = other.words.filter((word) => !line.includes(word));
    return words.length > 0 ? withWords(other, words) : [];
  });
  const whole = withWords(piece, [{ text, left: line[0].left, right: line[line.length - 1].right }]);
  return [whole, ...joinPieces(behind, below, isOfNumbers)];
}

/** Makes each of them one text without blanks where a column could begin. */
export function joinStretchedLines(parts: readonly FlowPart[]): FlowPart[] {
  return parts.map((row, index) => {
    const below = parts[index + 1];
    if (!isRow(row) || !isRow(below) || row.baseline - below.baseline > LINE_DISTANCE * row.size) return row;
    // In a row of numbers, also a line with even blanks that goes on with a name.
    const isOfNumbers =
      below.pieces.length === 1 &&
      below.left > row.left + 1 &&
      row.pieces.filter(({ text }) => isNumeric(text)).length >= FEWEST_NUMBERS;
    return { ...row, pieces: joinPieces(row.pieces, below, isOfNumbers) };
  });
}

/** The words that stand together from an edge on, with the same blanks between them. */
function evenWords({ pieces, size }: FlowRow, edge: number, widest = WIDEST_BLANK): readonly FlowWord[] {
  const words = pieces.flatMap((piece) => piece.words);
  const own = words.slice(words.findIndex(({ left }) => Math.abs(left - edge) < 1));
  const end = own.findIndex(
    (_, index) =>
      index > 0 &&
      (blankBefore(own, index) > widest * size ||
        Math.abs(blankBefore(own, index) - blankBefore(own, 1)) > UNEVEN * size),
  );
  return own.slice(0, end < 0 ? undefined : end);
}

/** Of a row; the first line of a paragraph can be indented. */
const LEAST_WIDTH_ACROSS = 0.9;
/** In one of two lines with the same edges. */
const FEWEST_STRETCHED_WORDS = 3;
/** Others with the same edges: then also short lines at the left are text. */
const FEWEST_LINES_ALIKE = 3;

/**
 * Makes lines that fill a narrow cell one text each: they go on below and reach the right edge of their column. Where
 * their last blank is, other texts of this column have a word, or another line fills it with other blanks.
 */
export function joinFilledLines(parts: readonly FlowPart[]): FlowPart[] {
  const rows = parts.filter(isRow);
  const startsAt = (row: FlowRow, edge: number) =>
    row.pieces.some(({ words }) => words.some(({ left }) => Math.abs(left - edge) < 1));
  // In a line of text above or below the table, some word begins at any edge.
  const runsAcross = (other: FlowRow, row: FlowRow) =>
    other.pieces.length === 1 &&
    row.pieces.length > 2 &&
    other.right > row.right - 1 &&
    other.right - other.left > LEAST_WIDTH_ACROSS * (row.right - row.left);
  const filledWords = (row: FlowRow, edge: number) => {
    const words = evenWords(row, edge);
    const [last, before] = [words[words.length - 1], words[words.length - 2]];
    if (!before || !/\p{L}/u.test(before.text) || !/^\p{L}{2}/u.test(last.text)) return [];
    if (last.left - before.right < SMALLEST_GAP * row.size) return [];
    const others = rows.filter((other) => other !== row && startsAt(other, edge) && !runsAcross(other, row));
    const all = row.pieces.flatMap((piece) => piece.words);
    const next = all[all.indexOf(last) + 1];
    const isColumn = next && rows.filter((other) => startsAt(other, next.left)).length > FEWEST_LINES_ALIKE;
    // Lines of the text above and below the table reach over the next column too.
    const ends = others
      .flatMap((other) => evenWords(other, edge, SMALLEST_GAP).at(-1) ?? [])
      .filter(({ right }) => !isColumn || right < next.left);
    if (ends.some(({ right }) => right > last.right + 1)) return [];
    const isCrossed = ends.some(({ left, right }) => left < before.right && right > last.left + 1);
    // Few words at the left can as well be the number and the name of a row.
    const isInside = words.length >= FEWEST_EVEN_WORDS || words[0].left > row.left + 1;
    const isLikeIt = (other: FlowRow) => {
      const line = evenWords(other, edge);
      return (
        Math.max(line.length, words.length) >= FEWEST_STRETCHED_WORDS &&
        Math.min(line.length, words.length) > 1 &&
        Math.abs(line[line.length - 1].right - last.right) < 1 &&
        Math.abs(blankBefore(line, 1) - blankBefore(words, 1)) > UNEVEN * row.size
      );
    };
    const isLine = isInside ? isCrossed || others.some(isLikeIt) : others.filter(isLikeIt).length >= FEWEST_LINES_ALIKE;
    return isLine ? words : [];
  };
  return parts.map((row, index) => {
    const below = parts[index + 1];
    if (!isRow(row) || !isRow(below) || row.baseline - below.baseline > LINE_DISTANCE * row.size) return row;
    const edges = below.pieces.flatMap(({ left }) => (left > row.left - 1 ? left : []));
    const lines = edges.map((edge) => filledWords(row, edge)).filter(({ length }) => length > 0);
    return lines.length > 0 ? { ...row, pieces: lines.reduce(withLine, row.pieces) } : row;
  });
}

const LEAST_SHARE_OF_WORDS = 0.7;

/** The blanks of a line of several words, in text sizes, where all are equally wide; behind a full stop or comma, some are wider. */
function evenBlank({ pieces, size }: FlowRow): number | undefined {
  const words = pieces.flatMap((piece) => piece.words);
  const blanks = words
    .slice(1)
    .flatMap((_, index) => (/[.,;:!?]$/.test(words[index].text) ? [] : blankBefore(words, index + 1) / size));
  const areWords = words.filter(({ text }) => /\p{L}{2}/u.test(text)).length >= LEAST_SHARE_OF_WORDS * words.length;
  return blanks.length > 1 && areWords && Math.max(...blanks) - Math.min(...blanks) < UNEVEN ? blanks[0] : undefined;
}

const haveSameEdges = (a: FlowRow, b: FlowRow) => Math.abs(a.left - b.left) < 1 && Math.abs(a.right - b.right) < 1;

/**
 * Makes lines of running text one text each: their blanks are even, and others than in the next line with the same edges.
 * Texts in columns stand as far apart in the next row.
 */
export function joinJustifiedLines(parts: readonly FlowPart[]): FlowPart[] {
  const blanks = parts.map((part) => (isRow(part) ? evenBlank(part) : undefined));
  const isBesideText = (row: FlowRow, index: number) =>
    [index - 1, index + 1].some((at) => {
      const [other, blank] = [parts[at], blanks[at]];
      if (!isRow(other) || blank === undefined || !haveSameEdges(row, other)) return false;
      const isNear = Math.abs(row.baseline - other.baseline) < LINE_DISTANCE * row.size;
      return isNear && Math.abs(blank - (blanks[index] ?? 0)) > UNEVEN;
    });
  return parts.map((row, index) => {
    // Dots fill the last line of a dish up to the same edge.
    if (!isRow(row) || row.pieces.length < 2 || row.hasLeader || !isBesideText(row, index)) return row;
    const words = row.pieces.flatMap((piece) => piece.words);
    if (blanks[index] === undefined && words.length > 2) return row;
    const text = words.map((word) => word.text).join(' ');
    return { ...row, pieces: [withWords(row.pieces[0], [{ text, left: row.left, right: row.right }])] };
  });
}

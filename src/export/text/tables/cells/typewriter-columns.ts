/**
 * Tables in typewriter letters. All of these are equally wide, so that the columns show on a grid, however close they
 * stand: often only a blank parts two of them, as it does the words of one text.
 */

import { type FlowPart, type FlowPiece, type FlowRow, type FlowWord, withWords } from '../../flow-rows.ts';
import { isNumeric, THOUSANDS, YEAR } from './numeric-text.ts';

const FEWEST_ROWS = 4;
const FEWEST_WORDS = 5;
/** In text sizes. */
const SAME_WIDTH = 0.01;
const LARGEST_ROW_DISTANCE = 3;
/** In letters: how far words may lie beside the grid. */
const OFF_GRID = 0.2;

/** Lines that are made of characters. */
const DRAWN_LINE = /^[-−–—=_+| ]{4,}$/;

/** A word on the grid: from a letter to the one behind its last. */
interface GridWord extends FlowWord {
  start: number;
  end: number;
  piece: FlowPiece;
}

type GridRow = readonly GridWord[];

/** In text sizes; `undefined` for a row whose letters aren't equally wide. */
function letterWidth({ pieces }: FlowRow): number | undefined {
  const widths = pieces.flatMap(({ words, size }) =>
    words.map(({ text, left, right }) => (right - left) / text.length / size),
  );
  return widths.every((width) => Math.abs(width - widths[0]) < SAME_WIDTH) ? widths[0] : undefined;
}

/** The rows on one grid; `undefined` where their words don't stand on it. */
function onGrid(rows: readonly FlowRow[]): GridRow[] | undefined {
  // Digits alone are equally wide in most fonts.
  if (rows.flatMap(wordsOf).filter(({ text }) => /\p{L}{3}/u.test(text)).length < FEWEST_WORDS) return undefined;
  const origin = Math.min(...rows.map(({ left }) => left));
  const letter = letterWidth(rows[0])! * rows[0].size;
  let isOn = true;
  const placed = rows.map(({ pieces }) =>
    pieces.flatMap((piece) =>
      piece.words.map((word) => {
        const place = (word.left - origin) / letter;
        const start = Math.round(place);
        isOn &&= Math.abs(place - start) < OFF_GRID;
        return { ...word, piece, start, end: start + Math.round((word.right - word.left) / letter) };
      }),
    ),
  );
  return isOn ? placed : undefined;
}

/** Where no row has a letter, from left to right. */
function blanksOf(rows: readonly GridRow[]): [start: number, end: number][] {
  const words = rows.flat().sort((a, b) => a.start - b.start);
  const blanks: [number, number][] = [];
  let end = words[0]?.end ?? 0;
  for (const word of words) {
    if (word.start > end) blanks.push([end, word.start]);
    end = Math.max(end, word.end);
  }
  return blanks;
}

const areSame = (places: readonly number[]) => places.every((place) => place === places[0]);

/** Apart from a long text that reaches over its column. */
const areSigns = (cells: readonly GridRow[]) =>
  cells.filter((cell) => cell.some(({ text }) => /[\p{L}\d]/u.test(text))).length <= 0.2 * cells.length;

/** The blanks that part columns: a single one also where the texts beside it stand as those of two columns do. */
function seamsOf(names: readonly GridRow[], rows: readonly GridRow[]): [start: number, end: number][] {
  const count = (isThere: (word: GridWord) => boolean) => rows.filter((row) => row.some(isThere)).length;
  // Long texts can have one where all others have ended. Beside it, columns begin or end.
  const isEdge = ([start, end]: readonly [number, number]) =>
    Math.max(
      count((word) => word.start === end),
      count((word) => word.end === start),
    ) > 2 || areSame(rows.flatMap((row) => row.find((word) => word.start >= end)?.end ?? []));
  const blanks = blanksOf(rows).filter(([start, end]) => end - start > 1 || isEdge([start, end]));
  const isParting = ([start, end]: readonly [number, number], index: number) => {
    if (end - start > 1) return true;
    const [from, to] = [blanks[index - 1]?.[1] ?? 0, blanks[index + 1]?.[0] ?? Number.POSITIVE_INFINITY];
    const sidesOf = (row: GridRow) => {
      const before = row.filter((word) => word.end > from && word.end <= start);
      const behind = row.filter((word) => word.start >= end && word.start < to);
      return before.length > 0 && behind.length > 0 ? [{ before, behind }] : [];
    };
    if (names.some((row) => row.some((word) => word.start < end && word.end > start))) return false;
    const sides = rows.flatMap(sidesOf);
    // As the "//" in lines of a program, which belongs to the words behind it.
    if (areSigns(sides.map(({ before }) => before)) || areSigns(sides.map(({ behind }) => behind))) return false;
    // A sign alone names no column.
    const named = names.flatMap(sidesOf).filter(({ behind: [{ text }] }) => !/^[€$£]$/.test(text));
    const isNamedApart = named.some(({ before, behind }) => behind[0].start - before[before.length - 1].end > 1);
    if (sides.length < FEWEST_ROWS - 1) return false;
    const endsBefore = sides.map(({ before }) => before[before.length - 1].end);
    // As in "102 804" and "1 882 381".
    const areThousands = sides.every(
      ({ before, behind }) => /^[-+−–]?\d{1,3}$/.test(before[before.length - 1].text) && THOUSANDS.test(behind[0].text),
    );
    if (areThousands && !isNamedApart) return false;
    const areEven =
      areSame(endsBefore) ||
      areSame(sides.map(({ behind }) => behind[0].start)) ||
      areSame(sides.map(({ behind }) => behind[behind.length - 1].end));
    const isWide =
      isNamedApart || sides.some(({ before, behind }) => behind[0].start - before[before.length - 1].end > 1);
    // As single figures below single letters.
    const areNamed = named.some(
      ({ before, behind }) => before[before.length - 1].end === start && behind[0].start === end,
    );
    // Units also stand behind numbers of any length, but below one name.
    const isAtRight = areSame(endsBefore) && !areSame(sides.map(({ before }) => before[0].start)) && named.length > 0;
    return areEven && (isWide || isAtRight || areNamed);
  };
  return blanks.filter(isParting);
}

/** A name is one word from here on, so that nothing parts it again. */
function cellOf(words: readonly GridWord[], isName: boolean): FlowPiece {
  const whole = withWords(words[0].piece, [...words]);
  const { text, left, right } = whole;
  return isName ? { ...whole, words: [{ text, left, right }] } : whole;
}

/** The words of a row, parted where `isParted` says so. */
function partWords(row: GridRow, isParted: (before: GridWord, word: GridWord) => boolean): GridWord[][] {
  const parts: GridWord[][] = [];
  for (const [index, word] of row.entries()) {
    if (index === 0 || isParted(row[index - 1], word)) parts.push([]);
    parts[parts.length - 1].push(word);
  }
  return parts;
}

const isDrawnLine = ({ pieces }: FlowRow) => pieces.every(({ text }) => DRAWN_LINE.test(text));

function partRun(all: readonly FlowRow[]): readonly FlowRow[] {
  const run = all.filter((row) => !isDrawnLine(row));
  const grid = run.length < FEWEST_ROWS ? undefined : onGrid(run);
  if (!grid) return all;
  const holdsNumber = (row: GridRow) => row.some(({ text }) => /\d/.test(text) && isNumeric(text) && !YEAR.test(text));
  const first = grid.findIndex(holdsNumber);
  const [names, rows] = [grid.slice(0, Math.max(0, first)), grid.slice(Math.max(0, first))];
  if (rows.length < FEWEST_ROWS - 1) return all;
  const seams = seamsOf(names, rows);
  if (seams.length === 0) return all;
  const isAtSeam = (before: GridWord, word: GridWord) =>
    seams.some(([start, end]) => start < word.start && end > before.end);
  const columnsUnder = ({ start, end }: GridWord) =>
    [-1, ...seams.keys()].filter((at) => start < (seams[at + 1]?.[0] ?? end) && end > (seams[at]?.[1] ?? start - 1));
  const lowest = names.at(-1) ?? [];
  // Names stand as close, and can reach over the blanks between what stands below them.
  const areTwoNames = (before: GridWord, word: GridWord) => {
    const [first, second] = [before, word].map(columnsUnder);
    if (first.length === 0 || second.length === 0 || first.some((column) => second.includes(column))) return false;
    // Above the names of its columns, that of a group can have a blank where these meet.
    const below = [first, second].map((own) =>
      lowest.find((other) => columnsUnder(other).some((column) => own.includes(column))),
    );
    return lowest.includes(word) || !below[0] || !below[1];
  };
  return all.map((row) => {
    const index = run.indexOf(row);
    if (index < 0) return row;
    const isName = index < names.length;
    const areParted = (before: GridWord, word: GridWord) =>
      word.start - before.end > 1 ||
      (isName
        ? isAtSeam(before, word) && areTwoNames(before, word)
        : isAtSeam(before, word) || before.piece !== word.piece);
    return { ...row, pieces: partWords(grid[index], areParted).map((cell) => cellOf(cell, isName)) };
  });
}

const wordsOf = ({ pieces }: FlowRow) => pieces.flatMap(({ words }) => words);

/** With wide gaps, mostly numbers, or words where the cells of the row above begin or end. */
function holdsCells(row: FlowRow, above: FlowRow | undefined): boolean {
  const words = wordsOf(row);
  const numbers = words.filter(({ text }) => /\d/.test(text) && isNumeric(text));
  if (row.pieces.length > 1 || (numbers.length > 1 && numbers.length >= 0.5 * words.length)) return true;
  const cells = above?.pieces.slice(1) ?? [];
  const isBelow = ({ left, right }: FlowPiece) =>
    words.some((word) => Math.abs(word.left - left) < 1 || Math.abs(word.right - right) < 1);
  return numbers.length > 0 && cells.length > 1 && cells.every(isBelow);
}

const isNextLine = (row: FlowRow, above: FlowRow) =>
  Math.abs(row.size - above.size) < 0.01 &&
  Math.abs(letterWidth(row)! - letterWidth(above)!) < SAME_WIDTH &&
  above.baseline - row.baseline < LARGEST_ROW_DISTANCE * above.size;

export function partTypewriterColumns(parts: readonly FlowPart[]): FlowPart[] {
  const found: FlowPart[] = [];
  let run: FlowRow[] = [];
  const close = () => {
    found.push(...partRun(run));
    run = [];
  };
  for (const part of parts) {
    const isOfRun =
      !('kind' in part) && !part.isLabel && (holdsCells(part, run.at(-1)) || isDrawnLine(part)) && letterWidth(part);
    if (!isOfRun || (run.length > 0 && !isNextLine(part, run[run.length - 1]))) close();
    if (isOfRun) run.push(part);
    else found.push(part);
  }
  close();
  return found;
}

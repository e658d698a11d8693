/** Rows of tables that hold texts of several lines: each begins with a line that fills all columns. */

import { isNumeric } from '../cells/numeric-text.ts';
import type { Atom } from '../cells/row-atoms.ts';
import { type Column, isAligned } from '../table-columns.ts';
import {
  areNumberedAlike,
  beginsAnew,
  hadNoRoom,
  OPEN_END,
  ROUNDING,
  type TableLine,
  textsByColumn,
  WIDEST_PITCH,
} from './table-rows.ts';

const FEWEST_ROWS = 3;
/** In how many columns texts take several lines; in a table of numbers it is only the first. */
const FEWEST_TEXT_COLUMNS = 2;
/** Of the further lines; a text can also end its line early. */
const LEAST_WRAPPED_SHARE = 0.8;

/** In distances of the lines of one text. */
const ROOM_BETWEEN_ROWS = 1.3;
/** In text sizes: the lines of one text are mostly nearer. */
const PITCH_OF_ROWS = 1.35;

/** Which lines can begin a row: where all behind some room fill all columns, only these. */
function rowBeginnings(
  lines: readonly TableLine[],
  texts: readonly ReadonlyMap<number, Atom>[],
  columns: readonly Column[],
): boolean[] {
  const steps = lines.map(({ baseline }, index) => (index > 0 ? lines[index - 1].baseline - baseline : 0));
  const pitch = Math.min(...steps.slice(1));
  const areApart = steps.map((step, index) => index === 0 || step > ROOM_BETWEEN_ROWS * pitch);
  const begins = texts.filter((_, index) => areApart[index]);
  const areRows = begins.length >= FEWEST_ROWS && begins.every(({ size }) => size === columns.length);
  return areRows ? areApart : lines.map(() => true);
}

/**
 * Whether a line is a row with an empty cell, as "Mittwoch" and "8–13 Uhr" below "Dienstag", "8–12 Uhr" and "geschlossen":
 * its texts would have had no room above either, because the column is only as wide as they are.
 */
function isRowWithGap(
  cells: ReadonlyMap<number, Atom>,
  above: ReadonlyMap<number, Atom>,
  areAsFarAsRows: boolean,
): boolean {
  const beginsCell = ([column, { text }]: [number, Atom]) =>
    /^[\p{Lu}\d]/u.test(text) && !OPEN_END.test(above.get(column)?.text ?? '');
  const isLikeAbove = ([column, { text }]: [number, Atom]) => areNumberedAlike(above.get(column)?.text ?? '', text);
  const texts = [...cells];
  return cells.has(0) && cells.size > 1 && texts.every(beginsCell) && (areAsFarAsRows || texts.some(isLikeAbove));
}

/** The lines by row, where one column has a single line in each of them. `undefined` for all other tables. */
export function textRows(lines: readonly TableLine[], columns: readonly Column[]): TableLine[][] | undefined {
  const texts = lines.map((line) => textsByColumn(line, columns));
  // All texts of a row can take several lines; then some of the second ones are in the middle of a sentence.
  const countWithinSentence = (index: number) =>
    [...texts[index]].filter(([column, atom]) => {
      const above = texts[index - 1]?.get(column);
      // An amount such as "10 Mio. €" is whole, and so is "nicht enthalten" where more would have had room.
      const isOpen = above && / /.test(above.text) && !/\d.*[€%]$/.test(above.text);
      return /^\p{Ll}/u.test(atom.text) && isOpen && hadNoRoom(above, atom, columns[column]);
    }).length;
  const canBegin = rowBeginnings(lines, texts, columns);
  // The last one can be missing, where nothing can go on with the name of the row before.
  const isFilled = (cells: ReadonlyMap<number, Atom>, index: number) =>
    cells.size === columns.length ||
    (index > 0 &&
      columns.length > FEWEST_ROWS &&
      cells.size === columns.length - 1 &&
      !cells.has(columns.length - 1) &&
      cells.has(0) &&
      !texts[index - 1].has(0));
  const stepTo = (index: number) => lines[index - 1].baseline - lines[index].baseline;
  const isWhole = (cells: ReadonlyMap<number, Atom>) => cells.size === columns.length;
  const betweenRows = Math.min(
    ...texts.flatMap((cells, index) => (index > 0 && isWhole(cells) && isWhole(texts[index - 1]) ? stepTo(index) : [])),
  );
  const isOwn = (cells: ReadonlyMap<number, Atom>, index: number) =>
    index > 0 &&
    isRowWithGap(
      cells,
      texts[index - 1],
      stepTo(index) > Math.max(betweenRows - ROUNDING, PITCH_OF_ROWS * lines[index].size),
    );
  const isFull = texts.map(
    (cells, index) =>
      (isFilled(cells, index) || isOwn(cells, index)) &&
      canBegin[index] &&
      countWithinSentence(index) < FEWEST_TEXT_COLUMNS,
  );
  // The names of the columns can end on one line, so that the longer ones begin above it.
  const first = isFull.indexOf(true);
  const further = texts.flatMap((_, index) => (isFull[index] || index < first ? [] : index));
  const isBeginning = ([column, text]: [number, Atom], index: number) => {
    const below = texts[index + 1].get(column);
    return column > 0 && below !== undefined && isAligned(text, [below.left, below.right]);
  };
  const areBeginnings = (cells: ReadonlyMap<number, Atom>, index: number) =>
    cells.size <= 0.5 * columns.length && [...cells].every((cell) => isBeginning(cell, index));
  if (first < 0 || !texts.slice(0, first).every(areBeginnings)) return undefined;
  if (isFull.filter(Boolean).length < FEWEST_ROWS) return undefined;

  const goOn = further.flatMap((index) =>
    [...texts[index]].map(([column, text]) => {
      const above = texts[index - 1].get(column);
      const isNear = lines[index - 1].baseline - lines[index].baseline < WIDEST_PITCH * text.size;
      // As in "1 January" and "2007".
      const areTexts = above && !isNumeric(above.text) && (!isNumeric(text.text) || / /.test(above.text));
      if (!areTexts || !isNear || above.bold !== text.bold) return undefined;
      // Behind a single word, as "ja", a small letter may just as well begin the next row.
      const isWithin = / |-$/.test(above.text) && !beginsAnew(above, text, columns[column]);
      return { column, isWrapped: isWithin || hadNoRoom(above, text, columns[column]) };
    }),
  );
  const known = goOn.filter((one) => one !== undefined);
  const wrapped = known.filter(({ isWrapped }) => isWrapped);
  if (known.length < goOn.length || wrapped.length < LEAST_WRAPPED_SHARE * goOn.length) return undefined;
  const isOfTexts = (_: Column, column: number) => texts.every((cells) => !isNumeric(cells.get(column)?.text ?? ''));
  const isText =
    new Set(wrapped.map(({ column }) => column)).size >= FEWEST_TEXT_COLUMNS ||
    columns.filter(isOfTexts).length > FEWEST_TEXT_COLUMNS;
  if (!isText) return undefined;

  const rows: TableLine[][] = [];
  for (const [index, line] of lines.entries()) {
    if (index === 0 || (isFull[index] && index > first)) rows.push([line]);
    else rows[rows.length - 1].push(line);
  }
  return rows;
}

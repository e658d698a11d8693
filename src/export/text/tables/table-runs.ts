/** Finds runs of rows that make a table, with the texts that stand between them. */

import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import type { FlowPart, FlowPiece, FlowRow } from '../flow-rows.ts';
import { partUneven } from './beside-tables.ts';
import { CAPTION } from './caption.ts';
import { beginsItem, isItemNumber } from './cells/item-number.ts';
import { isNumeric, isPriced, YEAR } from './cells/numeric-text.ts';
import { partRareDates } from './cells/rare-dates.ts';
import { type Atom, rowAtoms, usualBlank } from './cells/row-atoms.ts';
import { partAtFrames } from './frames.ts';
import { areClasses, areCounted, hasNumbers, isDate, isNumber } from './header/names-or-values.ts';
import { areNotes, endsWithScale, holdsAxis, isFilled, isNoTable } from './no-table.ts';
import {
  type CentredRow,
  distance,
  joinCentred,
  LARGEST_ROW_DISTANCE,
  plainRows,
  ROOM_ABOVE_TITLE,
  usualDistance,
} from './rows/centred-rows.ts';
import { countContinued } from './rows/continued-text.ts';
import { withGroupColumn } from './rows/row-groups.ts';
import { isDivided, WIDEST_PITCH } from './rows/table-rows.ts';
import { joinWrappedNames } from './rows/wrapped-names.ts';
import { type Column, columnsOf, columnsUnder, isAligned } from './table-columns.ts';

/** Of rows whose texts stand exactly below each other. */
const LARGEST_ALIGNED_DISTANCE = 8;
/** In words. */
const LONGEST_SUBHEADING = 12;
const COMPARED_ROWS = 4;
const WIDEST_CAPTION_PITCH = 1.5;
export const LONGEST_HEADER = 4;
/** Lines without a column beside them, between two rows of a table: those that begin in the first column, and others. */
const MOST_LONE_LINES = 3;
const MOST_LINES_OF_CELL = 12;
/** Bills of quantities describe the work in full. */
const MOST_LINES_OF_ITEM = 100;

/** A table as it is found; rows can still join it. */
export interface Found {
  rows: CentredRow[];
  /** As wide as a blank in its text. */
  blank: number;
  columns: Column[];
}

/** A note below the table, whose words happen to stand far apart. */
function isNote(atoms: readonly Atom[], columns: readonly Column[]): boolean {
  const spans = atoms.map((atom) => columnsUnder(atom, columns));
  const wide = spans.findIndex(([first, last]) => last > first);
  // In the last row of a table one text can stand in several columns, behind values in their own.
  const own = atoms.slice(0, Math.max(0, wide));
  const isValue = (atom: Atom, index: number) => isAligned(atom, columns[spans[index][0]]);
  const isRow = own.length > 1 && own.some(({ text }) => /\d{2}/.test(text) && isNumeric(text)) && own.every(isValue);
  return wide >= 0 && !isRow && !atoms.slice(1).some(({ text }) => isNumeric(text));
}

export function findTable(read: readonly FlowRow[], pageBlank: number): Found | undefined {
  const rows = partRareDates(read);
  if (rows.filter(({ pieces }) => pieces.length > 1).length < 2) return undefined;
  const blank = usualBlank(rows, pageBlank);
  const atoms = rows.map((row) => rowAtoms(row, blank));
  const columns = columnsOf(atoms, blank);
  if (columns.length < 2 || isNoTable(plainRows(rows)) || !isFilled(atoms, columns)) return undefined;
  if (holdsAxis(atoms, columns)) return undefined;
  if (areNotes(rows) || (atoms.length > 2 && endsWithScale(atoms))) return undefined;
  return { rows, blank, columns: withGroupColumn(rows, columns) };
}

/** The share of a row's texts that stand below those of the last rows. */
function alignedShare(row: FlowRow, run: readonly FlowRow[], blank: number): number {
  const above = run
    .filter((other) => other.pieces.length > 1)
    .slice(-COMPARED_ROWS)
    .flatMap((other) => rowAtoms(other, blank));
  const placesOf = ({ left, right }: Atom) => [left, right, (left + right) / 2];
  const isBelow = (atom: Atom) => {
    const places = placesOf(atom);
    return above.some((other) => placesOf(other).some((place, index) => Math.abs(place - places[index]) < 2));
  };
  const atoms = rowAtoms(row, blank);
  return atoms.filter(isBelow).length / atoms.length;
}

/** The first line of an item, whose amounts stand beside or below a later one. */
const isItem = ({ pieces }: FlowRow) => beginsItem(pieces.map(({ text }) => text));

/** Whether a row only has the amounts of the item above it. */
function areAmountsOfItem({ pieces, left }: FlowRow, run: readonly FlowRow[]): boolean {
  const item = run.findLast((row) => row.pieces.length > 1);
  return item !== undefined && isItem(item) && left > item.pieces[0].right && isNumeric(pieces[pieces.length - 1].text);
}

/** The header of the next table, rather than the next lines of texts. */
const namesColumns = (row: FlowRow, run: readonly FlowRow[]) =>
  !hasNumbers(row) &&
  !isItem(row) &&
  !row.pieces.every(({ text }) => /^\p{Ll}/u.test(text)) &&
  run.filter(hasNumbers).length > 1;

/** In text sizes. */
const WIDEST_TITLE_BLANK = 1.3;

/** Larger than the row below, and only its blanks are wide. */
const isSpacedTitle = ({ pieces, size }: FlowRow, below: FlowRow) =>
  size > 1.15 * below.size &&
  pieces.slice(1).every(({ left }, index) => left - pieces[index].right < WIDEST_TITLE_BLANK * size);

const isBold = ({ pieces }: FlowRow) => pieces.every(({ bold }) => bold);

/** Whether a row is set like the names of the columns, and none between them is but sums. */
const isBoldAgain = (row: FlowRow, [names, ...rows]: readonly FlowRow[]) =>
  isBold(row) &&
  isBold(names) &&
  rows.every((other) => !isBold(other) || hasNumbers(other)) &&
  (rows.length === 0 || !rows.every(isBold));

const areYears = ({ text }: FlowPiece) => text.split(' ').every((word) => YEAR.test(word));

/** More lines part the rows of a table, and not it from the next. */
const MOST_LINES_IN_TABLE = 2;
const FEWEST_ROWS_ABOVE_LINE = 4;

/** Whether a line ends the table above a title, though the rows above have hardly any between them. */
function endsAtLine(run: readonly FlowRow[], title: FlowRow, rulings: Barriers | undefined): boolean {
  const extent: Column = [Math.min(...run.map(({ left }) => left)), Math.max(...run.map(({ right }) => right))];
  const isParted = (upper: FlowRow, lower: FlowRow) => isDivided(upper.baseline, lower.baseline, extent, rulings);
  const inside = run.slice(1).filter((row, index) => isParted(run[index], row)).length;
  return (
    run.length >= FEWEST_ROWS_ABOVE_LINE &&
    inside <= MOST_LINES_IN_TABLE &&
    run.length > 2 * inside + 1 &&
    isParted(run[run.length - 1], title)
  );
}

/** As in "¹ Geschätzt." and "* p < 0.05": below a table, and above the title of the next. */
const FOOTNOTE = /^(?:[¹²³⁴-⁹*∗†‡]+|\d\)) ?\p{L}/u;

/** The same with wide blanks between its parts, as between the levels of significance. */
const isFootnote = ({ pieces }: FlowRow) =>
  /^\D/.test(pieces[0].text) &&
  FOOTNOTE.test(pieces.map(({ text }) => text).join(' ')) &&
  !pieces.slice(1).some(isNumber);

/** Whether the first of some rows names the columns of another table, below its title, and both are whole tables. */
function beginsTable(
  rows: readonly FlowRow[],
  run: readonly FlowRow[],
  [title, ...others]: readonly FlowRow[],
  { blank, rulings }: { blank: number; rulings: Barriers | undefined },
) {
  const [row] = rows;
  const isBelowLine = endsAtLine(run, title, rulings) || (others.length > 0 && FOOTNOTE.test(title.pieces[0].text));
  const isNamed = row.pieces.some(({ text }) => /^\p{L}/u.test(text));
  const isName = (piece: FlowPiece) =>
    /^\p{L}/u.test(piece.text) || (isBelowLine && areYears(piece)) || (isNamed && (isDate(piece) || areYears(piece)));
  if (!row.pieces.every(isName)) return false;
  if (!isBelowLine) {
    const isFar = distance(run[run.length - 1], title) >= ROOM_ABOVE_TITLE * usualDistance(run);
    if (!isBoldAgain(row, run) && (!isFar || alignedShare(row, run, blank) > 0.5)) return false;
  }
  const isApart = (below: FlowRow, index: number) =>
    index > 1 && distance(rows[index - 1], below) > ROOM_ABOVE_TITLE * distance(row, rows[1]);
  const end = rows.findIndex(isApart);
  return [[...run], rows.slice(0, end < 0 ? rows.length : end)].every((table) => findTable(table, blank));
}

/** Whether a row repeats the names of the columns, or the first of them: below a further title they begin another table. */
function repeatsNames(row: FlowRow, run: readonly FlowRow[]): boolean {
  const { pieces } = row;
  const isSame = pieces.every(({ text }, index) => text === run[0].pieces[index]?.text);
  return pieces.length > (isBoldAgain(row, run) ? 1 : 2) && isSame;
}

/** As in "PreK–8" and "9–12": the names of columns, though some hold only numbers. */
const areGrades = ({ pieces }: FlowRow) =>
  pieces.filter(({ text }) => /\p{L}/u.test(text)).length >= 0.5 * pieces.length &&
  pieces.filter(isNumber).every(({ text }) => /^\d{1,3}[-–]\d{1,3}$/.test(text));

/** As in "Zugänge" and "31.12.2022": the names of columns, though some are dates. */
const areDated = ({ pieces }: FlowRow) => pieces.filter(isNumber).every(isDate);

/** Whether a row can belong to the table above: rows far apart, or behind a line of text, have to fit its columns. */
function isNext(row: FlowRow, run: readonly FlowRow[], lone: readonly FlowRow[], blank: number): boolean {
  const above = lone.at(-1) ?? run[run.length - 1];
  const gap = distance(above, row);
  // Whether it does belong shows with the next row.
  if (row.pieces.length === 1) return gap < LARGEST_ALIGNED_DISTANCE;
  if (gap < LARGEST_ROW_DISTANCE && areAmountsOfItem(row, run)) return true;
  const share = alignedShare(row, run, blank);
  if (run.length === 1 && isSpacedTitle(run[0], row) && share < 0.5) return false;
  // The first row of a page, and the title of the table below it.
  const isSheetHeader = run.length === 1 && lone.length > 0 && distance(run[0], lone[0]) > LARGEST_ROW_DISTANCE;
  if (isSheetHeader && share <= 0.5) return false;
  // The names of the columns may be centred above texts that are not.
  const isFirst = run.length === 1 && run[0].pieces.length === row.pieces.length;
  if (gap > LARGEST_ROW_DISTANCE) {
    const isOther = run.length > 1 && isBoldAgain(row, run) && namesColumns(row, run);
    return gap < LARGEST_ALIGNED_DISTANCE && (share > 0.6 || isFirst) && !isOther;
  }
  const isFar = gap > 1.3 * usualDistance(run);
  if (namesColumns(row, run) && (isFar || share < 0.5)) return false;
  const isValued = (above: FlowRow) =>
    hasNumbers(above) &&
    !areGrades(above) &&
    !areDated(above) &&
    !areCounted(above.pieces) &&
    !areClasses(above.pieces);
  const isHeader = run.length <= LONGEST_HEADER && !run.some(isValued);
  return isFirst || isHeader || share > (lone.length > 0 ? 0.4 : isFar ? 0.3 : -1);
}

/** Where the texts behind the first column begin. */
const secondLeft = (run: readonly FlowRow[]) =>
  Math.min(...run.flatMap(({ pieces }) => pieces.slice(1).map(({ left }) => left)));

const mostLines = (row: FlowRow) => (isItemNumber(row.pieces[0].text) ? MOST_LINES_OF_ITEM : MOST_LINES_OF_CELL);

/** Whether these are the lines of a name that ends beside its numbers: in the first column, and one sentence. */
function areOneName(lone: readonly FlowRow[], run: readonly FlowRow[]): boolean {
  const start = secondLeft(run);
  const lines = lone.filter(({ left }) => left <= start - 1);
  const end = Math.max(...lines.map(({ right }) => right));
  return (
    lines.length < MOST_LINES_OF_CELL &&
    end < start &&
    lines.slice(1).every(({ pieces: [{ text, words }], size }, index) => {
      const { right, pieces } = lines[index];
      const above = pieces[0].text;
      // The items of a list end early.
      const hadNoRoom = right + words[0].right - words[0].left + 0.5 * size > end;
      return hadNoRoom && !/[.:;]$/.test(above) && (/^\p{Ll}/u.test(text) || /\p{L}$/u.test(above));
    })
  );
}

/** Whether these go on with the text of an item in the first column: close below its first line, with no room for a row. */
function areTextOfItem(lone: readonly FlowRow[], run: readonly FlowRow[]): boolean {
  const item = run[run.length - 1];
  const start = secondLeft(run);
  const pitch = distance(item, lone[0]);
  return (
    isPriced(item.pieces.map(({ text }) => text).join(' ')) &&
    pitch < WIDEST_PITCH &&
    lone.every(
      (line, index) =>
        Math.abs(line.left - item.left) < 1 &&
        line.right < start &&
        Math.abs(distance(lone[index - 1] ?? item, line) - pitch) < 0.05,
    )
  );
}

/**
 * Whether these are rows without a value, as in a form that is only filled in part: evenly apart, and further than the
 * lines of a text.
 */
function areEmptyRows(lone: readonly FlowRow[], run: readonly FlowRow[]): boolean {
  const last = run[run.length - 1];
  const distances = lone.map(({ baseline }, index) => (lone[index - 1] ?? last).baseline - baseline);
  return (
    Math.min(...distances) > WIDEST_PITCH * last.size &&
    Math.max(...distances) - Math.min(...distances) < 1 &&
    lone.every(({ left, right }) => Math.abs(left - last.left) < 1 && right < secondLeft(run))
  );
}

/** Whether no further single text can stand between the rows of a table. A cell behind the first can have many lines. */
function areTooMany(lone: readonly FlowRow[], run: readonly FlowRow[]): boolean {
  const inFirst = lone.filter(({ left }) => left <= secondLeft(run) - 1);
  if (inFirst.length >= MOST_LONE_LINES && areTextOfItem(lone, run)) return lone.length >= MOST_LINES_OF_ITEM;
  return (
    lone.length >= mostLines(run[run.length - 1]) ||
    (inFirst.length >= MOST_LONE_LINES && !areOneName(lone, run) && !areEmptyRows(lone, run))
  );
}

/**
 * Whether the text at `index` is the small print of an item: right below its name, where the table goes on behind it as
 * it did before, or where other items have such.
 */
function isSmallPrint(rows: readonly FlowRow[], index: number, run: readonly FlowRow[], blank: number): boolean {
  const [above, row] = [rows[index - 1], rows[index]];
  const isBelow = above && Math.abs(above.left - row.left) < 1 && distance(above, row) < WIDEST_CAPTION_PITCH;
  if (!isBelow || !run.some(hasNumbers)) return false;
  const isLike = ({ pieces, size, left }: FlowRow) =>
    pieces.length === 1 && Math.abs(size - row.size) < 0.1 && Math.abs(left - row.left) < 1;
  const next = rows.slice(index + 1).find((other) => !isLike(other));
  const isNextRow = next && next.pieces.length > 1 && next.size > row.size && alignedShare(next, run, blank) > 0.6;
  return isNextRow || run.some(isLike);
}

const FEWEST_WORDS_OF_SENTENCE = 8;
const FULL_SENTENCE = /^\p{Lu}.*\p{Ll}{2}\.$/u;

/** A single text that can stand between the rows of a table: a subheading, or a cell's next line. */
function isLoneLine({ pieces: [piece] }: FlowRow, run: readonly FlowRow[], isDetail: boolean): boolean {
  const growth = (piece.size - run.at(-1)!.size) / piece.size;
  // Headings of the text are set in larger type, notes in smaller; but so are the details of an item, below its name.
  if (growth > 0.1) return false;
  if (piece.left > secondLeft(run) - 1) return true;
  if (growth < -0.1) return isDetail;
  const words = piece.text.split(' ').filter((word) => !/^[.…·]+$/.test(word));
  // Behind a first row that may as well be the item of a list, a sentence is text.
  if (run.length === 1 && words.length >= FEWEST_WORDS_OF_SENTENCE && FULL_SENTENCE.test(piece.text)) return false;
  return words.length <= LONGEST_SUBHEADING && !CAPTION.test(piece.text);
}

/** As in "T2 Strukturdaten"; groups of rows can have such names too. */
const NUMBERED_TITLE = /^T ?\d{1,2}(?:\.\d{1,2})? \p{Lu}\p{Ll}/u;

/** Whether the names of columns follow a short title with a number. */
function isShortTitle({ pieces }: FlowRow, below: FlowRow | undefined): boolean {
  const isName = (piece: FlowPiece) => /^\p{L}/u.test(piece.text) || areYears(piece) || isDate(piece);
  const areNames = below !== undefined && below.pieces.length > 1 && below.pieces.every(isName);
  return pieces.length === 1 && NUMBERED_TITLE.test(pieces[0].text) && areNames;
}

/** The title of a table, whose number can stand apart from it, with its next lines. */
function isCaption(rows: readonly FlowRow[], index: number): boolean {
  const [row, above] = [rows[index], rows[index - 1]];
  if (CAPTION.test(row.pieces[0].text)) {
    // A list of tables is one itself.
    return ![above, rows[index + 1]].some((other) => other && CAPTION.test(other.pieces[0].text));
  }
  if (isShortTitle(row, rows[index + 1])) return true;
  if (!above || row.pieces.length > 1 || distance(above, row) > WIDEST_CAPTION_PITCH) return false;
  const isBelowTitle = above.pieces.some(({ left }) => Math.abs(left - row.left) < 1) && above.size === row.size;
  return isBelowTitle && isCaption(rows, index - 1);
}

const FARTHER_THAN_ROWS = 1.5;

/**
 * Whether a row stands clearly further above the names of all columns than the rows of the table from each other, and not
 * above these: the line with the number and the date of a sheet.
 */
export function isSheetLine(row: FlowRow, { rows, blank, columns }: Found): boolean {
  const [names, first] = rows;
  const gap = distance(row, names);
  return (
    rows.length > LONGEST_HEADER &&
    row.pieces.length > 1 &&
    rowAtoms(row, blank).length < columns.length &&
    rowAtoms(names, blank).length === columns.length &&
    !hasNumbers(names) &&
    gap > FARTHER_THAN_ROWS * usualDistance(rows) &&
    gap > distance(names, first) &&
    alignedShare(row, [names], blank) <= 0.5
  );
}

const isInMargin = (part: FlowPart | Found): part is FlowRow => 'pieces' in part && part.isInMargin === true;

const bottomOf = (part: FlowPart | Found) => {
  if ('kind' in part) return Number.POSITIVE_INFINITY;
  return 'columns' in part ? part.rows[part.rows.length - 1].baseline : part.baseline;
};

/** Notes in the margin stand in front of the row that they are read before, or of its table. */
export function findInStretch(parts: readonly FlowPart[], blank: number, rulings?: Barriers): (FlowPart | Found)[] {
  const found = findInText(
    parts.filter((part) => !isInMargin(part)),
    blank,
    rulings,
  );
  for (const note of parts.filter(isInMargin)) {
    const next = parts.slice(parts.indexOf(note)).find((part) => !isInMargin(part));
    const isBelow = (part: FlowPart | Found) =>
      next !== undefined && !isInMargin(part) && (part === next || bottomOf(part) <= bottomOf(next));
    const at = found.findIndex(isBelow);
    found.splice(at < 0 ? found.length : at, 0, note);
  }
  return found;
}

function findInText(parts: readonly FlowPart[], blank: number, rulings?: Barriers): (FlowPart | Found)[] {
  const found: (FlowPart | Found)[] = [];
  let rows: FlowRow[] = [];
  const findBeside = () =>
    partAtFrames(rows, rulings)
      .flatMap(partUneven)
      .flatMap((own) => findInRows(own, blank, rulings));
  for (const part of parts) {
    if ('kind' in part || part.isLabel) {
      found.push(...findBeside(), part);
      rows = [];
    } else rows.push(part);
  }
  return [...found, ...findBeside()];
}

/** The place and day, or the lines to sign on, below a table that has nothing else to fill in. */
function endsWithSignature(row: FlowRow, next: FlowRow | undefined, run: readonly FlowRow[]): boolean {
  const isToFillIn = ({ pieces }: FlowRow) => pieces.some(({ text }) => /_{6,}$/.test(text));
  const isLine = ({ text }: FlowPiece) => /^_{8,}$/.test(text);
  const areToSign = row.pieces.length > 1 && row.pieces.every(isLine) && next !== undefined && !hasNumbers(next);
  const isNamed = row.pieces.some(({ text }) => /\p{L}.*_{6,}$/u.test(text));
  return (areToSign || isNamed) && run.length > 0 && !run.some(isToFillIn);
}

const FEWEST_NUMBERED_ROWS = 3;

/**
 * How many of the last rows read belong to the rows of numbers below them, which are no table without names: texts that
 * stand nearer to each other there, but each in a column.
 */
function countNames(read: readonly (FlowRow | Found)[], run: readonly FlowRow[], blank: number): number {
  if (run.length < FEWEST_NUMBERED_ROWS || !run.every(({ pieces }) => pieces.every(isNumber))) return 0;
  const isApart = (row: FlowRow | Found, index: number) => {
    if (!('pieces' in row) || distance(row, index === 0 ? run[0] : (read.at(-index) as FlowRow)) > LARGEST_ROW_DISTANCE)
      return true;
    return rowAtoms(row, blank).length !== run[0].pieces.length || alignedShare(row, run, blank) <= 0.6;
  };
  const count = read.toReversed().findIndex(isApart);
  return count < 0 ? read.length : count;
}

function findInRows(rows: readonly FlowRow[], blank: number, rulings: Barriers | undefined): (FlowRow | Found)[] {
  const found: (FlowRow | Found)[] = [];
  let run: CentredRow[] = [];
  let lone: CentredRow[] = [];
  const close = () => {
    const notes = [];
    let table = findTable(run, blank);
    const names = table ? [] : (found.slice(found.length - countNames(found, run, blank)) as FlowRow[]);
    if (names.length > 0 && findTable([...names, ...run], blank)) {
      run.unshift(...(found.splice(-names.length) as FlowRow[]));
      table = findTable(run, blank);
    }
    while (table && (isFootnote(run.at(-1)!) || isNote(rowAtoms(run.at(-1)!, blank), table.columns))) {
      notes.unshift(run.pop()!);
      while (run.at(-1)?.pieces.length === 1) notes.unshift(run.pop()!);
      table = findTable(run, blank);
    }
    const room = FARTHER_THAN_ROWS * usualDistance(run);
    for (let count = Math.min(LONGEST_HEADER, run.length - 1); table && count > 0; count--) {
      const own = distance(run[count - 1], run[count]) > room ? findTable(run.slice(count), blank) : undefined;
      if (!own || !isSheetLine(run[count - 1], own)) continue;
      found.push(...plainRows(run.splice(0, count)));
      table = own;
      break;
    }
    if (table && notes.length === 0) table.rows.push(...lone.splice(0, countContinued(lone, table, rulings)));
    if (table) found.push(table);
    else found.push(...plainRows(run));
    found.push(...plainRows([...notes, ...lone]));
    run = [];
    lone = [];
  };
  const joined = joinWrappedNames(joinCentred(rows, blank));
  for (const [index, row] of joined.entries()) {
    if (isCaption(joined, index) || endsWithSignature(row, joined[index + 1], run)) {
      close();
      found.push(...plainRows([row]));
      continue;
    }
    const isOther =
      lone.length > 0 &&
      row.pieces.length > 1 &&
      (repeatsNames(row, run) ||
        beginsTable(joined.slice(index), run, lone, { blank, rulings }) ||
        // Years can stand as close as the words of one text.
        (lone.length === 2 &&
          areYears(lone[1].pieces[0]) &&
          beginsTable([lone[1], ...joined.slice(index)], run, lone, { blank, rulings })));
    if (run.length > 0 && (isOther || !isNext(row, run, lone, blank))) close();
    const fillsColumns = run.length > 0 && rowAtoms(row, blank).length > 1 && alignedShare(row, run, blank) > 0.6;
    if (row.pieces.length > 1 || fillsColumns) {
      run.push(...lone, row);
      lone = [];
    } else if (
      run.length > 0 &&
      !areTooMany(lone, run) &&
      isLoneLine(row, run, isSmallPrint(joined, index, run, blank))
    )
      lone.push(row);
    else {
      close();
      found.push(...plainRows([row]));
    }
  }
  close();
  return found;
}

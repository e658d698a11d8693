/** Which rows above a table are a part of its header, rather than its title or the text before it. */

import { wholeLines } from '../../../../pdf/text/tables/ruled-tables.ts';
import type { Barriers } from '../../../../pdf/text/tables/rulings.ts';
import type { FlowRow } from '../../flow-rows.ts';
import { CAPTION } from '../caption.ts';
import { isNumeric } from '../cells/numeric-text.ts';
import { rowAtoms } from '../cells/row-atoms.ts';
import { LONGEST_CELL_LINE } from '../no-table.ts';
import { distance } from '../rows/centred-rows.ts';
import { isDivided, NARROWEST_PITCH } from '../rows/table-rows.ts';
import { OFF_CENTRE } from '../table-cells.ts';
import { type Column, columnsUnder, nameEach, partAtColumns } from '../table-columns.ts';
import { type Found, isSheetLine } from '../table-runs.ts';
import { hasNumbers } from './names-or-values.ts';

/** In text sizes. */
export const HEADER_DISTANCE = 2.6;
const TOP_LINE_DISTANCE = 2;
/** Of the lines of one name. */
const WIDEST_NAME_PITCH = 1.6;

/** Whether the same border, or its pieces from cell to cell, runs down beside both rows. */
function isFramed(row: FlowRow, top: FlowRow, [left, right]: Column, rulings: Barriers | undefined): boolean {
  const bordersOf = ({ baseline, size }: FlowRow) =>
    rulings?.vertical.filter(({ at, from, to }) => {
      const isBeside = at > left - 2 * size && at < right + 2 * size;
      return isBeside && from < baseline + 0.2 * size && to > baseline + 0.5 * size;
    }) ?? [];
  const below = bordersOf(top);
  return bordersOf(row).filter(({ at }) => below.some((line) => Math.abs(line.at - at) < 1)).length > 1;
}

/** The lines that run along the whole table. */
const linesAcross = ({ columns }: Found, rulings: Barriers | undefined) =>
  wholeLines(rulings?.horizontal ?? []).filter(
    ({ from, to }) => from < columns[0][0] + 2 && to > columns[columns.length - 1][1] - 2,
  );

/** Whether the first of these runs between a row and the table. */
function isAboveLines({ baseline, size }: FlowRow, found: Found, rulings: Barriers | undefined): boolean {
  const lines = linesAcross(found, rulings).filter(({ at }) => at > found.rows[0].baseline);
  const isBelow = lines.some(({ at }) => at < baseline);
  return isBelow && !lines.some(({ at }) => at > baseline && at < baseline + TOP_LINE_DISTANCE * size);
}

/** Whether the table's upper line runs above a row, as long as the one below the table. */
function isBelowTopLine(row: FlowRow, found: Found, rulings: Barriers | undefined): boolean {
  const { rows } = found;
  const lines = linesAcross(found, rulings);
  const upper = lines.find(({ at }) => at > row.baseline && at < row.baseline + TOP_LINE_DISTANCE * row.size);
  const isAsLong = ({ from, to }: { from: number; to: number }) =>
    upper !== undefined && Math.abs(from - upper.from) < 2 && Math.abs(to - upper.to) < 2;
  return lines.some((line) => line.at < rows[rows.length - 1].baseline && isAsLong(line));
}

/** Fewer texts can stand above others by chance. */
const FEWEST_NAMED_COLUMNS = 4;

/** How far above a table its header may stand: further where its rows are far apart. */
export const reachOf = ([top, second]: readonly FlowRow[]) =>
  Math.max(HEADER_DISTANCE, second ? 1.4 * distance(top, second) : 0);

/** Whether a row has a text above every column of numbers: then a line below it is no end of a table. */
export function namesColumns(row: FlowRow, { rows: [top], columns, blank }: Found): boolean {
  const atoms = rowAtoms(row, blank);
  const isNamed = (column: number) =>
    atoms.some((atom) => {
      const [first, last] = columnsUnder(atom, columns);
      return column >= first && column <= last;
    });
  // The names of the rows can be repeated at the right.
  const isOfNames = (column: number) =>
    column === 0 ||
    (column === columns.length - 1 && top.pieces.length > 1 && /^\p{L}/u.test(top.pieces[top.pieces.length - 1].text));
  return (
    atoms.length > 1 && hasNumbers(top) && !hasNumbers(row) && columns.every((_, at) => isOfNames(at) || isNamed(at))
  );
}

/** Whether names that stand as close as words are parted by their columns: each begins or ends exactly where its own does. */
function nameColumnsClosely({ pieces: [piece, ...others] }: FlowRow, { rows: [top], columns, blank }: Found): boolean {
  if (others.length > 0 || columns.length < FEWEST_NAMED_COLUMNS || !hasNumbers(top)) return false;
  const own = partAtColumns({ ...piece, gap: 0 }, columns, blank).map((name) => columnsUnder(name, columns));
  const start = columns.length - own.length;
  return start < 2 && own.every(([first, last], index) => first === last && first === start + index);
}

/** In text sizes. Names that are turned, or have many lines, leave much room below those beside them. */
const FARTHEST_NAMES = 4.5;

/** Whether each of several columns has a name of its own in a row, however high its cells are. */
function namesEveryColumn(row: FlowRow, { rows: [top], columns, blank }: Found): boolean {
  const atoms = rowAtoms(row, blank);
  const own = atoms.map((atom) => columnsUnder(atom, columns));
  return (
    columns.length >= FEWEST_NAMED_COLUMNS &&
    atoms.length === columns.length &&
    !hasNumbers(row) &&
    own.every(([first, last], column) => first === column && last === column) &&
    distance(row, top) < FARTHEST_NAMES
  );
}

/** Whether a row above a table names the first of its rows, as others further down name those below them. */
function isFirstSubheading(row: FlowRow, { rows }: Found): boolean {
  const isLone = ({ pieces }: FlowRow) => pieces.length === 1 && /^[\p{Lu}\d]/u.test(pieces[0].text);
  if (!isLone(row) || isLone(rows[0])) return false;
  // No row has its name above those of the columns.
  if (!hasNumbers(rows[0]) && rows.some(hasNumbers)) return false;
  const [{ bold }] = row.pieces;
  const gap = distance(row, rows[0]);
  return rows.slice(1, -1).some((other, index) => {
    const isLike = isLone(other) && other.pieces[0].bold === bold && other.size === row.size;
    const below = distance(other, rows[index + 2]);
    return isLike && Math.abs(other.left - row.left) < 1 && Math.abs(below - gap) < 0.1 * gap;
  });
}

/**
 * Whether a text stands in the middle of columns of one width whose numbers end at their right: these leave room at the
 * left, so that the middle of the columns isn't that of the numbers.
 */
function isOverNumbers({ left, right, size }: FlowRow, columns: readonly Column[]): boolean {
  const ends = columns.map(([, end]) => end);
  const widths = ends.slice(1).map((end, index) => end - ends[index]);
  const width = Math.max(...widths);
  const off = (left + right - ends[0] + width - ends[ends.length - 1]) / 2;
  return (
    widths.length > 1 &&
    width - Math.min(...widths) < 0.1 * width &&
    right - left > width &&
    left > ends[0] - width &&
    right < ends[ends.length - 1] &&
    off > -0.2 * size &&
    off < 0.8 * size
  );
}

/**
 * Whether a single text stands in the middle above the first or the last columns of numbers, as the name of several; that
 * may be set in larger type than theirs.
 */
function isOverGroup(row: FlowRow, { rows, columns, blank }: Found): boolean {
  const [piece, ...others] = row.pieces;
  if (others.length > 0 || row.left < columns[0][1]) return false;
  if (isNumeric(piece.text) || CAPTION.test(piece.text)) return false;
  // The name of a sheet stands further up.
  const pitch = rows[1] ? 1.1 * distance(rows[0], rows[1]) : 0;
  if (distance(row, rows[0]) > Math.max(WIDEST_NAME_PITCH, pitch)) return false;
  const isOver = (first: number, last: number, off = 0.4) =>
    Math.abs(columns[first][0] + columns[last][1] - row.left - row.right) < off * row.size &&
    row.left > columns[first][0] &&
    row.right < columns[last][1];
  const end = columns.length - 1;
  const isNamed = rowAtoms(rows[0], blank).length === columns.length && !hasNumbers(row);
  if (!rows.some(hasNumbers)) {
    return isNamed && columns.some((_, column) => column > 1 && column < end && isOver(column - 1, column));
  }
  if (columns.some((_, column) => column > 0 && column < end && (isOver(1, column + 1) || isOver(column, end))))
    return true;
  if (
    isNamed &&
    !SENTENCE_END.test(piece.text) &&
    columns.some((_, column) => column > 0 && isOverNumbers(row, columns.slice(column)))
  )
    return true;
  // Above two columns further in, a title in the middle of the table can stand by chance.
  const isInMiddle = Math.abs(columns[0][0] + columns[end][1] - row.left - row.right) < 2 * OFF_CENTRE;
  const isOfOne = columns.some(([left, right]) => Math.abs(left + right - row.left - row.right) < 2 * row.size);
  const isOverPair = columns.some((_, column) => column > 1 && column < end && isOver(column - 1, column, 1.6));
  return isOverPair && !isInMiddle && !isOfOne;
}

/** Whether a single text runs across several columns without standing in the middle of any: a title above the names. */
function runsAcross({ pieces: [piece, ...others], left, right }: FlowRow, { columns }: Found): boolean {
  const [first, last] = columnsUnder({ ...piece, gap: 0 }, columns);
  const isOver = (from: number, to: number) =>
    Math.abs(columns[from][0] + columns[to][1] - left - right) < 0.8 * piece.size;
  return (
    others.length === 0 &&
    first > 0 &&
    last > first + 1 &&
    !columns.some((_, from) => columns.some((_, to) => from > 0 && to > from && isOver(from, to)))
  );
}

/** As in "[In thousands]" above the names of all columns: what the whole table is counted in. */
const isUnitOfTable = ({ pieces: [{ text }, ...others] }: FlowRow) =>
  others.length === 0 && /^(?:\[.* .*\]|\(.* .*\))$/.test(text);

/** In text sizes. */
const LARGER_THAN_NAMES = 1.05;
const FEWEST_TITLE_WORDS = 4;

/**
 * Whether a text right above the names of all columns is larger than they, or longer than whatever its column holds:
 * sheets have their title on the row above, in the first cell.
 */
const isTitleOfSheet = ({ pieces: [{ text }], size, right }: FlowRow, { rows: [top], columns }: Found) =>
  size > LARGER_THAN_NAMES * top.size || (text.split(' ').length >= FEWEST_TITLE_WORDS && right > columns[0][1] + size);

/** The last words of the text above a table. */
const SENTENCE_END = /^\p{Ll}.*\p{Ll}{5}\.$/u;

/** Whether a row above a table is a part of its header, rather than its title or the text before it. */
export function isHeaderPart(row: FlowRow, found: Found, rulings: Barriers | undefined): boolean {
  const { rows, columns, blank } = found;
  const [top] = rows;
  const [left, right] = [columns[0][0], columns.at(-1)![1]];
  if (row.left < left - row.size || row.right > right + row.size) return false;
  if (row.baseline <= top.baseline) return row.baseline > rows.at(-1)!.baseline;
  if (namesEveryColumn(row, found)) return true;
  if (distance(row, top) > reachOf(rows) || isSheetLine(row, found)) return false;
  if (isUnitOfTable(row) && !hasNumbers(top)) return false;
  if (!isAboveLines(row, found, rulings) && isOverGroup(row, found)) return true;
  if (Math.abs(row.size - top.size) > 0.1 * top.size) return false;
  if (namesColumns(row, found) || isFirstSubheading(row, found)) return true;
  if (row.pieces.length === 1 && hasNumbers(top) && nameEach(row.pieces[0].words, columns)) return true;
  if (nameColumnsClosely(row, found)) return true;
  if (row.pieces.length === 1 && SENTENCE_END.test(row.pieces[0].text)) return false;
  if (CAPTION.test(row.pieces[0].text)) return false;
  const pitch = rows[1] ? Math.max(WIDEST_NAME_PITCH, 1.1 * distance(top, rows[1])) : WIDEST_NAME_PITCH;
  if (distance(row, top) > pitch && !hasNumbers(top) && runsAcross(row, found)) return false;
  // The names of groups can stand as close as words.
  if (rowAtoms(row, blank).length > 1 && isBelowTopLine(row, found, rulings)) return true;
  const isApart = isDivided(row.baseline, top.baseline, columns[0], rulings);
  // A single text above the line is the caption of a picture in the same frame.
  if (isFramed(row, top, [left, right], rulings) && !(isApart && row.pieces.length === 1)) return true;
  if (isApart) return false;
  if (isBelowTopLine(row, found, rulings)) return true;
  const atoms = rowAtoms(row, blank);
  if (new Set(atoms.map((atom) => columnsUnder(atom, columns).join())).size === columns.length) return true;
  const [first, last] = columnsUnder(atoms[0], columns);
  const isNamed = rowAtoms(top, blank).length === columns.length;
  // As the name of a sheet, in the middle of the page.
  const isInMiddle = rulings?.width !== undefined && Math.abs(row.left + row.right - rulings.width) < 1;
  const isOfSheet = atoms.length === 1 && distance(row, top) > WIDEST_NAME_PITCH;
  if (isOfSheet && (isInMiddle || (isNamed && first === last))) return false;
  const isAtLeft = row.pieces.length === 1 && row.left < columns[0][1];
  const isTitle =
    distance(row, top) > NARROWEST_PITCH &&
    isAtLeft &&
    (row.right > columns[1][0] ||
      distance(row, top) > 1.35 ||
      top.left > columns[0][1] ||
      (isNamed && isTitleOfSheet(row, found)));
  // Brackets that hang over may shift it.
  const isUnit = /^\(.*\)$/.test(row.pieces[0].text);
  const isIntroduction = row.pieces.length === 1 && / .* .*:$/.test(row.pieces[0].text);
  const isCentred =
    atoms.length === 1 && Math.abs(row.left + row.right - left - right) < (isUnit ? 1.6 * row.size : OFF_CENTRE);
  const isShort = ({ text }: { text: string }) => text.split(' ').length <= LONGEST_CELL_LINE;
  return !isTitle && !isCentred && !isIntroduction && atoms.every(isShort);
}

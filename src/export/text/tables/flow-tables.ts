/** The tables of a page with all that belongs to them, also where it was read apart from them. */

import { joinBlockLines } from '../../../pdf/text/page-blocks.ts';
import { sharedWidth } from '../../../pdf/text/reading-order.ts';
import { type RuledTable, wholeLines } from '../../../pdf/text/tables/ruled-tables.ts';
import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import { hasHeaderRow } from '../../../pdf/text/tables/text-tables.ts';
import type { FlowPage, FlowPart, FlowRow } from '../flow-rows.ts';
import type { FlowTable, MergedCell } from '../flow-text.ts';
import { markAddresses } from './addresses.ts';
import { joinLetterUnits, partAtRightEdges, partBeforeEmpty, partNumberedNames, partPairs } from './after-numbers.ts';
import { findFurtherTables, partBeside, partRepeated, readTitles } from './beside-tables.ts';
import { readBoxedHeader } from './boxed-header.ts';
import { liftCentredNames } from './centred-names.ts';
import { LONGEST_CELL_LINE } from './no-table.ts';
import { liftGroupNames, mergeGroups } from './row-groups.ts';
import { partShortValues } from './short-values.ts';
import { spacedRows } from './spaced-rows.ts';
import { joinStretchedLines } from './stretched-lines.ts';
import {
  areNumberedNames,
  type Column,
  columnsUnder,
  isNumeric,
  partAtColumns,
  rowAtoms,
  usualBlank,
} from './table-columns.ts';
import { countHeaderLines, type Header, readHeader } from './table-header.ts';
import {
  groupLines,
  isAmongNumbers,
  isBand,
  isDivided,
  isUnit,
  NARROWEST_PITCH,
  rowTexts,
  type TableLine,
} from './table-rows.ts';
import {
  CAPTION,
  distance,
  type Found,
  findInStretch,
  findTable,
  hasNumbers,
  isSheetLine,
  LONGEST_HEADER,
} from './table-runs.ts';
import { textRows } from './text-rows.ts';

/** In text sizes. */
const HEADER_DISTANCE = 2.6;
const TOP_LINE_DISTANCE = 2;
/** Of the lines of one name. */
const WIDEST_NAME_PITCH = 1.6;
/** In points; twice as far as the middles of two texts may lie apart. */
const OFF_CENTRE = 6;
const CONTINUED_CELL_DISTANCE = 1.75;

/** Rows on one height are one row, in whatever order they were read. */
function joinBeside(rows: readonly FlowRow[]): FlowRow[] {
  const joined: FlowRow[] = [];
  for (const row of rows.toSorted((a, b) => b.baseline - a.baseline)) {
    const last = joined.at(-1);
    if (!last || last.baseline - row.baseline > 0.25 * row.size) {
      joined.push(row);
      continue;
    }
    const pieces = [...last.pieces, ...row.pieces].sort((a, b) => a.left - b.left);
    const [left, right] = [Math.min(last.left, row.left), Math.max(last.right, row.right)];
    joined[joined.length - 1] = { ...last, pieces, left, right };
  }
  return joined;
}

const linesOf = ({ rows, blank, columns }: Pick<Found, 'rows' | 'blank' | 'columns'>): TableLine[] =>
  rows.map((row) => {
    const atoms = rowAtoms(row, blank);
    return {
      atoms: areNumberedNames(atoms) ? atoms : atoms.flatMap((atom) => partAtColumns(atom, columns, blank)),
      baseline: row.baseline,
      end: row.parts?.at(-1)?.baseline,
      size: row.size,
    };
  });

/** Lines that a program without drawings makes of characters. */
const isDrawnLine = ({ pieces }: FlowRow) => pieces.every(({ text }) => /^(?:[-–—=_+]{4,} ?)+$/.test(text));

/** Whether a header begins with a text in the middle of the whole table, above the names of all columns. */
function isOverAll([title, names]: readonly TableLine[], columns: readonly Column[]): boolean {
  const [atom] = title?.atoms ?? [];
  const off = atom && atom.left + atom.right - columns[0][0] - columns[columns.length - 1][1];
  const isNamed = (_: Column, column: number) => names.atoms.some((name) => columnsUnder(name, columns)[0] === column);
  return names !== undefined && title.atoms.length === 1 && Math.abs(off) < OFF_CENTRE && columns.every(isNamed);
}

const belowTitle = (title: string, { rows, merged }: Header, width: number): Header => ({
  rows: [Array.from({ length: width }, (_, column) => (column === 0 ? [title] : [])), ...rows],
  merged: [{ row: 0, column: 0, rows: 1, columns: width }, ...merged.map((cell) => ({ ...cell, row: cell.row + 1 }))],
});

/** Dots at the end of a text of several lines lead to the numbers beside its first one. */
const withoutLeaders = (cells: readonly string[]) =>
  cells.map((text, column) =>
    cells.slice(column + 1).some(Boolean) ? text.replace(/(?<=[\p{L}\d)])\s*(?:\.{4,}|…{2,})$/u, '') : text,
  );

/**
 * Spreadsheet programs take a file for damaged in which merged cells overlap, and of the texts in a merged cell all
 * programs show only the first.
 */
const withoutOverlaps = (merged: readonly MergedCell[], rows: readonly (readonly string[])[]) =>
  merged.filter((cell) => {
    const covered = rows
      .slice(cell.row, cell.row + cell.rows)
      .flatMap((texts) => texts.slice(cell.column, cell.column + cell.columns));
    if (covered.slice(1).some(Boolean)) return false;
    const isOver = (other: MergedCell) =>
      cell !== other &&
      cell.row < other.row + other.rows &&
      other.row < cell.row + cell.rows &&
      cell.column < other.column + other.columns &&
      other.column < cell.column + cell.columns;
    return !merged.some(isOver);
  });

function tableOf(found: Found, rulings: Barriers | undefined, boxes: readonly RuledTable[]): FlowTable {
  const table = { ...found, rows: found.rows.filter((row) => !isDrawnLine(row)) };
  const { rows, columns } = table;
  const lines = linesOf(table);
  const count = countHeaderLines(lines, columns);
  const [top, rest] = [lines.slice(0, count), lines.slice(count)];
  const names = linesOf({ ...table, rows: rows.slice(0, count).flatMap((row) => row.parts ?? row) });
  const header =
    readBoxedHeader(names, rest, columns, boxes) ??
    readTitles(top, columns) ??
    (isOverAll(top, columns)
      ? belowTitle(top[0].atoms[0].text, readHeader(top.slice(1), rest, columns, rulings, table.blank), columns.length)
      : readHeader(top, rest, columns, rulings, table.blank));
  const named = liftGroupNames(rest, columns);
  const groups =
    textRows(named.lines, columns) ??
    spacedRows(named.lines, columns, rulings) ??
    groupLines(named.lines, columns, rulings);
  const bands = groups.map((group, index) => {
    const [line, above, below] = [group[0], groups[index - 1]?.at(-1), groups[index + 1]?.[0]];
    const isBetween = isAmongNumbers(line, below, columns) && (!above || isAmongNumbers(line, above, columns));
    return group.length === 1 && (isBand(line, above, columns) || isBetween);
  });
  const body = groups.map((group, index) =>
    bands[index]
      ? columns.map((_, column) => (column === 0 ? [group[0].atoms[0].text] : []))
      : rowTexts(group, columns),
  );
  const height = header.rows.length;
  const merged = [
    ...header.merged,
    ...mergeGroups(named.groups, groups, height),
    ...bands.flatMap((is, row) => (is ? { row: height + row, column: 0, rows: 1, columns: columns.length } : [])),
  ];
  const cells = [...header.rows, ...body].map((texts) => withoutLeaders(texts.map(joinBlockLines)));
  const isBoldRow = rows[0].pieces.every(({ bold }) => bold) && !rows.at(-1)!.pieces.every(({ bold }) => bold);
  const headerRows = header.rows.length > 1 ? header.rows.length : Number(isBoldRow || hasHeaderRow(cells));
  return { kind: 'table', rows: cells, headerRows, merged: withoutOverlaps(merged, cells) };
}

const isFound = (part: FlowPart | Found): part is Found => 'columns' in part;
const isRow = (part: FlowPart | Found): part is FlowRow => 'pieces' in part;

function tablesOf(found: Found, rulings: Barriers | undefined, boxes: readonly RuledTable[]): FlowTable[] {
  const table = tableOf(found, rulings, boxes);
  const body = table.rows.slice(table.headerRows);
  return partBeside(table, findFurtherTables(found, body, rulings)).flatMap(partRepeated);
}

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
  return lines.length > 0 && !lines.some(({ at }) => at > baseline && at < baseline + TOP_LINE_DISTANCE * size);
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

/** How far above a table its header may stand: further where its rows are far apart. */
const reachOf = ([top, second]: readonly FlowRow[]) =>
  Math.max(HEADER_DISTANCE, second ? 1.4 * distance(top, second) : 0);

/** Whether a row has a text above every column of numbers: then a line below it is no end of a table. */
function namesColumns(row: FlowRow, { rows: [top], columns, blank }: Found): boolean {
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

/** Whether a row above a table names the first of its rows, as others further down name those below them. */
function isFirstSubheading(row: FlowRow, { rows }: Found): boolean {
  const isLone = ({ pieces }: FlowRow) => pieces.length === 1 && /^[\p{Lu}\d]/u.test(pieces[0].text);
  if (!isLone(row) || isLone(rows[0])) return false;
  const [{ bold }] = row.pieces;
  const gap = distance(row, rows[0]);
  return rows.slice(1, -1).some((other, index) => {
    const isLike = isLone(other) && other.pieces[0].bold === bold && other.size === row.size;
    const below = distance(other, rows[index + 2]);
    return isLike && Math.abs(other.left - row.left) < 1 && Math.abs(below - gap) < 0.1 * gap;
  });
}

/**
 * Whether a single text stands in the middle above the first or the last columns of numbers, as the name of several; that
 * may be set in larger type than theirs.
 */
function isOverGroup(row: FlowRow, { rows, columns }: Found): boolean {
  const [piece, ...others] = row.pieces;
  if (others.length > 0 || row.left < columns[0][1] || !rows.some(hasNumbers)) return false;
  if (isNumeric(piece.text) || CAPTION.test(piece.text)) return false;
  // The name of a sheet stands further up.
  const pitch = rows[1] ? 1.1 * distance(rows[0], rows[1]) : 0;
  if (distance(row, rows[0]) > Math.max(WIDEST_NAME_PITCH, pitch)) return false;
  const isOver = (first: number, last: number) =>
    Math.abs(columns[first][0] + columns[last][1] - row.left - row.right) < 0.4 * row.size &&
    row.left > columns[first][0] &&
    row.right < columns[last][1];
  const end = columns.length - 1;
  return columns.some((_, column) => column > 0 && column < end && (isOver(1, column + 1) || isOver(column, end)));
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

/** The last words of the text above a table. */
const SENTENCE_END = /^\p{Ll}.*\p{Ll}{5}\.$/u;

/** Whether a row above a table is a part of its header, rather than its title or the text before it. */
function isHeaderPart(row: FlowRow, found: Found, rulings: Barriers | undefined): boolean {
  const { rows, columns, blank } = found;
  const [top] = rows;
  const [left, right] = [columns[0][0], columns.at(-1)![1]];
  if (row.left < left - row.size || row.right > right + row.size) return false;
  if (row.baseline <= top.baseline) return row.baseline > rows.at(-1)!.baseline;
  if (distance(row, top) > reachOf(rows) || isSheetLine(row, found)) return false;
  if (!isAboveLines(row, found, rulings) && isOverGroup(row, found)) return true;
  if (Math.abs(row.size - top.size) > 0.1 * top.size) return false;
  if (namesColumns(row, found) || isFirstSubheading(row, found)) return true;
  if (row.pieces.length === 1 && SENTENCE_END.test(row.pieces[0].text)) return false;
  if (CAPTION.test(row.pieces[0].text)) return false;
  const pitch = rows[1] ? Math.max(WIDEST_NAME_PITCH, 1.1 * distance(top, rows[1])) : WIDEST_NAME_PITCH;
  if (distance(row, top) > pitch && !hasNumbers(top) && runsAcross(row, found)) return false;
  if (row.pieces.length > 1 && isBelowTopLine(row, found, rulings)) return true;
  if (isDivided(row.baseline, top.baseline, columns[0], rulings)) return false;
  if (isFramed(row, top, [left, right], rulings) || isBelowTopLine(row, found, rulings)) return true;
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
    (row.right > columns[1][0] || distance(row, top) > 1.35 || top.left > columns[0][1]);
  // Brackets that hang over may shift it.
  const isUnit = /^\(.*\)$/.test(row.pieces[0].text);
  const isIntroduction = row.pieces.length === 1 && / .* .*:$/.test(row.pieces[0].text);
  const isCentred =
    atoms.length === 1 && Math.abs(row.left + row.right - left - right) < (isUnit ? 1.6 * row.size : OFF_CENTRE);
  const isShort = ({ text }: { text: string }) => text.split(' ').length <= LONGEST_CELL_LINE;
  return !isTitle && !isCentred && !isIntroduction && atoms.every(isShort);
}

/** Whether a row below a table only holds a sum of one of its columns. Page numbers are shorter and stand further down. */
function isTotal(row: FlowRow, { rows, columns }: Found): boolean {
  const bottom = rows.at(-1)!;
  const [{ text }, ...others] = row.pieces;
  return (
    others.length === 0 &&
    isNumeric(text) &&
    /\d{3}|\d,\d/.test(text) &&
    row.baseline < bottom.baseline &&
    distance(bottom, row) < HEADER_DISTANCE &&
    columns.slice(1).some(([, right]) => Math.abs(right - row.right) < 0.6 * row.size)
  );
}

/** Whether a row only holds the unit of an amount in the table's last row, which had no room beside it. */
function isUnitBelow(row: FlowRow, { rows }: Found): boolean {
  const bottom = rows.at(-1)!;
  const [{ text }, ...others] = row.pieces;
  return (
    others.length === 0 &&
    isUnit(text) &&
    row.baseline < bottom.baseline &&
    distance(bottom, row) < CONTINUED_CELL_DISTANCE &&
    bottom.pieces.some((piece) => isNumeric(piece.text) && Math.abs(piece.right - row.right) < 0.6 * row.size)
  );
}

/** Of the rows of a column of the page that belongs to a table. */
const LEAST_SHARE_BESIDE = 0.5;

/** How many of the lines begin in the middle of a sentence. */
const isProse = (rows: readonly FlowRow[]) =>
  rows.slice(1).filter((row, index) => {
    const [above, below] = [rows[index].pieces[0].text, row.pieces[0].text];
    return /^\p{Ll}/u.test(below) && above.split(' ').length > 3 && !/[.:;]$/.test(above);
  }).length >
  0.25 * rows.length;

/**
 * The column of a table that was taken for a column of the page: its texts stand beside the rows, on their heights.
 */
function columnBeside({ rows, columns }: Found, loose: ReadonlySet<FlowRow>, isLeft: boolean): FlowRow[] {
  const [top, bottom] = [rows[0], rows[rows.length - 1]];
  const isInReach = (row: FlowRow) =>
    row.baseline < top.baseline + 0.3 * top.size &&
    row.baseline > bottom.baseline - CONTINUED_CELL_DISTANCE * bottom.size &&
    row.pieces.length === 1 &&
    (isLeft ? row.right < columns[0][0] : row.left > columns.at(-1)![1]);
  const beside = [...loose].filter(isInReach).sort((a, b) => b.baseline - a.baseline);
  const isMatched = (row: FlowRow) => beside.some((other) => Math.abs(other.baseline - row.baseline) < 0.3 * row.size);
  const filled = rows.filter(({ pieces }) => pieces.length > 1);
  return filled.filter(isMatched).length >= 0.7 * filled.length && !isProse(beside) ? beside : [];
}

/** Whether the rows leave little of a stretch. A list down the whole page goes on above and below the table beside it. */
function isMostly(rows: readonly FlowRow[], stretch: readonly (FlowPart | Found)[]): boolean {
  const own = rows.filter((row) => stretch.includes(row)).length;
  return own === 0 || own >= LEAST_SHARE_BESIDE * stretch.length;
}

/** A header of several rows can be read apart from its table, also above the heading of the first rows. */
function isHeaderOf({ rows: names }: Found, table: Found, beside: readonly (FlowPart | Found)[]): boolean {
  const { rows, columns } = table;
  const last = names[names.length - 1];
  const isBetween = (row: FlowRow) => row.baseline < last.baseline && row.baseline > rows[0].baseline;
  const between = namesColumns(last, table) ? beside.filter(isRow).filter(isBetween) : [];
  const isHeading = between.length === 1 && distance(between[0], rows[0]) < reachOf(rows);
  const top = isHeading ? between[0] : rows[0];
  return (
    names.length <= LONGEST_HEADER &&
    !names.some(hasNumbers) &&
    last.baseline > top.baseline &&
    distance(last, top) < reachOf(rows) &&
    names.every(({ left, right }) => left > columns[0][0] - last.size && right < columns.at(-1)![1] + last.size)
  );
}

/** In words; longer texts above a table are its title. */
const LONGEST_NAME = 3;

/** Whether a row that joined no table stands above or below a column of one that isn't its first. */
function isInColumn(row: FlowRow, { rows, columns }: Found): boolean {
  const isAbove = row.baseline > rows[0].baseline;
  const text = row.pieces.map((piece) => piece.text).join(' ');
  if (text.split(' ').length > (isAbove ? LONGEST_NAME : LONGEST_CELL_LINE) || /^[([]/.test(text)) return false;
  const isNear = (isAbove ? distance(row, rows[0]) : distance(rows.at(-1)!, row)) < HEADER_DISTANCE;
  const isBelow = ([left, right]: Column) => Math.abs(left - row.left) < 1 || Math.abs(right - row.right) < 1;
  return isNear && row.left > columns[0][1] && row.right < columns.at(-1)![1] + 2 && columns.slice(1).some(isBelow);
}

/** The rows with those that make a table put together. */
export function withTables(page: FlowPage, rulings?: Barriers, boxes: readonly RuledTable[] = []): FlowPage {
  const stretches = page.map((parts) => partShortValues(markAddresses(parts)));
  const blank = usualBlank(stretches.flat().filter(isRow));
  const found = stretches.map((stretch) =>
    findInStretch(
      joinStretchedLines(joinLetterUnits(partBeforeEmpty(partAtRightEdges(partNumberedNames(partPairs(stretch)))))),
      blank,
    ),
  );
  const tables = found.flat().filter(isFound);
  const parts = found.map((stretch) =>
    stretch.flatMap((part): (FlowPart | Found)[] => {
      const table = isFound(part) ? tables.find((other) => isHeaderOf(part, other, stretch)) : undefined;
      if (!table || !isFound(part)) return [part];
      // Rows in the size of the table join it below, with what stands between them.
      if (part.rows[part.rows.length - 1].size === table.rows[0].size) return part.rows;
      table.rows = joinBeside([...part.rows, ...table.rows]);
      return [];
    }),
  );
  // Headings over several columns look like columns of their own, and then stand in another stretch.
  const loose = new Set(parts.flat().filter((part): part is FlowRow => isRow(part) && !part.isLabel));
  const upwards = [...loose].sort((a, b) => a.baseline - b.baseline);
  for (const table of parts.flat().filter(isFound)) {
    for (const isLeft of [true, false]) {
      const beside = columnBeside(table, loose, isLeft);
      const isColumnOfTable = parts.every((stretch) => stretch.includes(table) || isMostly(beside, stretch));
      const wider = beside.length > 0 && isColumnOfTable && findTable(joinBeside([...table.rows, ...beside]), blank);
      if (!wider) continue;
      Object.assign(table, wider);
      for (const row of beside) loose.delete(row);
    }
    const isPart = (row: FlowRow) =>
      isHeaderPart(row, table, rulings) || isTotal(row, table) || isUnitBelow(row, table);
    // The short lines of a header can be read as columns of the page: each is only a part of its row.
    const partsOfRow = (row: FlowRow) => {
      const isBeside = (other: FlowRow) =>
        other === row || (Math.abs(other.baseline - row.baseline) < 1 && sharedWidth(other, row) < 0);
      const beside = [...loose].filter(isBeside);
      return beside.length > 1 && isPart(joinBeside(beside)[0]) ? beside : isPart(row) ? [row] : [];
    };
    // A row far above the first can stand between two others once the header has joined.
    for (let count = -1; count !== loose.size; ) {
      count = loose.size;
      for (const row of upwards) {
        const own = loose.has(row) ? partsOfRow(row) : [];
        if (own.length === 0) continue;
        for (const part of own) loose.delete(part);
        table.rows = joinBeside([...table.rows, ...own]);
      }
    }
  }
  const partOf = (part: FlowPart | Found): FlowPart[] => {
    if (isFound(part)) return tablesOf(part, rulings, boxes);
    if (!isRow(part) || part.isLabel) return [part];
    if (!loose.has(part)) return [];
    return [tables.some((table) => isInColumn(part, table)) ? { ...part, isInColumn: true } : part];
  };
  return parts.map((stretch) => liftCentredNames(stretch.flatMap(partOf))).filter(({ length }) => length > 0);
}

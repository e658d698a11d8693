/** The cells of a table that was found, with its header and what is merged. */

import { joinBlockLines } from '../../../pdf/text/page-blocks.ts';
import type { RuledTable } from '../../../pdf/text/tables/ruled-tables.ts';
import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import { hasHeaderRow } from '../../../pdf/text/tables/text-tables.ts';
import type { FlowRow } from '../flow-rows.ts';
import type { FlowTable, MergedCell } from '../flow-text.ts';
import { findFurtherTables, partBeside, partRepeated, readTitles } from './beside-tables.ts';
import { withBrokenWords } from './cells/broken-words.ts';
import { rowAtoms } from './cells/row-atoms.ts';
import { readBoxedHeader } from './header/boxed-header.ts';
import { countHeaderLines } from './header/header-lines.ts';
import { type Header, readHeader } from './header/read-header.ts';
import { centredBands, partAtBands } from './rows/centred-bands.ts';
import { datedRows } from './rows/dated-rows.ts';
import { pairedRows } from './rows/paired-rows.ts';
import { partRestOfRow } from './rows/rest-of-row.ts';
import { columnOfBreak } from './rows/row-breaks.ts';
import { liftGroupNames, mergeGroups } from './rows/row-groups.ts';
import { spacedRows } from './rows/spaced-rows.ts';
import { groupLines, isAmongNumbers, isBand, rowTexts, type TableLine } from './rows/table-rows.ts';
import { textRows } from './rows/text-rows.ts';
import { areNumberedNames, type Column, columnsUnder, partAtColumns } from './table-columns.ts';
import type { Found } from './table-runs.ts';

/** In points; twice as far as the middles of two texts may lie apart. */
export const OFF_CENTRE = 6;

/**
 * One line comes out for each row, in the same order, so that a count of lines also counts rows. A
 * row of names such as "FY 2005" and "FY 2006" keeps its texts whole, because parting at the
 * columns could take a year from its word.
 */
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
const isDrawnLine = ({ pieces }: FlowRow) => pieces.every(({ text }) => /^(?:[-−–—=_+]{4,} ?)+$/.test(text));

/** Whether a header begins with a text in the middle of the whole table, above the names of all columns. */
function isOverAll([title, names]: readonly TableLine[], columns: readonly Column[]): boolean {
  const [atom] = title?.atoms ?? [];
  // The sum of the edges is twice the middle, so this is twice the distance of the two middles: a
  // text from 100 to 200 above columns from 50 to 254 gives 300 - 304 = -4, which means 2 points.
  const off = atom && atom.left + atom.right - columns[0][0] - columns[columns.length - 1][1];
  // A name counts for the first column that it reaches; one that runs over two leaves the second
  // unnamed.
  const isNamed = (_: Column, column: number) => names.atoms.some((name) => columnsUnder(name, columns)[0] === column);
  // The test for a second line has to come first: with fewer lines, `title` or `names` is
  // undefined and reading their texts would throw.
  return names !== undefined && title.atoms.length === 1 && Math.abs(off) < OFF_CENTRE && columns.every(isNamed);
}

/**
 * The title takes a new row at the top, so the row of each merged cell in the header moves down by
 * one.
 */
const belowTitle = (title: string, { rows, merged }: Header, width: number): Header => ({
  rows: [Array.from({ length: width }, (_, column) => (column === 0 ? [title] : [])), ...rows],
  merged: [{ row: 0, column: 0, rows: 1, columns: width }, ...merged.map((cell) => ({ ...cell, row: cell.row + 1 }))],
});

/** The sign of a word that goes on, where another row followed. */
const withoutOpenEnd = (text: string) => text.replace(/\u00ad$/, '');

/** Dots at the end of a text of several lines lead to the numbers beside its first one. */
const withoutLeaders = (cells: readonly string[]) =>
  cells.map((text, column) =>
    cells.slice(column + 1).some(Boolean) ? text.replace(/(?<=[\p{L}\d)][.?!]?)\s*(?:\.{4,}|…{2,})$/u, '') : text,
  );

/**
 * Spreadsheet programs take a file for damaged in which merged cells overlap, and of the texts in a merged cell all
 * programs show only the first.
 */
const withoutOverlaps = (merged: readonly MergedCell[], rows: readonly (readonly string[])[]) =>
  merged.filter((cell) => {
    // Row by row from the top left, so that the first of these texts is the one that stays
    // visible.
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
    // Compared with the whole list, not with what is kept: of two cells that overlap both are
    // dropped, and their texts stay in single cells.
    return !merged.some(isOver);
  });

/** The name of the first rows can stand directly below those of the columns, in the middle as those of the further rows. */
function withoutBands(lines: readonly TableLine[], count: number, columns: readonly Column[]): number {
  const bands = centredBands(lines.slice(1), columns);
  // At most one line goes back to the rows, and the first line stays in the header.
  return count > 1 && bands.has(lines[count - 1]) ? count - 1 : count;
}

/**
 * Lines are split into header and rest, the rest is grouped into rows, and both end up in one
 * grid. `bands`, `breaks` and `body` run parallel to `groups`, so an index means the same row in
 * all of them.
 */
function tableOf(found: Found, rulings: Barriers | undefined, boxes: readonly RuledTable[]): FlowTable {
  const table = { ...found, rows: found.rows.filter((row) => !isDrawnLine(row)) };
  const { rows, columns } = table;
  const lines = withBrokenWords(linesOf(table), columns);
  const count = withoutBands(lines, countHeaderLines(lines, columns), columns);
  const [top, rest] = [lines.slice(0, count), lines.slice(count)];
  // Rows that were joined from several parts are taken apart again here, while `top` has them as
  // one line each.
  const names = linesOf({ ...table, rows: rows.slice(0, count).flatMap((row) => row.parts ?? row) });
  const header =
    readBoxedHeader(names, rest, columns, boxes) ??
    readTitles(top, columns) ??
    (isOverAll(top, columns)
      ? belowTitle(top[0].atoms[0].text, readHeader(top.slice(1), rest, columns, rulings, table.blank), columns.length)
      : readHeader(top, rest, columns, rulings, table.blank));
  const named = liftGroupNames(rest, columns);
  const centred = centredBands(named.lines, columns);
  // The first reader that returns a result decides, even with an empty list; `groupLines` takes
  // what the others leave. The order of these calls is therefore their precedence.
  const read = (
    datedRows(named.lines, columns, table.blank) ??
    textRows(named.lines, columns) ??
    spacedRows(named.lines, columns, rulings) ??
    pairedRows(named.lines, columns, rulings) ??
    groupLines(named.lines, columns, rulings)
  ).flatMap((group) => partAtBands(group, centred));
  const groups = partRestOfRow(read, columns);
  const hasRest = groups.length > read.length;
  const bands = groups.map((group, index) => {
    // An additional group means that a row was parted, and then the first group is no band,
    // whatever it looks like.
    if (hasRest && index === 0) return false;
    const [line, above, below] = [group[0], groups[index - 1]?.at(-1), groups[index + 1]?.[0]];
    // The first group has no line above it, so only the one below is asked.
    const isBetween = isAmongNumbers(line, below, columns) && (!above || isAmongNumbers(line, above, columns));
    return group.length === 1 && (centred.has(line) || isBand(line, above, columns) || isBetween);
  });
  // Bands are merged over all columns already; a second merged cell in their row would overlap,
  // and both would be lost.
  const breaks = groups.map((group, index) =>
    bands[index] ? undefined : columnOfBreak(group, named.lines, columns, rulings),
  );
  const body = groups.map((group, index) => {
    const [{ atoms }] = group;
    if (bands[index]) return columns.map((_, column) => (column === 0 ? [atoms[0].text] : []));
    if (breaks[index] === undefined) return rowTexts(group, columns);
    // Here texts go to columns by their order, not by their place, and only the first line of the
    // group is read.
    return columns.map((_, column) => (column < atoms.length ? [atoms[column].text] : []));
  });
  const height = header.rows.length;
  // Rows of the body are counted from the end of the header: with two header rows, group 0 is row
  // 2. A break at column 2 of 5 merges the three columns 2 to 4.
  const merged = [
    ...header.merged,
    ...mergeGroups(named.groups, groups, height),
    ...bands.flatMap((is, row) => (is ? { row: height + row, column: 0, rows: 1, columns: columns.length } : [])),
    ...breaks.flatMap((column, row) =>
      column === undefined ? [] : { row: height + row, column, rows: 1, columns: columns.length - column },
    ),
  ];
  const cells = [...header.rows, ...body].map((texts) =>
    withoutLeaders(texts.map((text) => withoutOpenEnd(joinBlockLines(text)))),
  );
  // Bold type tells a header only where the last row differs, so a table of a single row or all in
  // bold isn't decided by it.
  const isBoldRow = rows[0].pieces.every(({ bold }) => bold) && !rows.at(-1)!.pieces.every(({ bold }) => bold);
  // Several header rows are taken as they were read; with one or none, the result is 1 or 0 by the
  // look of the cells.
  const headerRows = header.rows.length > 1 ? header.rows.length : Number(isBoldRow || hasHeaderRow(cells));
  const isBeside = ([first]: readonly { left: number }[]) => first.left > columns[0][1];
  // A row begins above its name where its first line starts right of the first column and a later
  // one doesn't. This can show between the lines of a group or within the parts of one row.
  const beginsAbove =
    groups.some(([line, ...more]) => isBeside(line.atoms) && more.some(({ atoms }) => !isBeside(atoms))) ||
    rows.slice(count).some(({ parts, pieces }) => parts && isBeside(parts[0].pieces) && !isBeside(pieces));
  return {
    ...{ kind: 'table', rows: cells, headerRows, merged: withoutOverlaps(merged, cells) },
    ...(beginsAbove && { beginsAbove }),
    ...(height === 1 && count > 1 && { areNamesWrapped: true }),
  };
}

export function tablesOf(found: Found, rulings: Barriers | undefined, boxes: readonly RuledTable[]): FlowTable[] {
  const table = tableOf(found, rulings, boxes);
  return partBeside(table, findFurtherTables(found, table, rulings)).flatMap(partRepeated);
}

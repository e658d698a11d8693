/** The tables of a page with all that belongs to them, also where it was read apart from them. */

import { arePageNumbers, isContentsTitle, isFirstChapter } from '../../../pdf/text/contents.ts';
import { sharedWidth } from '../../../pdf/text/placed-lines.ts';
import type { RuledTable } from '../../../pdf/text/tables/ruled-tables.ts';
import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import { LONGEST_OWN_LINE } from '../../own-lines.ts';
import { type FlowPage, type FlowPart, type FlowRow, WIDEST_PITCH } from '../flow-rows.ts';
import { markAddresses } from './addresses.ts';
import {
  joinLetterUnits,
  partAtRightEdges,
  partBeforeEmpty,
  partNumberedNames,
  partPairs,
} from './cells/after-numbers.ts';
import { partAfterYears } from './cells/after-years.ts';
import { joinCutCodes, joinCutNumbers } from './cells/cut-numbers.ts';
import { joinCutThousands } from './cells/cut-thousands.ts';
import { isNumeric } from './cells/numeric-text.ts';
import { usualBlank } from './cells/row-atoms.ts';
import { partShortValues } from './cells/short-values.ts';
import { joinFilledLines, joinJustifiedLines, joinStretchedLines } from './cells/stretched-lines.ts';
import { partTypewriterColumns } from './cells/typewriter-columns.ts';
import { liftCentredNames } from './centred-names.ts';
import { markFootnotes } from './footnotes.ts';
import { partGreeting } from './greetings.ts';
import { partNamesAboveMarks } from './header/names-above-marks.ts';
import { hasNumbers } from './header/names-or-values.ts';
import { HEADER_DISTANCE, isHeaderPart, namesColumns, reachOf } from './header/rows-above.ts';
import { areUnits } from './header/units.ts';
import { withLoneRows } from './lone-rows.ts';
import { LONGEST_CELL_LINE } from './no-table.ts';
import { distance, plainRows } from './rows/centred-rows.ts';
import { isUnit, NARROWEST_PITCH, OPEN_END } from './rows/table-rows.ts';
import { tablesOf } from './table-cells.ts';
import type { Column } from './table-columns.ts';
import { type Found, findInStretch, findTable, LONGEST_HEADER } from './table-runs.ts';

/** In text sizes. */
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

const isFound = (part: FlowPart | Found): part is Found => 'columns' in part;

const isRow = (part: FlowPart | Found): part is FlowRow => 'pieces' in part;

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

/** Whether many of the lines go on with the sentence of the one above. */
const isProse = (rows: readonly FlowRow[]) =>
  rows.slice(1).filter((row, index) => {
    const [above, below] = [rows[index].pieces[0].text, row.pieces[0].text];
    return OPEN_END.test(above) || (/^\p{Ll}/u.test(below) && above.split(' ').length > 3 && !/[.:;]$/.test(above));
  }).length >
  0.25 * rows.length;

/** Whether one of them was written down to its end before the other began, as text beside a table is. */
function areWrittenApart(a: readonly FlowRow[], b: readonly FlowRow[]): boolean {
  const [first, second] = [a, b]
    .map((rows) => rows.map(({ written = 0 }) => written))
    .sort((one, other) => Math.min(...one) - Math.min(...other));
  return Math.max(...first) < Math.min(...second);
}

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
  return filled.filter(isMatched).length >= 0.7 * filled.length && !isProse(beside) && !areWrittenApart(beside, rows)
    ? beside
    : [];
}

/** Whether the rows leave little of a stretch. A list down the whole page goes on above and below the table beside it. */
function isMostly(rows: readonly FlowRow[], stretch: readonly (FlowPart | Found)[]): boolean {
  const own = rows.filter((row) => stretch.includes(row)).length;
  return own === 0 || own >= LEAST_SHARE_BESIDE * stretch.length;
}

/** In rows. */
const TALLEST_WITH_UNITS = 7;

/** A header of several rows can be read apart from its table, also above the heading of the first rows. */
function isHeaderOf({ rows: names }: Found, table: Found, beside: readonly (FlowPart | Found)[]): boolean {
  const { rows, columns } = table;
  const last = names[names.length - 1];
  // Names that are centred beside each other stand on lines of their own.
  const height = Math.min(names.length, 1 + distance(names[0], last) / NARROWEST_PITCH);
  const isBetween = (row: FlowRow) => row.baseline < last.baseline && row.baseline > rows[0].baseline;
  const between = namesColumns(last, table) ? beside.filter(isRow).filter(isBetween) : [];
  const isHeading = between.length === 1 && distance(between[0], rows[0]) < reachOf(rows);
  const top = isHeading ? between[0] : rows[0];
  return (
    // Units below the names show where even a tall one ends.
    height <= (areUnits(last.pieces) ? TALLEST_WITH_UNITS : LONGEST_HEADER) &&
    !names.some((row) => hasNumbers(row) && !areUnits(row.pieces)) &&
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

/** Whether a text beside a table was written among its rows: then it rather is a cell than text next to the table. */
function isAmongRows({ baseline, written = 0 }: FlowRow, { rows }: Found): boolean {
  const places = rows.map((row) => row.written ?? 0);
  return (
    baseline < rows[0].baseline + 1 &&
    baseline > rows[rows.length - 1].baseline - 1 &&
    written > Math.min(...places) &&
    written < Math.max(...places)
  );
}

const ENDS_SENTENCE = /[.:!?]["“”»«')]?$/;
const ITEM = /^[•●▪◦‣∙·∗■□○☐☑☒] /;
/** In text sizes, from the margin. Further in, a bullet is a sign of a chart. */
const FARTHEST_ITEM = 10;

/**
 * Items of a list, and the last lines of paragraphs, which can hold a single word: above them, a long line of the same
 * text doesn't end its sentence. Neither names a column.
 */
function isOfText(row: FlowRow, above: FlowPart | Found | undefined, margin: number): boolean {
  if (row.pieces.length > 1) return false;
  const [{ text }] = row.pieces;
  if (ITEM.test(text)) return row.left - margin < FARTHEST_ITEM * row.size;
  if (!above || !isRow(above) || above.pieces.length > 1 || !ENDS_SENTENCE.test(text)) return false;
  const [{ text: before }] = above.pieces;
  return (
    before.length > LONGEST_OWN_LINE &&
    !ENDS_SENTENCE.test(before) &&
    Math.abs(above.size - row.size) < 0.05 * row.size &&
    distance(above, row) < WIDEST_PITCH
  );
}

const FEWEST_CHAPTERS = 4;

/** The entries of a table of contents are rows of text, also where no dots lead to their pages. */
function withoutContents(stretch: readonly (FlowPart | Found)[]): (FlowPart | Found)[] {
  return stretch.flatMap((part, index) => {
    if (!isFound(part)) return part;
    const rows = plainRows(part.rows);
    const title = stretch[index - 1];
    const isTitled = title && isRow(title) && title.pieces.length === 1 && isContentsTitle(title.pieces[0].text);
    // The number of a chapter can stand before its name.
    const areChapters = rows.length >= FEWEST_CHAPTERS && isFirstChapter(rows[0].pieces.at(-2)?.text ?? '');
    const areEntries = rows.every(({ pieces }) => pieces.length > 1) && (isTitled || areChapters);
    const pages = rows.map(({ pieces }) => pieces[pieces.length - 1].text.replace(/^\./, ''));
    return areEntries && arePageNumbers(pages) ? rows : part;
  });
}

/** The rows with those that make a table put together. */
export function withTables(page: FlowPage, rulings?: Barriers, boxes: readonly RuledTable[] = []): FlowPage {
  const stretches = page.map((parts) =>
    partShortValues(
      partGreeting(
        markFootnotes(
          markAddresses(
            joinCutCodes(joinCutThousands(joinCutNumbers(joinJustifiedLines(partTypewriterColumns(parts))))),
          ),
        ),
      ),
    ),
  );
  const blank = usualBlank(stretches.flat().filter(isRow));
  const found = stretches.map((stretch) =>
    withLoneRows(
      withoutContents(
        findInStretch(
          joinStretchedLines(
            joinFilledLines(
              joinLetterUnits(
                partBeforeEmpty(
                  partAtRightEdges(partNumberedNames(partAfterYears(partPairs(partNamesAboveMarks(stretch))))),
                ),
              ),
            ),
          ),
          blank,
          rulings,
        ),
      ),
      blank,
    ),
  );
  const tables = found.flat().filter(isFound);
  const parts = found.map((stretch) =>
    stretch.flatMap((part): (FlowPart | Found)[] => {
      const table = isFound(part) ? tables.find((other) => isHeaderOf(part, other, stretch)) : undefined;
      if (!table || !isFound(part)) return [part];
      // Rows in the size of the table join it below, with what stands between them.
      const isCentred = part.rows.length > LONGEST_HEADER;
      if (!isCentred && part.rows[part.rows.length - 1].size === table.rows[0].size) return part.rows;
      table.rows = joinBeside([...part.rows, ...table.rows]);
      return [];
    }),
  );
  // Headings over several columns look like columns of their own, and then stand in another stretch.
  const loose = new Set(parts.flat().filter((part): part is FlowRow => isRow(part) && !part.isLabel));
  const ofText = new Set(
    parts.flatMap((stretch) => {
      const margin = Math.min(...stretch.filter(isRow).map(({ left }) => left));
      return stretch.filter((part, index) => isRow(part) && isOfText(part, stretch[index - 1], margin));
    }),
  );
  const upwards = [...loose].filter((row) => !ofText.has(row)).sort((a, b) => a.baseline - b.baseline);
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
    const isBelow = ({ rows }: Found) => {
      const gap = distance(rows.at(-1)!, part);
      return gap > 0 && gap < WIDEST_PITCH;
    };
    return [
      {
        ...part,
        ...(tables.some((table) => isInColumn(part, table) || isAmongRows(part, table)) && { isInColumn: true }),
        ...(tables.some(isBelow) && { isBelowTable: true }),
      },
    ];
  };
  return parts.map((stretch) => liftCentredNames(stretch.flatMap(partOf))).filter(({ length }) => length > 0);
}

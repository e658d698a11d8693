/** The text of pages in the rows and columns of spreadsheets. */

import type { FlowPage, FlowPart, FlowRow } from '../text/flow-rows.ts';
import type { FlowTable, MergedCell } from '../text/flow-text.ts';
import { isNumeric } from '../text/tables/cells/numeric-text.ts';
import { rowAtoms, usualBlank } from '../text/tables/cells/row-atoms.ts';
import { filledIn } from '../text/tables/parted-cells.ts';
import { TOTAL } from '../text/tables/rows/table-rows.ts';
import { isStatement } from './parse-table.ts';
import { partDates } from './part-dates.ts';
import { partSides } from './part-sides.ts';

export type SheetContent = 'tables' | 'pages';

interface SheetRows {
  rows: string[][];
  /** Where in `rows` each table begins. */
  tableStarts: number[];
  /** The rows that name the columns of a table, or begin one. */
  headerRows: Set<number>;
  merged: MergedCell[];
}

/** Headers and footers that can stand between a table and the edge of its page. */
const MOST_EDGE_ROWS = 2;

const isRow = (part: FlowPart): part is FlowRow => !('kind' in part);

const textsOf = (row: FlowRow) => rowAtoms(row, usualBlank([row])).map(({ text }) => text);

/** With two decimals or more, and perhaps a currency. */
const AMOUNT = /^[-+−]?\d[\d.,' ]*[.,]\d{2,3}(?: ?(?:€|EUR|CHF))?$/;

/** A total has a name and an amount only: they stand where another total has them, or at the table's edges. */
function totalCells([name, amount, ...others]: readonly string[], { rows }: FlowTable): string[] | undefined {
  if (others.length > 0 || !/\p{L}{2}/u.test(name) || !AMOUNT.test(amount)) return undefined;
  const last = rows[0].length - 1;
  const places = rows
    .map(filledIn)
    .findLast((filled, row) => filled.length === 2 && filled[1] === last && AMOUNT.test(rows[row][last]));
  if (!places && !rows.some((row) => AMOUNT.test(row[last]))) return undefined;
  return rows[0].map((_, column) => (column === last ? amount : column === (places?.[0] ?? 0) ? name : ''));
}

/** The row nearest to the edge of a page that goes on with the table beyond that edge, and its cells. */
function rowOfTable(
  atEdge: readonly FlowPart[],
  beyond: readonly FlowPart[],
  cellsOf: (texts: string[], table: FlowTable) => string[] | undefined,
): [FlowPart, string[]] | undefined {
  const table = beyond.slice(0, MOST_EDGE_ROWS + 1).find((part): part is FlowTable => 'kind' in part);
  const firstTable = atEdge.findIndex((part) => !isRow(part));
  const rows = atEdge.slice(0, firstTable < 0 ? undefined : firstTable).slice(0, MOST_EDGE_ROWS + 1);
  for (const row of rows.filter(isRow)) {
    const cells = table && row.pieces.length > 1 ? cellsOf(textsOf(row), table) : undefined;
    if (cells) return [row, cells];
  }
}

/** Totals that stand alone on their page, below the columns of the table on the page before. */
function totalsBelow(page: readonly FlowPart[], above: readonly FlowPart[]): [FlowTable, string[][]] | undefined {
  const firstTable = (parts: readonly FlowPart[]) =>
    parts.slice(0, MOST_EDGE_ROWS + 1).find((part): part is FlowTable => !isRow(part));
  const [totals, before] = [page, above].map(firstTable);
  if (!totals || !before || before.rows[0].length < 3 || !totals.rows.some(([name]) => TOTAL.test(name)))
    return undefined;
  const rows = totals.rows.map((cells) => totalCells(cells, before));
  return rows.every((cells) => cells !== undefined) ? [totals, rows] : undefined;
}

const asManyCells = (texts: string[], { rows }: FlowTable) => (texts.length === rows[0].length ? texts : undefined);

/** A single row that the end of a page parted from its table is one of a table too, and totals stand below its columns. */
export function joinPartedRows(pages: readonly FlowPage[]): FlowPage[] {
  const parted = new Map<FlowPart, string[][]>();
  for (const [index, page] of pages.entries()) {
    const above = pages[index - 1]?.flat().toReversed();
    if (!above) continue;
    const below = page.flat();
    const found = [
      rowOfTable(below, above, asManyCells) ?? rowOfTable(below, above, totalCells),
      rowOfTable(above, below, asManyCells),
    ];
    for (const row of found) if (row) parted.set(row[0], [row[1]]);
    const totals = totalsBelow(below, above);
    if (totals) parted.set(...totals);
  }
  const asTable = (part: FlowPart): FlowPart => {
    const rows = parted.get(part);
    return rows ? { kind: 'table', rows, headerRows: 0 } : part;
  };
  return pages.map((page) => page.map((stretch) => stretch.map(asTable)));
}

/** In words; longer lines are running text. */
const LONGEST_REST = 7;
/** The mark of a note, as in "a) Provisional" or "p Preliminary". */
const NOTE_MARK = /^\p{Ll}[).]? \p{Lu}/u;
/** Fewer rows with several values are the axes of a chart. */
const FEWEST_CHART_ROWS = 3;

const isSentence = (part: FlowPart | undefined) =>
  part !== undefined && isRow(part) && part.pieces.length === 1 && part.pieces[0].text.split(' ').length > LONGEST_REST;

/** Whether a row goes on with a cell of the table above it: in the middle of a sentence, or with dots to a number. */
function isRestOfCell({ pieces: [{ text }] }: FlowRow): boolean {
  if (text.split(' ').length > LONGEST_REST || NOTE_MARK.test(text)) return false;
  return /^\(?\p{Ll}/u.test(text) || /\p{L}\)?(?:\.{4,}|…{2,})$/u.test(text);
}

/** Two rows with a text each below those of the other: a small table of words, if not notes. */
const areInColumns = (above: FlowPart, part: FlowRow) =>
  isRow(above) &&
  [above, part].every(({ pieces, isLabel }) => pieces.length === 2 && !isLabel) &&
  part.pieces.every(({ left }, column) => Math.abs(left - above.pieces[column].left) < 1);

/**
 * Whether rows that look like those of a table stand in none, or the rest of a cell below one: the first row of a table
 * that goes on in the next column, or a column that the end of a sheet cut off. Those at the edges of the page are
 * headers and footers.
 */
export function hasLooseRows(page: FlowPage): boolean {
  const parts = page.flat();
  const holdsValues = ({ pieces }: FlowRow) => pieces.filter(({ text }) => isNumeric(text)).length > 1;
  const labels = parts.filter((part) => isRow(part) && part.isLabel && part.pieces.length > 2 && holdsValues(part));
  // The rows of a table with bars in it look like a chart.
  if (labels.length >= FEWEST_CHART_ROWS) return true;
  return parts.some((part, index) => {
    if (!isRow(part) || part.isLabel || index === 0 || index === parts.length - 1) return false;
    const above = parts[index - 1];
    const last = part.pieces[part.pieces.length - 1].text;
    // Its total, whatever currency that has.
    const isTotal = !isRow(above) && part.pieces.length > 1 && /\d/.test(last);
    // A table can fall into two, with the names of some columns between them.
    const isBetween = !isRow(above) && above.rows.length === 1 && !isRow(parts[index + 1]);
    const isRest = !isRow(above) && (isRestOfCell(part) || isBetween);
    const isEndOfText = part.pieces.length === 1 && isSentence(above);
    const isLoose = part.isInColumn || part.pieces.length > 2 || areInColumns(above, part);
    return isLoose || isRest || isTotal || (isNumeric(last) && !isEndOfText);
  });
}

/** Whether a page holds the last column of the page before, which its edge cut off: only short texts below each other. */
export function isCutOffColumn(page: FlowPage, before: FlowPage | undefined): boolean {
  const rows = page.flat().filter(isRow);
  const isInCell = ({ pieces }: FlowRow) => pieces.length === 1 && pieces[0].text.split(' ').length <= LONGEST_REST;
  const hasTable = before?.flat().some((part) => !isRow(part)) ?? false;
  return hasTable && rows.length === page.flat().length && rows.length > 2 && rows.every(isInCell);
}

/** The pages with such a column as a table of its own, if it holds values: they often are the amounts. */
export function withCutOffColumns(pages: readonly FlowPage[]): FlowPage[] {
  const kept: FlowPage[] = [];
  for (const page of pages) {
    const texts = page.flat().flatMap((part) => (isRow(part) ? part.pieces[0].text : []));
    const values = texts.filter(isNumeric);
    const isValues = values.length > texts.length / 2 && isCutOffColumn(page, kept.at(-1));
    const headerRows = texts[0] === values[0] ? 0 : 1;
    kept.push(isValues ? [[{ kind: 'table', rows: texts.map((text) => [text]), headerRows }]] : page);
  }
  return kept;
}

/** How many columns the tables of a bank statement have. Those on its further pages don't say what they are. */
export function statementWidths(pages: readonly FlowPage[]): Set<number> {
  const parts = pages.flat(2);
  return new Set(parts.flatMap((part) => (!isRow(part) && isStatement(part.rows) ? part.rows[0].length : [])));
}

/** Tables alone stand one below the other, with an empty row between two. */
export function sheetRows(
  page: FlowPage,
  content: SheetContent,
  ofStatement: ReadonlySet<number> = statementWidths([page]),
): SheetRows {
  // The signs of bank statements say which amounts are minus.
  const withSides = (part: FlowTable) => (ofStatement.has(part.rows[0].length) ? part : partSides(part));
  const rows: string[][] = [];
  const tableStarts: number[] = [];
  const headerRows = new Set<number>();
  const merged: MergedCell[] = [];
  for (const part of page.flat().map((part) => (isRow(part) ? part : withSides(partDates(part))))) {
    if (!isRow(part)) {
      if (content === 'tables' && rows.length > 0) rows.push([]);
      const start = rows.length;
      tableStarts.push(start);
      for (let row = 0; row < Math.max(1, part.headerRows); row++) headerRows.add(start + row);
      merged.push(...(part.merged ?? []).map((cell) => ({ ...cell, row: start + cell.row })));
      rows.push(...part.rows);
    } else if (content === 'pages') rows.push([part.pieces.map(({ text }) => text).join(' ')]);
  }
  return { rows, tableStarts, headerRows, merged };
}

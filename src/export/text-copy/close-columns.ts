/**
 * Printed spreadsheets leave hardly more room between two columns than between two words. Here the texts of such columns
 * get narrower, all by the same share, so that the gap that columns have stands between them.
 */

import type { TextRun } from '../../pdf/content/text-runs.ts';
import { type DrawnRow, drawnRows, tablesOfRows } from '../../pdf/text/tables/drawn-rows.ts';
import type { RulingLine } from '../../pdf/text/tables/rulings.ts';
import { type ChangedRun, moved } from './low-cells.ts';

/** In text sizes. */
const COLUMN_GAP = 1;
const FARTHEST_ROW = 4;
/** Headers and footers that can stand between a table and the edge of its page. */
const MOST_EDGE_ROWS = 3;
/** As a share of the width that letters have. */
const NARROWEST = 0.5;
/** Spreadsheets draw each cell in one go. Where most are drawn in pieces, it is running text that happens to have seams. */
const LEAST_WHOLE = 0.9;
/** Between two letters of a text, in text sizes. */
const [WIDEST_KERN, WIDEST_SEAM] = [0.3, 0.1];
/** Between a word and a sign, in text sizes. */
const WIDEST_BLANK = 0.4;
/** In points. */
const SAME_PLACE = 0.3;

interface Column {
  left: number;
  right: number;
}

const isIn = ([left, right]: readonly [number, number], column: Column) =>
  left < column.right - SAME_PLACE && right > column.left + SAME_PLACE;

/** Texts that reach over several columns, as titles do, make none. */
function columnsOf(rows: readonly DrawnRow[]): Column[] {
  const columns: Column[] = [];
  for (const { cells } of rows.toSorted((a, b) => b.cells.length - a.cells.length)) {
    for (const cell of cells) {
      const [own, ...others] = columns.filter((column) => isIn(cell, column));
      if (others.length > 0) continue;
      if (own) {
        own.left = Math.min(own.left, cell[0]);
        own.right = Math.max(own.right, cell[1]);
      } else columns.push({ left: cell[0], right: cell[1] });
    }
  }
  return columns.sort((a, b) => a.left - b.left);
}

/** Where each column begins and ends once there is room between all of them; wide ones give more of it. */
function partedColumns(columns: readonly Column[], size: number): Column[] {
  const parted = columns.map((column) => ({ ...column }));
  const widthOf = ({ left, right }: Column) => right - left;
  for (const [index, column] of columns.slice(0, -1).entries()) {
    const next = columns[index + 1];
    const missing = COLUMN_GAP * size - (next.left - column.right);
    if (missing <= 0) continue;
    const share = widthOf(column) / (widthOf(column) + widthOf(next));
    parted[index].right -= Math.min(missing * share, (0.5 - NARROWEST / 2) * widthOf(column));
    parted[index + 1].left += Math.min(missing * (1 - share), (0.5 - NARROWEST / 2) * widthOf(next));
  }
  return parted;
}

const isRowOf = ({ cells }: DrawnRow, columns: readonly Column[]) =>
  cells.every((cell) => columns.filter((column) => isIn(cell, column)).length === 1);

/** With the rows above and below that fit: names, totals, and those behind a taller row. */
function wholeTables(rows: readonly DrawnRow[]): DrawnRow[][] {
  const taken = new Set<number>();
  return tablesOfRows(rows).flatMap((found) => {
    const table = found.filter(({ y }) => !taken.has(y));
    if (table.length < 2) return [];
    const columns = columnsOf(table);
    const isNext = (row: DrawnRow | undefined, beside: DrawnRow): row is DrawnRow =>
      row !== undefined &&
      !taken.has(row.y) &&
      Math.abs(row.y - beside.y) < FARTHEST_ROW * beside.size &&
      Math.abs(row.size - beside.size) < 0.1 * beside.size &&
      isRowOf(row, columns);
    const indexOf = ({ y }: DrawnRow) => rows.findIndex((row) => row.y === y);
    for (let at = indexOf(table[0]) - 1; isNext(rows[at], table[0]); at--) table.unshift(rows[at]);
    for (let at = indexOf(table.at(-1)!) + 1; isNext(rows[at], table.at(-1)!); at++) table.push(rows[at]);
    for (const { y } of table) taken.add(y);
    return [table];
  });
}

interface PlacedText {
  /** In the order in which they are drawn. Browsers draw each letter by itself. */
  runs: TextRun[];
  left: number;
  end: number;
  y: number;
}

/**
 * Whether a letter follows the one before it in the same word or between two words. Typesetters take single signs, as in
 * "77 × 65 cm" and "24,90 €", from another font and have to begin anew for them.
 */
function goesOn(text: PlacedText, run: TextRun): boolean {
  const gap = run.origin[0] - text.end;
  const size = run.userSize;
  const last = text.runs[text.runs.length - 1];
  const isSign = last.font !== run.font && Math.min(last.glyphs, run.glyphs) === 1;
  const widest = (isSign ? WIDEST_BLANK : WIDEST_SEAM) * size;
  return gap > -WIDEST_KERN * size && gap < widest && Math.abs(run.origin[1] - text.y) < SAME_PLACE;
}

interface DrawnTexts {
  /** Where those end that their cells cut off. */
  seenEnds?: ReadonlyMap<TextRun, number>;
  /** What a run was drawn with in one go. */
  objectOf?: (run: TextRun) => number;
}

function placedTexts(runs: readonly TextRun[], { seenEnds, objectOf }: DrawnTexts): PlacedText[] {
  const texts: PlacedText[] = [];
  for (const run of runs) {
    const last = texts.at(-1);
    const end = seenEnds?.get(run) ?? run.end[0];
    const isOneObject = last && objectOf && objectOf(last.runs[0]) === objectOf(run);
    if (isOneObject && goesOn(last, run)) {
      last.runs.push(run);
      last.end = end;
    } else texts.push({ runs: [run], left: run.origin[0], end, y: run.origin[1] });
  }
  return texts;
}

function partedTexts(
  placed: readonly PlacedText[],
  table: readonly DrawnRow[],
  columns: readonly Column[],
): ChangedRun[] {
  if (table.length === 0) return [];
  const parted = partedColumns(columns, table[0].size);
  const cells = table.flatMap(({ y, bottom, size, cells }) => {
    const inRow = placed.filter((text) => Math.abs(text.y - y) < 0.3 * size);
    // The next lines of a cell, which have none beside them.
    const below = placed.filter((text) => text.y < y - 0.3 * size && text.y > bottom - 0.3 * size);
    const lines = below.filter((text) => below.every((other) => other === text || Math.abs(other.y - text.y) > 1));
    return [
      ...cells.map((cell) => ({
        cell,
        texts: inRow.filter(({ left, end }) => left > cell[0] - SAME_PLACE && end < cell[1] + SAME_PLACE),
      })),
      ...lines.map((text) => ({ cell: [text.left, text.end] as const, texts: [text] })),
    ];
  });
  const whole = cells.filter(({ texts }) => texts.length === 1);
  if (whole.length < LEAST_WHOLE * cells.length) return [];
  return whole.flatMap(({ cell, texts: [{ runs: letters, left, end, y }] }) => {
    const own = columns.flatMap((column, index) => (isIn(cell, column) ? index : []));
    if (own.length !== 1) return [];
    const [from, to] = [columns[own[0]], parted[own[0]]];
    const share = (to.right - to.left) / (from.right - from.left);
    if (share === 1) return [];
    const seen = (end - left) / (letters[letters.length - 1].end[0] - left || 1);
    const placeOf = ({ origin: [x] }: TextRun) => to.left + (left - from.left + (x - left) * seen) * share;
    return letters.map((run, index) => ({
      ...moved(run, [placeOf(run), y], share * seen, 1),
      goesOn: index > 0,
      isGoneOn: index < letters.length - 1,
    }));
  });
}

interface CellSeam {
  /** The first run of the text behind it. */
  run: TextRun;
  /** Between the two texts, as high as these. */
  border: RulingLine;
}

/** Where the texts of tables with such columns meet, for exports that leave them in their places. */
export function seamsOfCloseColumns(runs: readonly TextRun[], drawn: DrawnTexts = {}): CellSeam[] {
  const placed = placedTexts(runs, drawn);
  const shown = placed.map(({ runs: [run], end }) => ({ ...run, end: [end, run.end[1]] as const }));
  return wholeTables(drawnRows(shown, { areWhole: true })).flatMap((table) => {
    const isWhole = partedTexts(placed, table, columnsOf(table)).length > 0;
    return (isWhole ? table : []).flatMap(({ y, size, cells }) =>
      cells.slice(1).flatMap(([left], index): CellSeam[] => {
        const before = cells[index][1];
        const text = placed.find(
          (other) => Math.abs(other.y - y) < 0.3 * size && Math.abs(other.left - left) < SAME_PLACE,
        );
        const border = { at: (before + left) / 2, from: y - 0.25 * size, to: y + size };
        return text ? [{ run: text.runs[0], border }] : [];
      }),
    );
  });
}

/** The first rows of a page that go on with the table at the end of the page before, where they are too few for one. */
function rowsOfTableBefore(rows: readonly DrawnRow[], before: readonly DrawnRow[]): DrawnRow[] {
  const columns = columnsOf(before);
  const sides = before.flatMap(({ cells }) => cells.flat());
  const isInLine = (cell: readonly number[]) => cell.some((x) => sides.some((side) => Math.abs(side - x) < SAME_PLACE));
  const isRow = (row: DrawnRow) =>
    row.cells.length > 1 &&
    Math.abs(row.size - before[0].size) < 0.1 * row.size &&
    row.cells.every(isInLine) &&
    isRowOf(row, columns);
  const start = rows.slice(0, MOST_EDGE_ROWS + 1).findIndex(isRow);
  if (start < 0) return [];
  const end = rows.findIndex((row, index) => index > start && !isRow(row));
  return rows.slice(start, end < 0 ? undefined : end);
}

interface CloseTexts {
  changed: ChangedRun[];
  /** The table at the end of the page. */
  last?: DrawnRow[];
}

/**
 * The texts of columns that stand closer together than columns do, with their new places. `before` is the table at the end
 * of the page before.
 */
export function textsOfCloseColumns(
  runs: readonly TextRun[],
  drawn: DrawnTexts = {},
  before?: readonly DrawnRow[],
): CloseTexts {
  const placed = placedTexts(runs, drawn);
  const shown = placed.map(({ runs: [run], end }) => ({ ...run, end: [end, run.end[1]] as const }));
  const rows = drawnRows(shown, { areWhole: true, before });
  const tables = wholeTables(rows);
  const next = before ? rowsOfTableBefore(rows, before) : [];
  const isTaken = next.some(({ y }) => tables.flat().some((row) => row.y === y));
  const changed = tables.flatMap((table) => partedTexts(placed, table, columnsOf(table)));
  if (before && !isTaken) changed.push(...partedTexts(placed, next, columnsOf([...before, ...next])));
  const atEnd = rows.slice(-MOST_EDGE_ROWS - 1);
  return { changed, last: tables.findLast((table) => table.some(({ y }) => atEnd.some((row) => row.y === y))) };
}

/** Tables whose cells are drawn with lines. Only the lines show which texts of several lines share a row. */

import type { ContentOp } from '../../content/content-ops.ts';
import type { TextRun } from '../../content/text-runs.ts';
import type { Box } from '../../geometry/rect.ts';
import type { PageTextItem } from '../page-text-items.ts';
import { findBoxesAndSegments, type RulingLine, type Rulings, rulingsOf } from './rulings.ts';
import type { CellPlace } from './shared-cells.ts';
import { gridCells, groupCells } from './table-cells.ts';
import type { TableCellRef, TextTable } from './text-tables.ts';

/** A cell with its place; `rows` and `cols` say how many it covers. */
interface PlacedCell extends CellPlace, Box {}

export interface RuledTable extends TextTable {
  placed: PlacedCell[];
}

/** Double lines stand this far apart. */
const DOUBLE_LINE = 4;
/** More places of lines than this are a drawing. */
const MOST_PLACES = 150;

const countPlaces = (lines: readonly RulingLine[]) => new Set(lines.map(({ at }) => Math.round(at))).size;

/** In ascending order, where those of a double line count as one. */
function edges(positions: readonly number[]): number[] {
  const sorted = [...positions].sort((a, b) => a - b);
  return sorted.filter((at, index) => index === 0 || at - sorted[index - 1] > DOUBLE_LINE);
}

function tableOf(cells: readonly Box[]): RuledTable {
  const starts = edges(cells.map(({ x1 }) => x1));
  const tops = edges(cells.map(({ y2 }) => -y2));
  const countBetween = (places: readonly number[], from: number, to: number) =>
    places.filter((at) => at > from - DOUBLE_LINE && at < to - DOUBLE_LINE).length;
  const placed = cells.map((cell) => ({
    ...cell,
    row: countBetween(tops, Number.NEGATIVE_INFINITY, -cell.y2),
    col: countBetween(starts, Number.NEGATIVE_INFINITY, cell.x1),
    rows: countBetween(tops, -cell.y2, -cell.y1),
    cols: countBetween(starts, cell.x1, cell.x2),
  }));
  return {
    placed,
    rows: tops.map((top) => ({ y: -top, size: 0 })),
    columns: starts.map((start, index) => [start, starts[index + 1] ?? Math.max(...cells.map(({ x2 }) => x2))]),
    cells: tops.map(() => starts.map(() => '')),
  };
}

function cellAt(tables: readonly RuledTable[], x: number, y: number): TableCellRef | null {
  for (const [table, { placed }] of tables.entries()) {
    const cell = placed.find(({ x1, y1, x2, y2 }) => x >= x1 && x <= x2 && y >= y1 && y <= y2);
    if (cell) return { kind: 'cell', table, row: cell.row, col: cell.col };
  }
  return null;
}

/** By the middle of the run, because text that is centred or begins with blanks may start elsewhere. */
export function findRuledCell({ origin, end, userSize }: TextRun, tables: readonly RuledTable[]): TableCellRef | null {
  return cellAt(tables, (origin[0] + end[0]) / 2, (origin[1] + end[1]) / 2 + 0.3 * userSize);
}

const NUMBER = /^[^\p{L}]*\d[^\p{L}]*$/u;
const FEWEST_NUMBERS = 3;

/** Puts the items into their cells and gives them apart from the rest. */
export function fillRuledTables(tables: readonly RuledTable[], items: readonly PageTextItem[]) {
  const inside = new Map<PageTextItem, TableCellRef>();
  for (const item of tables.length > 0 ? items : []) {
    // From the middle of its baseline to that of its letters, in whatever direction it runs.
    const [a, b, , , x, y] = item.transform;
    const [ux, uy] = [a, b].map((part) => part / (Math.hypot(a, b) || 1));
    const [along, up] = [item.width / 2, 0.3 * item.height];
    const cellFrom = (start: number) => cellAt(tables, x + ux * start - uy * up, y + uy * start + ux * up);
    // A long text can run on over the end of its table.
    const cell = cellFrom(along) ?? cellFrom(0);
    if (!cell) continue;
    inside.set(item, cell);
    tables[cell.table].cells[cell.row][cell.col] += ` ${item.str}`;
  }
  return inside;
}

/** Below the names of the columns. */
const MOST_DRAWN_ROWS = 3;
const FEWEST_TEXTS = 5;
/** Where all those of a column hold a number. */
const FEWEST_WITH_NUMBERS = 3;
const LARGEST_SHARE_CONTINUED = 0.25;

/**
 * Whether the texts of a drawn row are rows of their own: each line of the column with the fewest has one beside it in
 * every other, and hardly any goes on in the middle of a sentence; "n/a" doesn't.
 */
function holdsTextRows(texts: readonly (readonly [col: number, item: PageTextItem])[]): boolean {
  const columns = new Map<number, Map<number, PageTextItem>>();
  for (const [col, item] of texts) {
    const lines = columns.get(col) ?? new Map<number, PageTextItem>();
    const height = Math.round(item.transform[5]);
    const first = lines.get(height);
    if (!first || item.transform[4] < first.transform[4]) lines.set(height, item);
    columns.set(col, lines);
  }
  const [fewest, ...others] = [...columns.values()].sort((a, b) => a.size - b.size);
  // As "Less than 50" and "50 to 79" beside names without any; addresses beside each other have some in both.
  const share = (lines: ReadonlyMap<number, PageTextItem>) =>
    [...lines.values()].filter(({ str }) => /\d/.test(str)).length / lines.size;
  const shares = [...columns].sort(([a], [b]) => a - b).map(([, lines]) => share(lines));
  const areNumbered = shares[0] === 0 && shares.slice(1).some((all) => all === 1);
  if (others.length === 0 || fewest.size < (areNumbered ? FEWEST_WITH_NUMBERS : FEWEST_TEXTS)) return false;
  const starts = [...columns.values()].flatMap((lines) => [...lines.values()]);
  return (
    [...fewest.keys()].every((height) => others.every((lines) => lines.has(height))) &&
    starts.filter(({ str }) => /^\s*\p{Ll}{2}/u.test(str)).length <= LARGEST_SHARE_CONTINUED * starts.length
  );
}

const FEWEST_MARKS = 4;
/** Such as "x", "Yes", "n/a". */
const MARK = /^\S{1,4}$/;
const MOST_KINDS = 3;

/** Whether a drawn row is a checklist: beside the names only marks of a few kinds stand, each beside a line of its own. */
function holdsMarks(texts: readonly (readonly [col: number, item: PageTextItem])[]): boolean {
  const first = Math.min(...texts.map(([col]) => col));
  const [names, marks] = [true, false].map((isName) =>
    texts.flatMap(([col, item]) => ((col === first) === isName ? item : [])),
  );
  const heights = new Set(names.map(({ transform }) => Math.round(transform[5])));
  const kinds = new Set(marks.map(({ str }) => str.trim().toLowerCase()));
  return (
    marks.length >= FEWEST_MARKS &&
    kinds.size <= MOST_KINDS &&
    [...kinds].every((kind) => MARK.test(kind)) &&
    marks.every(({ transform }) => heights.has(Math.round(transform[5]))) &&
    new Set(marks.map(({ transform }) => Math.round(transform[5]))).size > 2
  );
}

/** With cents; it stands in one line, so that two of them are two entries. */
const AMOUNT = /\d[.,]\d{2}[^\d.,]*$/;

/** Whether the only numbers of a drawn row are amounts below each other, each beside a text of its own. */
function holdsAmounts(texts: readonly (readonly [col: number, item: PageTextItem])[], column: number): boolean {
  return texts.every(([col, { str }]) => (col === column ? AMOUNT.test(str) : !/^\s*\p{Ll}/u.test(str)));
}

/** The tables that have lines only around their columns: what stands below each other in a cell are rows. */
export function tablesWithHiddenRows(inside: ReadonlyMap<PageTextItem, TableCellRef>): Set<number> {
  const heights = new Map<string, Set<number>>();
  const found = new Set<number>();
  for (const [{ str, transform }, { table, row, col }] of inside) {
    if (!NUMBER.test(str)) continue;
    const key = `${table} ${row} ${col}`;
    const places = heights.get(key) ?? new Set();
    heights.set(key, places.add(Math.round(transform[5])));
    if (places.size >= FEWEST_NUMBERS) found.add(table);
  }
  // Two numbers are rows where every text of the table's row has a line beside each of them.
  const rows = new Map<string, { table: number; places: string[]; texts: [number, PageTextItem][] }>();
  const drawn = new Map<number, number>();
  for (const [item, { table, row, col }] of inside) {
    const own = rows.get(`${table} ${row}`) ?? { table, places: [], texts: [] };
    rows.set(`${table} ${row}`, own);
    drawn.set(table, Math.max(row + 1, drawn.get(table) ?? 0));
    if (!item.str.trim()) continue;
    own.places[col] = `${own.places[col] ?? ''} ${Math.round(item.transform[5])}`;
    own.texts.push([col, item]);
  }
  for (const [key, { table, places, texts }] of rows) {
    if (drawn.get(table)! <= MOST_DRAWN_ROWS && (holdsTextRows(texts) || holdsMarks(texts))) found.add(table);
    const numbers = places.flatMap((_, col) => ((heights.get(`${key} ${col}`)?.size ?? 0) > 1 ? col : []));
    const heightsOf = (text: string) => [...new Set(text.trim().split(' '))].sort();
    const all = Object.values(places).map(heightsOf);
    // Beside them can stand the name of the whole group, where these have names of their own.
    const [name, ...others] = all;
    const isGroup = name?.length === 1 && others.length > numbers.length;
    const sets = new Set((isGroup ? others : all).map((own) => own.join(' ')));
    const areAmounts = () => all.length > 1 && drawn.get(table)! <= MOST_DRAWN_ROWS && holdsAmounts(texts, numbers[0]);
    if (sets.size === 1 && (numbers.length > 1 || (numbers.length === 1 && areAmounts()))) found.add(table);
  }
  return found;
}

/** Text whose baselines differ by less stands on one line. */
const SAME_BASELINE = 2;

/**
 * A table with hidden rows (`index` among those that `inside` tells of), divided into them; undefined where a text takes
 * several lines, so that the baselines tell no rows.
 */
export function divideHiddenRows(
  { placed }: RuledTable,
  index: number,
  inside: ReadonlyMap<PageTextItem, TableCellRef>,
): RuledTable | undefined {
  const baselines = new Map<number, Set<number>[]>();
  for (const [{ str, transform }, { table, row, col }] of inside) {
    if (table !== index || !str.trim()) continue;
    const columns = baselines.get(row) ?? [];
    baselines.set(row, columns);
    columns[col] = (columns[col] ?? new Set<number>()).add(transform[5]);
  }
  const lines = new Map<number, number[]>();
  for (const [row, columns] of baselines) {
    const filled = Object.values(columns).map((column) =>
      [...column].sort((a, b) => b - a).filter((y, at, all) => at === 0 || all[at - 1] - y > SAME_BASELINE),
    );
    const isRow = (column: readonly number[]) =>
      column.length === filled[0].length && column.every((y, at) => Math.abs(y - filled[0][at]) <= SAME_BASELINE);
    if (!filled.every(isRow)) return undefined;
    lines.set(row, filled[0]);
  }
  const cells = placed.flatMap(({ x1, y1, x2, y2, row, rows }) => {
    const ys = (rows === 1 && lines.get(row)) || [];
    // Letters reach further up from their baseline than down.
    const edges = ys.slice(1).map((y, at) => y + 0.75 * (ys[at] - y));
    return [y2, ...edges].map((top, at) => ({ x1, x2, y1: edges[at] ?? y1, y2: top }));
  });
  return tableOf(cells);
}

/** The texts by row and column, where a cell that covers several columns has its text in each. */
export const spreadTexts = ({ cells, placed }: TextTable): string[][] =>
  cells.map((texts, row) =>
    texts.map((text, column) => {
      const over = placed?.find((cell) => cell.row === row && cell.col <= column && column < cell.col + cell.cols);
      return over ? texts[over.col] : text;
    }),
  );

/** Horizontal lines with those joined that go on from cell to cell, top to bottom. */
export function wholeLines(lines: readonly RulingLine[]): RulingLine[] {
  const whole: RulingLine[] = [];
  for (const line of lines.toSorted((a, b) => b.at - a.at || a.from - b.from)) {
    const last = whole.findLast(({ at, to }) => at - line.at < 1 && line.from <= to + DOUBLE_LINE);
    if (last) last.to = Math.max(last.to, line.to);
    else whole.push({ ...line });
  }
  return whole;
}

/** Many tables have no line at their left and right: there they end with their horizontal lines. */
function outerSides({ horizontal, vertical }: Rulings): RulingLine[] {
  const lines = wholeLines(horizontal);
  const isNear = (a: number, b: number) => Math.abs(a - b) < DOUBLE_LINE;
  return (['from', 'to'] as const).flatMap((side) =>
    lines.flatMap((upper, index) => {
      const below = lines.slice(index + 1).filter((line) => upper.at - line.at > 1);
      // A line that runs on over the place shows that the table doesn't end there.
      const reaches = ({ from, to }: RulingLine) => from < upper[side] + DOUBLE_LINE && to > upper[side] - DOUBLE_LINE;
      const lower = below.find(reaches);
      if (!lower || !isNear(lower[side], upper[side])) return [];
      const middle = (upper.at + lower.at) / 2;
      const [left, right] = [Math.max(upper.from, lower.from), Math.min(upper.to, lower.to)];
      // Lines that are drawn row by row can have a joint right there.
      const isParted = vertical.some(
        ({ at, from, to }) => from < middle + 1 && to > middle - 1 && at > left && at < right,
      );
      return isParted ? { at: upper[side], from: lower.at, to: upper.at } : [];
    }),
  );
}

/** In points. */
const LOWEST_TOP_ROW = 8;
const HIGHEST_TOP_ROW = 50;

/** Many also have no line above their first row: it ends where the lines between its cells do. */
function openTops({ horizontal, vertical }: Rulings): RulingLine[] {
  const lines = wholeLines(horizontal);
  const ends = [...new Set(vertical.map(({ to }) => to))].sort((a, b) => b - a);
  return ends.flatMap((at, index) => {
    if (ends[index - 1] - at < DOUBLE_LINE) return [];
    const places = edges(vertical.filter(({ to }) => Math.abs(to - at) < 1).map((line) => line.at));
    const [left, right] = [places[0], places[places.length - 1]];
    const isOver = ({ from, to }: RulingLine) => from < left + DOUBLE_LINE && to > right - DOUBLE_LINE;
    const isTouched = (line: RulingLine) =>
      line.at > at - DOUBLE_LINE && line.at < at + DOUBLE_LINE && line.from < right && line.to > left;
    const goesOn = vertical.some((line) => line.from < at + 1 && line.to > at + 1 && line.at > left && line.at < right);
    const below = lines.filter((line) => line.at < at && line.at > at - HIGHEST_TOP_ROW && isOver(line));
    if (lines.some(isTouched) || goesOn || below.length === 0 || at - below[0].at < LOWEST_TOP_ROW) return [];
    // A single one may stand beside a name over all other columns, whose own lines end below it.
    const endsBelow = (line: RulingLine) => Math.abs(line.to - below[0].at) < DOUBLE_LINE && line.at > right + 1;
    if (places.length < 2 && vertical.filter(endsBelow).length < 2) return [];
    return { at, from: Math.min(...below.map(({ from }) => from)), to: Math.max(...below.map(({ to }) => to)) };
  });
}

/** Rows with a line below them; fewer may be the header of a table that has none between its rows. */
const FEWEST_CLOSED_ROWS = 3;

/** Browsers draw no line below a row that the end of the page cuts: it ends where the lines between its cells do. */
function openBottoms({ horizontal, vertical }: Rulings): RulingLine[] {
  const lines = wholeLines(horizontal);
  const ends = edges(vertical.map(({ from }) => from));
  return ends.flatMap((at) => {
    const ending = vertical.filter(({ from }) => Math.abs(from - at) < DOUBLE_LINE);
    const places = edges(ending.map((line) => line.at));
    const [left, right] = [places[0], places[places.length - 1]];
    const isOver = ({ from, to }: RulingLine) => from < left + DOUBLE_LINE && to > right - DOUBLE_LINE;
    const above = lines.filter((line) => line.at > at - DOUBLE_LINE && isOver(line)).map((line) => line.at);
    const closed = edges(above);
    const heights = closed.slice(1).map((top, index) => top - closed[index]);
    const goesOn = vertical.some(
      (line) => line.from < at - DOUBLE_LINE && line.to > at && line.at > left - 1 && line.at < right + 1,
    );
    const isTouched = lines.some((line) => Math.abs(line.at - at) < DOUBLE_LINE && line.from < right && line.to > left);
    const isRow = closed[0] - at < Math.max(HIGHEST_TOP_ROW, ...heights);
    if (places.length < 3 || heights.length < FEWEST_CLOSED_ROWS || goesOn || isTouched || !isRow) return [];
    return { at, from: left, to: right };
  });
}

export function findRuledTables(rulings: Rulings, tallest?: number): RuledTable[] {
  const places = [rulings.horizontal, rulings.vertical].map(countPlaces);
  if (places[0] < 3 || places[1] < 1 || places.some((count) => count > MOST_PLACES)) return [];
  const framed = { ...rulings, horizontal: [...rulings.horizontal, ...openTops(rulings), ...openBottoms(rulings)] };
  const closed = { ...framed, vertical: [...rulings.vertical, ...outerSides(framed)] };
  return groupCells(gridCells(closed, tallest), DOUBLE_LINE)
    .map(tableOf)
    .filter(({ rows, columns }) => rows.length > 1 && columns.length > 1);
}

export function ruledTablesIn(ops: readonly ContentOp[], width: number, height: number): RuledTable[] {
  // Most pages of plain text draw none.
  if (!ops.some(({ operator }) => operator === 're' || operator === 'l')) return [];
  return findRuledTables({ ...rulingsOf(findBoxesAndSegments(ops)), width, height });
}

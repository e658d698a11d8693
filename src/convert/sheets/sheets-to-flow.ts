/** Makes a flow document of sheets: one heading and its tables each, turned pages and small type for many columns. */

import { sum } from '../../formats/arithmetic.ts';
import { ConversionError, type FlowBlock, type FlowCell, type FlowDocument } from '../flow-document.ts';
import { joinRunText } from '../flow-runs.ts';
import type { Gaps } from '../gaps.ts';
import { EMPTY_CELL, isFilled, type SourceCell, type SourceSheet } from './source-sheet.ts';

/** Without empty rows at the end, all rows as long as the longest. */
export function squareRows(rows: readonly (readonly SourceCell[] | undefined)[]): SourceCell[][] {
  const filledTo = rows.map((row) => (row ? row.findLastIndex(isFilled) + 1 : 0));
  const height = filledTo.findLastIndex((length) => length > 0) + 1;
  const width = filledTo.reduce((most, length) => Math.max(most, length), 0);
  return Array.from({ length: height }, (_, at) =>
    Array.from({ length: width }, (_, column) => rows[at]?.[column] ?? EMPTY_CELL),
  );
}

/** Empty stretches keep their meaning with this many rows or columns. */
const LONGEST_ROW_GAP = 2;
const LONGEST_COLUMN_GAP = 1;

/** Which of the `length` lines to keep: all filled ones, none before the first, few in each gap. */
function keptLines(filled: ReadonlySet<number>, longestGap: number): number[] {
  const kept: number[] = [];
  let last = -1;
  for (const index of [...filled].sort((a, b) => a - b)) {
    const gap = last < 0 ? 0 : Math.min(index - last - 1, longestGap);
    for (let before = gap; before > 0; before--) kept.push(index - before);
    kept.push(index);
    last = index;
  }
  return kept;
}

/** One cell far away would otherwise bring thousands of empty pages with it. */
function withoutEmptyStretches(rows: readonly SourceCell[][]): SourceCell[][] {
  const filledRows = new Set<number>();
  const filledColumns = new Set<number>();
  // Missing rows are passed over without a look.
  rows.forEach((row, index) => {
    row.forEach((cell, column) => {
      if (!isFilled(cell)) return;
      filledRows.add(index);
      filledColumns.add(column);
    });
  });
  const columns = keptLines(filledColumns, LONGEST_COLUMN_GAP);
  return keptLines(filledRows, LONGEST_ROW_GAP).map((index) =>
    columns.map((column) => rows[index]?.[column] ?? EMPTY_CELL),
  );
}

function sizeFor(columns: number): number {
  if (columns <= 6) return 9.5;
  if (columns <= 9) return 8.5;
  return columns <= 13 ? 7.5 : 6.5;
}

const LANDSCAPE_WIDTH = 700;
/** Of the type's letters, in em. */
const LETTER_WIDTH = 0.56;
const SMALLEST_SIZE = 6.5;

/** In letters. Longer texts may take several lines; a table of dates would become twice as long by that. */
const SHORT_TEXT = 20;

/** The room a column needs so that its words stay whole, in points at the smallest size. */
function roomFor(rows: readonly SourceCell[][], column: number): number {
  let longest = 3;
  for (const [index, row] of rows.slice(0, 500).entries()) {
    const { text } = row[column];
    const pieces = index > 0 && text.length <= SHORT_TEXT ? [text] : text.slice(0, 500).split(/\s+/);
    for (const { length } of pieces) longest = Math.max(longest, Math.min(length, 30));
  }
  return longest * LETTER_WIDTH * SMALLEST_SIZE + 9;
}

/** Notes beside a long list would leave their part of every further page empty. */
const isMuchLonger = (rows: number, than: number) => rows > 4 * than + 60;

/** Sheets wider than a page become several tables, each beginning with the first column and without rows that say nothing there. */
function splitColumns(rows: SourceCell[][]): SourceCell[][][] {
  const rooms = rows[0].map((_, column) => roomFor(rows, column));
  const isWide = sum(rooms) > LANDSCAPE_WIDTH;
  const ends = rooms.map((_, column) => rows.findLastIndex((row) => isFilled(row[column])));
  const groups: number[][] = [[]];
  let used = 0;
  for (const [column, room] of rooms.entries()) {
    const longest = Math.max(...groups.at(-1)!.map((one) => ends[one]));
    const isLongList = isWide && isMuchLonger(ends[column], longest);
    if ((used + room > LANDSCAPE_WIDTH || isLongList) && groups.at(-1)!.length > 1) {
      const repeatsFirst = rooms[0] < LANDSCAPE_WIDTH / 4;
      groups.push(repeatsFirst ? [0] : []);
      used = repeatsFirst ? rooms[0] : 0;
    }
    groups.at(-1)!.push(column);
    used += room;
  }
  return groups.flatMap((columns, index) => {
    const own = index > 0 && columns[0] === 0 ? columns.slice(1) : columns;
    const filled = new Set<number>();
    for (const [at, row] of rows.entries()) if (own.some((column) => isFilled(row[column]))) filled.add(at);
    const kept = keptLines(filled, LONGEST_ROW_GAP);
    return kept.length > 0 ? [kept.map((at) => columns.map((column) => rows[at][column]))] : [];
  });
}

/** A first row of names above numbers. */
function hasHeader(rows: readonly SourceCell[][]): boolean {
  return (
    rows[0].every((cell) => isFilled(cell) && !cell.numeric) &&
    rows.slice(1).some((row) => row.some(({ numeric }) => numeric))
  );
}

/** How many columns the cell takes up: merged ones, and empty ones that a long text runs over as in the spreadsheet. */
function spanAt(row: readonly SourceCell[], start: number): number {
  let end = start + 1;
  while (row[end]?.covered === 'left') end++;
  if (end > start + 1) return end - start;
  while (end < row.length && end - start < (row[start].reach ?? 1) && !isFilled(row[end]) && !row[end].covered) end++;
  return end - start;
}

function toRow(row: readonly SourceCell[], header: boolean): FlowCell[] {
  const cells: FlowCell[] = [];
  for (let at = 0; at < row.length; ) {
    const { text, numeric, strike, unseen, parts, covered, picture } = row[at];
    const span = spanAt(row, at);
    // What a format or a tick box added belongs to none of the pieces.
    const inParts = parts && !strike && joinRunText(parts) === text;
    cells.push({
      runs: inParts ? parts : text ? [{ text, ...(strike && { strike }), ...(unseen && { unseen }) }] : [],
      ...(picture && { pictures: [picture] }),
      ...(header && { header }),
      ...(numeric && { align: 'right' }),
      ...(covered === 'above' && { joined: true }),
      ...(span > 1 && { span }),
    });
    at += span;
  }
  return cells;
}

/** About seven thousand full pages. One long text may be referred to by any number of cells. */
const MOST_LETTERS = 20_000_000;

function checkAmount(sheets: readonly SourceSheet[]): void {
  let letters = 0;
  for (const { rows } of sheets) {
    rows.forEach((row) => {
      for (const { text } of row) letters += text.length;
      if (letters > MOST_LETTERS) throw new ConversionError('Die Tabelle enthält zu viel Text, um sie umzuwandeln.');
    });
  }
}

export function sheetsToFlow(sheets: readonly SourceSheet[], title: string, gaps?: Gaps): FlowDocument {
  checkAmount(sheets);
  const filled = sheets
    .map((sheet) => ({ boxes: [], ...sheet, rows: squareRows(withoutEmptyStretches(sheet.rows)) }))
    .filter(({ rows, pictures, boxes }) => rows.length > 0 || pictures.length > 0 || boxes.length > 0);
  if (filled.length === 0) {
    const missing = gaps?.text();
    throw new ConversionError(missing ? `Die Tabelle lässt sich nicht lesen: ${missing}.` : 'Die Tabelle ist leer.');
  }
  const blocks: FlowBlock[] = [];
  /** Most workbooks print the same on every sheet. */
  const printed = new Set<string>();
  const addMargin = (margin: readonly FlowBlock[] = []) => {
    const key = JSON.stringify(margin, (_, value) => (value instanceof Uint8Array ? value.length : value));
    if (!printed.has(key)) blocks.push(...margin);
    printed.add(key);
  };
  for (const { name, rows, pictures, boxes, margins } of filled) {
    if (blocks.length > 0) blocks.push({ kind: 'pagebreak' });
    if (filled.length > 1 || name) blocks.push({ kind: 'heading', level: 1, runs: [{ text: name }] });
    addMargin(margins?.above);
    for (const part of rows.length > 0 ? splitColumns(rows) : []) {
      const header = hasHeader(part);
      const size = sizeFor(part[0].length);
      const cells = part.map((row, index) => toRow(row, header && index === 0));
      blocks.push({ kind: 'table', rows: cells, size, sheet: true });
    }
    blocks.push(...boxes.map((runs): FlowBlock => ({ kind: 'paragraph', runs })), ...pictures);
    addMargin(margins?.below);
  }
  const widest = filled.reduce((most, { rows }) => Math.max(most, rows[0]?.length ?? 0), 0);
  return { title, ...(widest > 6 && { landscape: true }), blocks };
}

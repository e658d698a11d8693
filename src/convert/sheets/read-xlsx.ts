/** Reads what an Excel file shows: visible sheets, rows and columns. Formulas aren't evaluated. */

import { ConversionError } from '../flow-document.ts';
import { allBelow, below } from '../package/office-package.ts';
import { formatSheetNumber, plainNumberText, serialDateText, serialTimeText } from './sheet-numbers.ts';
import {
  EMPTY_CELL,
  isFilled,
  MOST_CELLS,
  SHEET_TOO_LARGE,
  type SourceCell,
  type SourceSheet,
} from './source-sheet.ts';
import {
  type CellFormat,
  COLUMN_LIMIT,
  columnIndexOf,
  DATE_FORMAT_IDS,
  openXlsx,
  ROW_LIMIT,
  stringText,
  type XlsxWorkbook,
} from './xlsx-package.ts';

function numberText(value: number, { id, code }: CellFormat, dayOffset: number): string {
  const shown = code.replace(/"[^"]*"?|\\./g, '').split(';')[0];
  // Of the bracketed parts only summed hours, minutes and seconds matter.
  const letters = shown.replace(/\[(?![hms]+\])[^\]]*\]/gi, '');
  const fields = letters.replace(/\.0+/g, '').replace(/AM\/PM|A\/P|general/gi, '');
  const isDate = DATE_FORMAT_IDS.has(id) || (/[dmy]/i.test(fields) && !/[#0?]/.test(fields));
  if (/[hs]/i.test(fields) && !/[dy#0?]/i.test(fields)) return serialTimeText(value, fields);
  if (isDate) return serialDateText(value + dayOffset, id === 22 || /h/i.test(fields));
  return code ? formatSheetNumber(value, code) : plainNumberText(value);
}

/** "2024-01-31T08:30:00" */
function isoDateText(value: string): string {
  const [, year, month, day, time] = /^(\d{4})-(\d\d)-(\d\d)(?:T(\d\d:\d\d))?/.exec(value) ?? [];
  if (!year) return value;
  return `${day}.${month}.${year}${time && time !== '00:00' ? ` ${time}` : ''}`;
}

function readCell(cell: Element, workbook: XlsxWorkbook): SourceCell {
  const value = below(cell, 's:v')?.textContent ?? '';
  switch (cell.getAttribute('t')) {
    case 's':
      return { text: workbook.sharedString(Number(value)), numeric: false };
    case 'inlineStr':
      return { text: stringText(cell), numeric: false };
    case 'b':
      return { text: value === '1' ? 'WAHR' : 'FALSCH', numeric: false };
    case 'str':
    case 'e':
      return { text: value, numeric: false };
    case 'd':
      return { text: isoDateText(value), numeric: true };
  }
  if (!value.trim()) return EMPTY_CELL;
  const number = Number(value);
  if (!Number.isFinite(number)) return { text: value, numeric: false };
  return { text: numberText(number, workbook.formatOf(cell), workbook.dayOffset), numeric: true };
}

function hiddenColumns(root: Element): [first: number, last: number][] {
  return allBelow(below(root, 's:cols'), 's:col')
    .filter((column) => /^(1|true)$/.test(column.getAttribute('hidden') ?? ''))
    .map((column) => [Number(column.getAttribute('min')) - 1, Number(column.getAttribute('max')) - 1]);
}

/** Fails when the rows, with their empty cells, are more than `room`. */
function readRows(root: Element, workbook: XlsxWorkbook, room: number): SourceCell[][] {
  const hidden = hiddenColumns(root);
  const isHidden = (column: number) => hidden.some(([first, last]) => column >= first && column <= last);
  const hiddenBefore = (column: number) =>
    hidden.reduce((sum, [first, last]) => sum + Math.max(0, Math.min(column, last + 1) - first), 0);
  const rows: SourceCell[][] = [];
  let hiddenRows = 0;
  let next = 0;
  let total = 0;
  for (const row of allBelow(root, 's:row')) {
    const reference = Number(row.getAttribute('r'));
    const index = reference > 0 ? reference - 1 : next;
    if (index >= ROW_LIMIT) continue;
    next = index + 1;
    if (/^(1|true)$/.test(row.getAttribute('hidden') ?? '')) {
      hiddenRows++;
      continue;
    }
    const cells: SourceCell[] = [];
    let follows = 0;
    for (const cell of allBelow(row, 's:c')) {
      const place = cell.getAttribute('r');
      const column = place ? columnIndexOf(place) : follows;
      follows = column + 1;
      if (column >= COLUMN_LIMIT || isHidden(column)) continue;
      const read = readCell(cell, workbook);
      // Formatted cells without text would only make the row long.
      if (isFilled(read)) cells[column - hiddenBefore(column)] = read;
    }
    total += cells.length;
    if (total > room) throw new ConversionError(SHEET_TOO_LARGE);
    rows[index - hiddenRows] = Array.from(cells, (cell) => cell ?? EMPTY_CELL);
  }
  return rows;
}

export function readXlsx(bytes: Uint8Array): SourceSheet[] {
  const workbook = openXlsx(bytes);
  let room = MOST_CELLS;
  return workbook.sheets.map(({ name, root, pictures }, index) => {
    const rows = readRows(root, workbook, room);
    rows.forEach((row) => {
      room -= row.length;
    });
    return { name: name || `Tabelle ${index + 1}`, rows, pictures: pictures() };
  });
}

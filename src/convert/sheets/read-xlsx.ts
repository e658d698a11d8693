/** Reads what an Excel file shows: visible sheets, rows and columns. Formulas aren't evaluated. */

import { breathe } from '../../pdf/pause.ts';
import { ConversionError, type FlowRun } from '../flow-document.ts';
import type { Gaps } from '../gaps.ts';
import { allBelow, below, child, children, isNamed } from '../package/office-package.ts';
import { withTypedSigns } from '../package/symbol-fonts.ts';
import { joinMerged, type MergedArea } from './merged-cells.ts';
import { PaintedCells } from './painted-cells.ts';
import { printedCells } from './print-areas.ts';
import { excelMargin, type SheetMargins } from './sheet-margins.ts';
import {
  dateFormat,
  formatFields,
  formatSheetNumber,
  formatSheetText,
  isoDateText,
  isTimeOfDay,
  partialDateText,
  plainNumberText,
  secondDecimals,
  serialDateText,
  serialTimeText,
  withFormatText,
} from './sheet-numbers.ts';
import type { SheetTick } from './sheet-ticks.ts';
import {
  EMPTY_CELL,
  isFilled,
  longestLine,
  MOST_CELLS,
  SHEET_TOO_LARGE,
  type SourceCell,
  type SourceSheet,
} from './source-sheet.ts';
import { strikeByRules, strikingLooks } from './struck-by-rule.ts';
import { noteExcelRules } from './told-by-rules.ts';
import { hasOtherGrounds, paintedLooks } from './white-cells.ts';
import {
  type CellFormat,
  COLUMN_LIMIT,
  columnIndexOf,
  DATE_FORMAT_IDS,
  isHiddenLine,
  lacksResult,
  openLargeXlsx,
  ROW_LIMIT,
  stringText,
  struckParts,
  type XlsxWorkbook,
} from './xlsx-package.ts';

/** Excel's calendar has a 29 February 1900, so that the days before it have other numbers, and begins with a day 0. */
const dayOf = (serial: number) =>
  serial >= 0 && serial < 1 ? serial + 2 : serial > 0 && serial < 60 ? serial + 1 : serial;

/** A number as its format shows it. `dayOffset` is added to dates. */
export function numberText(value: number, { id, code: whole }: CellFormat, dayOffset: number): string {
  // Hands back the whole code for a plain date or time, but only the matching section when the
  // code has conditions or that section is no date. The tests below therefore judge what this
  // value shows.
  const code = dateFormat(value, whole);
  const fields = formatFields(code);
  // A digit placeholder rules out a date, so a number format with a stray d, m or y in its fields
  // still goes to formatSheetNumber.
  const isDate = DATE_FORMAT_IDS.has(id) || (/[dmy]/i.test(fields) && !/[#0?]/.test(fields));
  // Must come before the day is corrected: 0.5 under `[h]:mm` is 12:00, but dayOf would make it
  // 2.5, which sums up to 60:00.
  if (isTimeOfDay(fields)) return withFormatText(serialTimeText(value, fields, secondDecimals(code)), code);
  // dayOf applies only without an offset. There, serial 59 becomes 60, which counted from 30
  // December 1899 is 28 February 1900.
  const day = dayOffset ? value + dayOffset : dayOf(value);
  const partial = isDate && code ? partialDateText(day, code) : undefined;
  if (partial) return partial;
  if (isDate) {
    const shown = serialDateText(day, id === 22 || /h/i.test(fields), /s/i.test(fields));
    // Restores day 0 of the calendar: 0.25 was moved to 2.25, which reads 01.01.1900 06:00, and
    // the leading 01 becomes 00.
    return withFormatText(!dayOffset && value >= 0 && value < 1 ? shown.replace(/^01/, '00') : shown, code);
  }
  // Takes the whole code because formatSheetNumber picks the section itself. A 0 under the custom
  // format `dd.mm.yyyy;;` meets the empty third section there and shows nothing.
  return whole ? formatSheetNumber(value, whole) : plainNumberText(value);
}

/**
 * Chooses the reading by the cell's `t` attribute; a type without a case, or none, falls through
 * to the number at the end. `numeric` matters to readRows, which hides zeros by it and keeps such
 * cells within their column.
 */
function readCell(cell: Element, workbook: XlsxWorkbook): SourceCell {
  const value = child(cell, 's:v')?.textContent ?? '';
  // Replaces typed signs first and then applies the format's text section. `parts` are handed on
  // as they came, so the format changes only `text`.
  const asText = (source: string, parts?: FlowRun[]): SourceCell => {
    const { code } = workbook.formatOf(cell);
    const text = withTypedSigns(source, workbook.signFontOf(cell));
    return { text: code ? formatSheetText(text, code) : text, numeric: false, ...(parts && { parts }) };
  };
  switch (cell.getAttribute('t')) {
    case 's':
      // A blank value has to be caught here, since Number('') is 0 and would fetch the first
      // shared string.
      return value.trim()
        ? asText(workbook.sharedString(Number(value)), workbook.sharedParts(Number(value)))
        : EMPTY_CELL;
    case 'inlineStr':
      return asText(stringText(cell), struckParts(cell));
    case 'b':
      if (workbook.isTick(cell)) return { text: value === '1' ? '☒' : '☐', numeric: false };
      return { text: value === '1' ? 'WAHR' : 'FALSCH', numeric: false };
    case 'str':
      return asText(value);
    case 'e': {
      // An error value can stand for a picture in the cell. If one is found, the error's text is
      // dropped.
      const picture = workbook.pictureIn(cell);
      return picture ? { ...EMPTY_CELL, picture } : { text: value, numeric: false };
    }
    case 'd':
      return { text: isoDateText(value), numeric: true };
  }
  // Without this a blank value would be read as the number 0 and shown as one.
  if (!value.trim()) return EMPTY_CELL;
  const number = Number(value);
  if (!Number.isFinite(number)) return { text: value, numeric: false };
  return { text: numberText(number, workbook.formatOf(cell), workbook.dayOffset), numeric: true };
}

/**
 * Turns the file's one-based, inclusive `min` and `max` into zero-based pairs that are inclusive
 * too: 2 to 3 becomes [1, 2].
 */
function hiddenColumns(root: Element): [first: number, last: number][] {
  return allBelow(below(root, 's:cols'), 's:col')
    .filter((column) => isHiddenLine(column, 'width'))
    .map((column) => [Number(column.getAttribute('min')) - 1, Number(column.getAttribute('max')) - 1]);
}

/** What Excel gives a column that nobody has drawn wider. */
const USUAL_WIDTH = 8.43;
/**
 * Converts a column's width for the pictures in it: the usual 8.43 letters give about 44 points.
 */
const POINTS_PER_LETTER = 5.25;

/** In letters, by column. */
function columnWidths(root: Element): (column: number) => number {
  // A missing attribute gives NaN and falls back, as does a width of 0.
  const usual = Number(child(root, 's:sheetFormatPr')?.getAttribute('defaultColWidth')) || USUAL_WIDTH;
  const given = allBelow(below(root, 's:cols'), 's:col').map((column) =>
    ['min', 'max', 'width'].map((name) => Number(column.getAttribute(name))),
  );
  // `first` and `last` are still one-based here, hence the uneven comparison: 2 to 3 covers the
  // columns 1 and 2. A column element without a width reads as 0 and gets the usual one.
  return (column) => given.find(([first, last]) => column >= first - 1 && column < last)?.[2] || usual;
}

/**
 * With a different first page, only that page's header and footer are read, even if they are
 * empty; otherwise the odd pages' ones stand for the sheet.
 */
function readMargins({ root, marginPictures }: XlsxWorkbook['sheets'][number]): SheetMargins {
  const element = child(root, 's:headerFooter');
  const isFirst = /^(1|true)$/.test(element?.getAttribute('differentFirst') ?? '');
  const read = (name: 'Header' | 'Footer') =>
    excelMargin(child(element, isFirst ? `s:first${name}` : `s:odd${name}`)?.textContent ?? '');
  const pictures = marginPictures();
  // Pictures stay outermost: before the header's text above the cells, and after the footer's text
  // below them.
  return { above: [...pictures.above, ...read('Header')], below: [...read('Footer'), ...pictures.below] };
}

/**
 * Gives zero-based corners, all inclusive: "B2:D3" becomes left 1, top 1, right 3, bottom 2. A
 * reference to a single cell has nothing to join and is left out.
 */
function mergedAreas(root: Element): MergedArea[] {
  return children(child(root, 's:mergeCells'), 's:mergeCell').flatMap((element) => {
    const [from, to] = (element.getAttribute('ref') ?? '').split(':');
    if (!to) return [];
    const row = (place: string) => Number(/\d+$/.exec(place)?.[0]) - 1;
    return { left: columnIndexOf(from), top: row(from), right: columnIndexOf(to), bottom: row(to) };
  });
}

/** Fails when the rows, with their empty cells, are more than `room`. */
async function readRows(
  { name, root, printAreas }: XlsxWorkbook['sheets'][number],
  workbook: XlsxWorkbook,
  ticks: readonly SheetTick[],
  room: number,
  gaps?: Gaps,
): Promise<SourceCell[][]> {
  const isOnPaper = printedCells(printAreas);
  // Templates whose empty lines come to 0,00 € hide these.
  const hidesZeros = /^(0|false)$/.test(below(root, 's:sheetView')?.getAttribute('showZeros') ?? '');
  const hidden = hiddenColumns(root);
  const isGrounded = hasOtherGrounds(root, workbook.styles);
  const isHiddenColumn = (column: number) => hidden.some(([first, last]) => column >= first && column <= last);
  const widthOf = columnWidths(root);
  const hiddenRows = new Set<number>();
  /** Only those with something in them. */
  const missedColumns = new Set<number>();
  const rows: SourceCell[][] = [];
  const merged = mergedAreas(root);
  const grounds = paintedLooks(workbook.styles);
  const painted = new PaintedCells(merged);
  let next = 0;
  let total = 0;
  for (const row of allBelow(root, 's:row')) {
    await breathe();
    const reference = Number(row.getAttribute('r'));
    // A row without a number of its own follows the one before it.
    const index = reference > 0 ? reference - 1 : next;
    if (index >= ROW_LIMIT) continue;
    next = index + 1;
    const isHidden = isHiddenLine(row, 'ht');
    const cells: SourceCell[] = [];
    let follows = 0;
    for (let cell = row.firstElementChild; cell; cell = cell.nextElementSibling) {
      if (!isNamed(cell, 's:c')) continue;
      const place = cell.getAttribute('r');
      const column = place ? columnIndexOf(place) : follows;
      // Moves on before any cell is skipped, so that a following cell without a reference still
      // lands in the right column.
      follows = column + 1;
      if (column >= COLUMN_LIMIT) continue;
      if (lacksResult(cell)) gaps?.note('Formel', 'ohne gespeichertes Ergebnis');
      const read = readCell(cell, workbook);
      // Compares the stored value, because the text may already read "0,00 €".
      if (hidesZeros && read.numeric && Number(child(cell, 's:v')?.textContent) === 0) continue;
      const color = grounds[Number(cell.getAttribute('s') ?? 0)];
      // Comes before empty cells are skipped, since a coloured cell counts without text too; the
      // last argument tells whether it is empty.
      if (color && !isHidden && !isHiddenColumn(column)) {
        painted.add(index, column, color, !isFilled(read));
      }
      // Formatted cells without text would only make the row long.
      if (!isFilled(read)) continue;
      if (!isHidden && isHiddenColumn(column)) missedColumns.add(column);
      if (!isHidden && !isHiddenColumn(column) && !isOnPaper(index, column)) gaps?.printedInPart.add(name);
      // How many columns the text would run across: 30 letters in a column of 8.43 need 4. Numbers
      // and wrapped text keep to their own column.
      const reach = read.numeric || workbook.wraps(cell) ? 1 : Math.ceil(longestLine(read.text) / widthOf(column));
      const unseen = !isGrounded && workbook.isWhite(cell);
      if (unseen && gaps && !isHidden && !isHiddenColumn(column)) gaps.hasWhiteText = true;
      cells[column] = {
        ...read,
        ...(read.picture && { picture: { ...read.picture, width: widthOf(column) * POINTS_PER_LETTER } }),
        ...(reach > 1 && { reach }),
        ...(workbook.isStruck(cell) && { strike: true }),
        ...(unseen && { unseen }),
      };
    }
    // The length counts the gaps before the last filled cell, so a single cell in column index 99
    // adds 100. The check comes before those gaps are filled with empty cells.
    total += cells.length;
    if (total > room) throw new ConversionError(SHEET_TOO_LARGE);
    rows[index] = Array.from(cells, (cell) => cell ?? EMPTY_CELL);
    if (isHidden) hiddenRows.add(index);
    if (isHidden && cells.length > 0) gaps?.noteHidden('Zeile');
  }
  if (gaps) painted.noteIn(gaps);
  gaps?.noteHidden('Spalte', missedColumns.size);
  // Up to joinMerged, `rows` keeps the sheet's own positions, hidden rows and columns included.
  // Rules, ticks and merged areas are all placed by them, so nothing may be removed earlier.
  strikeByRules(root, rows, strikingLooks(workbook.styles), gaps);
  if (gaps) noteExcelRules(root, workbook.styles, gaps);
  for (const { row, column, text } of ticks) {
    if (row >= ROW_LIMIT || column >= COLUMN_LIMIT) continue;
    // Lengthens the row where the tick lies beyond its end: a tick in column 4 of a row with two
    // cells makes it five long. A row that doesn't exist yet starts empty.
    const cells = Array.from({ ...(rows[row] ?? []), length: Math.max(rows[row]?.length ?? 0, column + 1) });
    const cell = cells[column] ?? EMPTY_CELL;
    cells[column] = { ...cell, text: `${text} ${cell.text}`.trim(), numeric: false };
    rows[row] = Array.from(cells, (one) => one ?? EMPTY_CELL);
  }
  joinMerged(rows, merged, { row: (index) => hiddenRows.has(index), column: isHiddenColumn });
  const shown: SourceCell[][] = [];
  let before = 0;
  // Closes the gaps of hidden rows: with rows 1 and 2 hidden, row 5 moves to 3. Rows absent from
  // the file are skipped by forEach and stay holes in the result.
  rows.forEach((row, index) => {
    if (hiddenRows.has(index)) before++;
    else shown[index - before] = hidden.length > 0 ? row.filter((_, column) => !isHiddenColumn(column)) : row;
  });
  return shown;
}

/**
 * Reads the sheets one after another, because each may only use the room that those before it have
 * left; readRows throws when it runs out.
 */
export async function readXlsx(bytes: Uint8Array, gaps?: Gaps): Promise<SourceSheet[]> {
  const workbook = await openLargeXlsx(bytes, gaps);
  const sheets: SourceSheet[] = [];
  let room = MOST_CELLS;
  for (const sheet of workbook.sheets) {
    const { name, drawing } = sheet;
    // Ticks go into the cells, while everything else drawn is spread into the finished sheet.
    const { ticks, ...drawn } = drawing();
    const rows = await readRows(sheet, workbook, ticks, room, gaps);
    rows.forEach((row) => {
      // Only shown cells reduce the room for later sheets, whereas readRows also counts the hidden
      // ones of its own sheet.
      room -= row.length;
    });
    sheets.push({ name: name || `Tabelle ${sheets.length + 1}`, rows, margins: readMargins(sheet), ...drawn });
  }
  return sheets;
}

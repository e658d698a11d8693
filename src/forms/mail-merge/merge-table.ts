/**
 * Reads the table of a mail merge from CSV or Excel. Dates, times and percentages come as they are read, and so do
 * the decimals of amounts and numbers such as "RE-0091"; other numbers come as they are stored.
 */

import { ConversionError } from '../../convert/flow-document.ts';
import { allBelow, child, children } from '../../convert/package/office-package.ts';
import {
  dateFormat,
  formatFields,
  formatSheetNumber,
  isoDateText,
  isTimeOfDay,
  serialTimeText,
} from '../../convert/sheets/sheet-numbers.ts';
import {
  type CellFormat,
  COLUMN_LIMIT,
  columnIndexOf,
  DATE_FORMAT_IDS,
  isHiddenLine,
  lacksResult,
  openXlsx,
  stringText,
  type XlsxWorkbook,
} from '../../convert/sheets/xlsx-package.ts';
import { withoutGuard } from '../../formats/csv.ts';
import { decodePlainText } from '../../formats/plain-text.ts';

/** Its message is for the person to read. */
export class MergeTableError extends Error {}

/** Some programs write a first line for Excel that names the delimiter. */
const DELIMITER_LINE = /^sep=([;,\t])[\r\n]+/i;

/** That of the first line with text. */
function delimiterOf(text: string): string {
  const unquoted = (/[^\r\n]+/.exec(text)?.[0] ?? '').replace(/"[^"]*("|$)/g, '');
  const count = (delimiter: string) => unquoted.split(delimiter).length;
  return [';', ',', '\t'].reduce((best, other) => (count(other) > count(best) ? other : best));
}

function parseMergeCsv(file: string): string[][] {
  const named = DELIMITER_LINE.exec(file);
  const text = file.slice(named?.[0].length);
  const delimiter = named?.[1] ?? delimiterOf(text);
  const rows: string[][] = [];
  let row: string[] = [];
  let cell = '';
  let isQuoted = false;
  for (let at = 0; at < text.length; at++) {
    const letter = text[at];
    if (isQuoted) {
      if (letter !== '"') cell += letter;
      else if (text[at + 1] === '"') cell += text[at++];
      else isQuoted = false;
    } else if (letter === '"' && !cell) isQuoted = true;
    else if (letter === delimiter || letter === '\r' || letter === '\n') {
      row.push(cell);
      cell = '';
      if (letter === delimiter) continue;
      // CR LF leaves a blank row, which goes with all the others.
      rows.push(row);
      row = [];
    } else cell += letter;
  }
  return [...rows, [...row, cell]];
}

const withoutLiterals = (code: string) => code.replace(/"[^"]*"|\[[^\]]*\]|\\./g, '');

function isDateFormat({ id, code }: CellFormat): boolean {
  const plain = withoutLiterals(code);
  return DATE_FORMAT_IDS.has(id) || (/[dy]/i.test(plain) && !/[#0]/.test(plain));
}

/** Excel keeps the postcode 01067 as the number 1067, and the zero in the format "00000". */
function leastDigits({ code }: CellFormat): number {
  return /^0+$/.exec(withoutLiterals(code))?.[0].length ?? 0;
}

/** Letters, further digits and signs count, gaps and currencies don't. */
const WRITTEN_PART = /^(?!\s*(?:€|EUR|CHF|USD|GBP|[$£])\s*$).*[\p{L}\p{N}/+.-]/u;

/**
 * "RE-0091" is kept as 91, with the format `"RE-"0000`, and "091/2026" with `000"/2026"`. Other texts behind the
 * digits are units.
 */
function isPartlyInFormat({ code }: CellFormat): boolean {
  const joined = code.replace(/\\([^"])/g, '"$1"').replaceAll('""', '');
  const pattern = joined.replace(/"([^"]*)"?|\[[^\]]*\]|[_*]./g, (_, text = '') =>
    WRITTEN_PART.test(text) ? '@' : ' ',
  );
  const [shown] = pattern.split(';');
  const hasPart = /@.*(?:[0#?]|general)|[0#?]-[0#?]/i.test(shown) || /[0#?]"[-/]\d/.test(joined);
  return hasPart && !/[.,%/]|E[+-]|[dmyhs]/i.test(shown);
}

/** Excel keeps 8,5 % as 0.085, which nobody reads as a percentage in a letter. */
const isPercentage = ({ code }: CellFormat) => withoutLiterals(code).includes('%');

/** As many as an amount shows: 12.5 stands in the table as "12,50 €", and a third of it as "4,17 €". */
function shownDecimals({ code }: CellFormat): number | undefined {
  return /\.(0+)(?![#?0E])/i.exec(withoutLiterals(code))?.[1].length;
}

/** Whole numbers may be those of customers, and "1.500" can be read as one and a half: only amounts with cents get points. */
function hasPoints(format: CellFormat): boolean {
  return shownDecimals(format) !== undefined && /[#0],[#0]/.test(withoutLiterals(format.code));
}

function mergeNumberText(number: number, decimals?: number, useGrouping = false): string {
  return number.toLocaleString('de-DE', {
    useGrouping,
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals ?? 10,
  });
}

function mergeDateText(serial: number): string | undefined {
  const date = new Date(Date.UTC(1899, 11, 30) + Math.round(serial * 86_400_000));
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString().slice(0, 10).split('-').reverse().join('.');
}

function cellText(workbook: XlsxWorkbook, cell: Element): string {
  const type = cell.getAttribute('t');
  const stored = child(cell, 's:v')?.textContent ?? '';
  if (type === 'inlineStr') return stringText(cell);
  if (type === 'b') return stored === '1' ? 'ja' : 'nein';
  if (!stored || type === 'str' || type === 'e') return stored;
  if (type === 'd') return isoDateText(stored);
  const number = Number(stored);
  if (type === 's') return workbook.sharedString(number);
  if (!Number.isFinite(number)) return stored;
  if (!cell.hasAttribute('s')) return mergeNumberText(number);
  const format = workbook.formatOf(cell);
  // The zeros of empty cells, which the sheet hides.
  if (number === 0 && format.code && !dateFormat(number, format.code)) return '';
  if (isPercentage(format) || (Number.isInteger(number) && number >= 0 && isPartlyInFormat(format)))
    return formatSheetNumber(number, format.code);
  if (Number.isInteger(number) && number >= 0 && leastDigits(format) > 1)
    return mergeNumberText(number).padStart(leastDigits(format), '0');
  const fields = formatFields(format.code);
  if (isTimeOfDay(fields)) return serialTimeText(number, fields);
  return (
    (isDateFormat(format) && mergeDateText(number + workbook.dayOffset)) ||
    mergeNumberText(number, shownDecimals(format), hasPoints(format))
  );
}

function openWorkbook(bytes: Uint8Array): XlsxWorkbook {
  try {
    return openXlsx(bytes);
  } catch (error) {
    throw error instanceof ConversionError ? new MergeTableError(error.message) : error;
  }
}

/** What the person should know about an Excel table. */
interface TableNotes {
  /** Gets each cell whose formula has no result in the file. */
  onEmpty?: (cell: string) => void;
  /** For each row with text that a filter or the person hides. */
  onHidden?: () => void;
  /** Gets the name of each further sheet with a list of its own: only the first is read. */
  onOtherSheet?: (name: string) => void;
}

const isList = (sheet: Element) => allBelow(sheet, 's:row').filter((row) => row.textContent?.trim()).length > 1;

function readMergeXlsx(bytes: Uint8Array, { onEmpty, onHidden, onOtherSheet }: TableNotes): string[][] {
  const workbook = openWorkbook(bytes);
  const [sheet, ...others] = workbook.sheets;
  if (!sheet) throw new MergeTableError('Die Excel-Tabelle hat kein Arbeitsblatt.');
  for (const { name, root } of others) if (isList(root)) onOtherSheet?.(name);
  return allBelow(sheet.root, 's:row').map((row) => {
    const texts: string[] = [];
    let column = -1;
    for (const cell of children(row, 's:c')) {
      const reference = cell.getAttribute('r');
      // Some programs write no references; their cells simply follow each other.
      column = reference ? columnIndexOf(reference) : column + 1;
      if (lacksResult(cell)) onEmpty?.(reference ?? `Spalte ${column + 1}`);
      if (column < COLUMN_LIMIT) texts[column] = cellText(workbook, cell);
    }
    if (isHiddenLine(row, 'ht') && texts.some((text) => text.trim())) onHidden?.();
    return texts;
  });
}

/** `="00123"`: so portals write numbers into a CSV from which Excel must not take the zeros. */
const TEXT_FORMULA = /^="([^"]*)"$/;

/** The header first. All rows are equally long, their cells trimmed; blank rows are left out. */
export function readMergeTable(bytes: Uint8Array, notes: TableNotes = {}): string[][] {
  const isWorkbook = bytes[0] === 0x50 && bytes[1] === 0x4b && bytes[2] < 0x09;
  const read = isWorkbook ? readMergeXlsx(bytes, notes) : parseMergeCsv(decodePlainText(bytes));
  const rows = read.filter((row) => row.some((cell) => cell.trim()));
  if (rows.length < 2) {
    throw new MergeTableError('Die Tabelle braucht eine Kopfzeile und mindestens eine Zeile mit Daten.');
  }
  const length = rows.reduce((most, row) => Math.max(most, row.length), 0);
  const plain = (cell = '') => withoutGuard(TEXT_FORMULA.exec(cell.trim())?.[1] ?? cell.trim());
  return rows.map((row) => Array.from({ length }, (_, column) => plain(row[column])));
}

const TOTAL_LABEL =
  /^(summe|gesamt(summe|betrag)?|insgesamt|total|zwischensumme|anzahl|durchschnitt|mittelwert)\s*:?$/i;
const FIGURE = /^[-+]?\d[\d.,\s]*(€|EUR|%)?$/;

function isTotal(row: readonly string[]): boolean {
  const [label, ...figures] = row.filter(Boolean);
  return TOTAL_LABEL.test(label) && figures.every((cell) => FIGURE.test(cell));
}

/** How many rows stand above the totals that lists often end with. */
export function countDataRows(rows: readonly (readonly string[])[]): number {
  return rows.findLastIndex((row) => !isTotal(row)) + 1 || rows.length;
}

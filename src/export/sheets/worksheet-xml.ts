/** One sheet of an Excel workbook as XML. Texts are written as texts: nothing in a cell can become a formula. */

import { escapeXml } from '../../formats/xml.ts';
import type { MergedCell } from '../text/flow-text.ts';
import type { CellValue, NumberCellFormat } from './cell-value.ts';

export interface ExportSheet {
  /** Made fit and unique when the workbook is written. */
  name: string;
  /** Rows may differ in length. */
  rows: readonly (readonly CellValue[])[];
  /** Cells over several rows or columns. */
  merged?: readonly MergedCell[];
}

/** Positions of the cell formats in the workbook's styles. */
const XLSX_STYLE_INDEX = { integer: 0, date: 1, decimal: 2, euro: 3, percent: 4, header: 5 };

/** More aren't shown. */
const MOST_DECIMALS = 9;
const USUAL_DECIMALS = 2;
const OWN_DECIMALS = Array.from({ length: MOST_DECIMALS + 1 }, (_, decimals) => decimals);
const [DECIMAL_FORMATS, FIRST_OWN_STYLE] = [['decimal', 'euro', 'percent'] as const, 6];

/** The number formats of the styles behind those of `XLSX_STYLE_INDEX`: each kind with every number of decimals. */
export const OWN_NUMBER_FORMATS: readonly string[] = DECIMAL_FORMATS.flatMap((format) =>
  OWN_DECIMALS.map((decimals) => {
    const digits = decimals > 0 ? `0.${'0'.repeat(decimals)}` : '0';
    return { decimal: `#,##${digits}`, euro: `#,##${digits}\\ "€"`, percent: `${digits}%` }[format];
  }),
);

const ownFormatIndex = (format: (typeof DECIMAL_FORMATS)[number], decimals: number) =>
  DECIMAL_FORMATS.indexOf(format) * OWN_DECIMALS.length + Math.min(decimals, MOST_DECIMALS);

type NumberLook = Pick<Extract<CellValue, { n: number }>, 'n' | 'format' | 'decimals' | 'mark' | 'written'>;

/** From here on, spreadsheets show a number without a format of its own as "4,00638E+12". */
const SHOWN_SHORTENED = 1e11;

/** The number format that shows marks, signs, thousands and long numbers as written; `undefined` where there are none. */
export function writtenFormat({ n, format, decimals = 0, mark, written }: NumberLook): string | undefined {
  const isLong = format === 'integer' && Math.abs(n) >= SHOWN_SHORTENED;
  if (!mark && !written && !isLong) return undefined;
  const plain = written?.isGrouped ? '#,##0' : '0'.repeat(written?.digits ?? 1);
  const code = format === 'integer' ? plain : OWN_NUMBER_FORMATS[ownFormatIndex(format, decimals)];
  const shown = mark ? `${code}"${mark}"` : code;
  if (written?.sign === 'plus') return `+${shown};-${shown}`;
  return written?.sign === 'brackets' ? `${shown};(${shown})` : shown;
}

/** Where the cell formats of numbers with a format of their own begin. Behind them, all follow once more in red. */
const FIRST_WRITTEN_STYLE = FIRST_OWN_STYLE + OWN_NUMBER_FORMATS.length;

const countStyles = (writtenFormats: readonly string[]) => FIRST_WRITTEN_STYLE + writtenFormats.length;

function styleOf(format: NumberCellFormat, decimals = USUAL_DECIMALS): number {
  if (format === 'integer' || decimals === USUAL_DECIMALS) return XLSX_STYLE_INDEX[format];
  return FIRST_OWN_STYLE + ownFormatIndex(format, decimals);
}

export const MAIN_NS = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const DAY = 86_400_000;
/** Excel counts a 29 February 1900 that never was; before it its dates are wrong or missing. */
const FIRST_SAFE_SERIAL = 61;
/** Longer texts make Excel call the whole file damaged. */
const LONGEST_TEXT = 32_767;

/** 0 is A, 26 is AA. */
function columnLetters(index: number): string {
  const rest = Math.floor(index / 26);
  return (rest > 0 ? columnLetters(rest - 1) : '') + String.fromCharCode(65 + (index % 26));
}

export function excelSerialOf([year, month, day]: readonly [number, number, number]): number {
  const date = new Date(0);
  date.setUTCFullYear(year, month - 1, day);
  return Math.round((date.getTime() - Date.UTC(1899, 11, 30)) / DAY);
}

/** Estimated width in characters. */
function cellWidthOf(cell: CellValue): number {
  if (typeof cell === 'string') return cell.length;
  return 'date' in cell ? 10 : String(cell.n).length + 4;
}

function textCellXml(text: string, reference: string, bold: boolean): string {
  if (!text) return '';
  const style = bold ? ` s="${XLSX_STYLE_INDEX.header}"` : '';
  const whole = text.length > LONGEST_TEXT ? `${text.slice(0, LONGEST_TEXT - 1)}…` : text;
  // Excel takes "_x0041_" for a written-out character.
  const shown = whole.replace(/_(?=x[0-9a-f]{4}_)/gi, '_x005F_');
  return `<c r="${reference}"${style} t="inlineStr"><is><t xml:space="preserve">${escapeXml(shown)}</t></is></c>`;
}

/** "" for an empty text. */
export function cellXml(
  cell: CellValue,
  reference: string,
  { bold = false, writtenFormats = [] }: { bold?: boolean; writtenFormats?: readonly string[] } = {},
): string {
  if (typeof cell === 'string') return textCellXml(cell, reference, bold);
  const numberCell = (style: number, value: number) => `<c r="${reference}" s="${style}"><v>${value}</v></c>`;
  if (!('date' in cell)) {
    const marked = writtenFormats.indexOf(writtenFormat(cell) ?? '');
    const style = marked < 0 ? styleOf(cell.format, cell.decimals) : FIRST_WRITTEN_STYLE + marked;
    return numberCell(cell.isRed ? countStyles(writtenFormats) + style : style, cell.n);
  }
  const serial = excelSerialOf(cell.date);
  if (serial >= FIRST_SAFE_SERIAL) return numberCell(XLSX_STYLE_INDEX.date, serial);
  const [year, month, day] = cell.date.map((part) => String(part).padStart(2, '0'));
  return textCellXml(`${day}.${month}.${year.padStart(4, '0')}`, reference, bold);
}

/** Texts in the header rows (from 0) are bold. `writtenFormats` are those of the whole workbook. */
export function worksheetXml(
  { rows, merged = [] }: ExportSheet,
  headerRows: ReadonlySet<number> = new Set(),
  writtenFormats: readonly string[] = [],
): string {
  const widths: number[] = [0];
  const body = rows.map((row, index) => {
    const cells = row.map((cell, column) => {
      widths[column] = Math.max(widths[column] ?? 0, cellWidthOf(cell) + 2);
      return cellXml(cell, `${columnLetters(column)}${index + 1}`, { bold: headerRows.has(index), writtenFormats });
    });
    const xml = cells.join('');
    return xml && `<row r="${index + 1}">${xml}</row>`;
  });
  const columns = widths.map((width, index) => {
    const held = Math.min(60, Math.max(8, width));
    return `<col min="${index + 1}" max="${index + 1}" width="${held}" customWidth="1"/>`;
  });
  const ranges = merged.map(({ row, column, rows: down, columns: across }) => {
    const last = `${columnLetters(column + across - 1)}${row + down}`;
    return `<mergeCell ref="${columnLetters(column)}${row + 1}:${last}"/>`;
  });
  const merges = ranges.length > 0 ? `<mergeCells count="${ranges.length}">${ranges.join('')}</mergeCells>` : '';
  return `<worksheet xmlns="${MAIN_NS}"><cols>${columns.join('')}</cols><sheetData>${body.join('')}</sheetData>${merges}</worksheet>`;
}

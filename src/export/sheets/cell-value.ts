/** Turns texts into the typed cells of a spreadsheet. Numbers are read the German way unless the document is English. */

type NumberCellFormat = 'integer' | 'decimal' | 'euro' | 'percent';

export type CellValue =
  | string
  /** A percentage is stored as its fraction: 12,5 % is 0.125. */
  | { n: number; format: NumberCellFormat }
  /** Year, month from 1, day. */
  | { date: readonly [number, number, number] };

/** Without "0.984", which is a decimal in another notation. */
const GERMAN_NUMBER = /^[-\u2212]?([1-9]\d{0,2}(\.\d{3})+|\d+)(,\d+)?$/;
const EURO = /^(€ ?)?([-\u2212]?[\d.,]+) ?(€|EUR)?$/;
const PERCENT = /^([-\u2212]?[\d.,]+) ?%$/;
const DATE = /^(\d{1,2})\.(\d{1,2})\.(\d{4})$/;
/** Only one of the two ways of writing numbers allows 1,234,567, 1,234.5 and 0.25, or 1.234.567, 1.234,5 and 2,5. */
const ONLY_ENGLISH = /(?<![\d.,])(?:\d{1,3}(?:(?:,\d{3}){2,}(?:\.\d+)?|,\d{3}\.\d+)|0\.\d+)(?![\d.,])/;
const ONLY_GERMAN = /(?<![\d.,])(?:\d{1,3}(?:(?:\.\d{3}){2,}(?:,\d+)?|\.\d{3},\d+)|0,\d+|\d+,\d{1,2})(?![\d.,])/;
/** More can't be kept exactly; it is rather the number of an account or a card. */
const MOST_DIGITS = 15;

function germanNumber(text: string): number | undefined {
  if (!GERMAN_NUMBER.test(text)) return undefined;
  return Number(text.replace('\u2212', '-').replaceAll('.', '').replace(',', '.'));
}

function calendarDay(text: string): CellValue | undefined {
  const [, day, month, year] = (DATE.exec(text) ?? []).map(Number);
  const date = new Date(0);
  date.setUTCFullYear(year, month - 1, day);
  return date.getUTCMonth() === month - 1 && date.getUTCDate() === day ? { date: [year, month, day] } : undefined;
}

/** A balance sheet with 175,820 may not come out as 175.82. Where its numbers don't tell, its language does. */
export function writesEnglishNumbers(texts: readonly string[], lang: string): boolean {
  const count = (pattern: RegExp) => texts.filter((text) => pattern.test(text)).length;
  const lead = count(ONLY_ENGLISH) - count(ONLY_GERMAN);
  return lead > 0 || (lead === 0 && /^en\b/i.test(lang));
}

/** What is no amount, percentage, date or number stays a text: "0815" too. */
export function parseCellValue(cell: string): CellValue {
  const text = cell.trim().replaceAll('\u00a0', ' ');
  const euro = /€|EUR/.test(text) && germanNumber(EURO.exec(text)?.[2] ?? '');
  if (typeof euro === 'number') return { n: euro, format: 'euro' };

  const percent = germanNumber(PERCENT.exec(text)?.[1] ?? '');
  // The division leaves traces in the last digits: 5,6 % would be 0.055999999999999994.
  if (percent !== undefined) return { n: Number((percent / 100).toPrecision(MOST_DIGITS)), format: 'percent' };

  const date = calendarDay(text);
  if (date) return date;

  const n = germanNumber(text);
  if (n === undefined || /^0\d/.test(text) || text.replace(/\D/g, '').length > MOST_DIGITS) return text;
  return { n, format: text.includes(',') ? 'decimal' : 'integer' };
}

export function parseEnglishCellValue(cell: string): CellValue {
  const text = cell.trim();
  const value = parseCellValue(DATE.test(text) ? text : text.replace(/[.,]/g, (sign) => (sign === '.' ? ',' : '.')));
  return typeof value === 'string' ? text : value;
}

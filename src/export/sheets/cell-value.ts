/** Turns texts into the typed cells of a spreadsheet. Numbers are read the German way unless the document is English. */

export type NumberCellFormat = 'integer' | 'decimal' | 'euro' | 'percent';

interface NumberCell {
  /** Of a percentage its fraction: 12,5 % is 0.125. */
  n: number;
  format: NumberCellFormat;
  /** Those that it was written with. */
  decimals?: number;
  /** The footnote mark or stars behind it, which are shown but don't count. */
  mark?: string;
  /** What a plain number format would leave out of how it was written. */
  written?: WrittenLook;
  isRed?: boolean;
}

export interface WrittenLook {
  /** Its thousands are parted: a year's aren't. */
  isGrouped?: boolean;
  /** "+27", or -31.874 written as "(31.874)". */
  sign?: 'plus' | 'brackets';
  /** How many it has at least, where it begins with a zero: "05". */
  digits?: number;
}

export type CellValue =
  | string
  | NumberCell
  /** Year, month from 1, day. */
  | { date: readonly [number, number, number] };

/** Without "0.984", which is a decimal in another notation. */
const GERMAN_NUMBER = /^([1-9]\d{0,2}(\.\d{3})+|\d+)(,\d+)?$/;
const SIGNED = /^([-+\u2212\u2013]?) ?([\d.,]+)$/;
/** Bank statements write the sign after the amount. */
const SIGNED_AFTER = /^([\d.]+,\d\d) ?([-+\u2212\u2013])(?= ?(?:€|EUR)?$)/;
/** A long minus sign, as recognition reads it. */
const LONG_MINUS = /^\u2014(?= ?\d)/;
/** In prices, dashes stand for no cents. */
const NO_CENTS = /(?<=\d),(?:--|[-\u2013\u2014])(?= ?(?:€|EUR)?$)/;
const EURO = /^(€ ?)?([-+\u2212\u2013]? ?[\d.,]+) ?(€|EUR)?$/;
const PERCENT = /^([-+\u2212\u2013]? ?[\d.,]+) ?%$/;
/** As in "-€ 12,50". */
export const MINUS_AND_EURO = /^([-\u2212\u2013]) ?(€|EUR) ?(?=\d)/;
/** Offices part the thousands with blanks: "-7 813 311,5 €". */
const PARTED_BY_BLANKS =
  /^((?:€ ?)?[-\u2212\u2013]? ?)([1-9]\d{0,2}(?: \d{3})+)(?=(?:,\d+)?(?: ?[-\u2212\u2013])?(?: ?(?:€|EUR|%))?$)/;
/** A person's tax number is written that way too. */
const TAX_NUMBER = /^\d\d(?: \d{3}){3}$/;
/** With more digits and without separators it is a phone number. */
const PLUS_AND_DIGITS = /^\+ ?\d{5,}$/;
const DATE = /^(\d{1,2})\.(\d{1,2})\.(\d{4})$/;
/** Only one of the two ways of writing numbers allows 1,234,567, 1,234.5 and 0.25, or 1.234.567, 1.234,5 and 2,5. */
export const ONLY_ENGLISH = /(?<![\d.,])(?:\d{1,3}(?:(?:,\d{3}){2,}(?:\.\d+)?|,\d{3}\.\d+)|0\.\d+)(?![\d.,])/;
export const ONLY_GERMAN = /(?<![\d.,])(?:\d{1,3}(?:(?:\.\d{3}){2,}(?:,\d+)?|\.\d{3},\d+)|0,\d+|\d+,\d{1,2})(?![\d.,])/;
/** More can't be kept exactly; it is rather the number of an account or a card. */
const MOST_DIGITS = 15;

interface WrittenNumber {
  n: number;
  decimals: number;
}

function germanNumber(text: string): WrittenNumber | undefined {
  const [, sign, digits = ''] = SIGNED.exec(text) ?? [];
  if (!GERMAN_NUMBER.test(digits) || PLUS_AND_DIGITS.test(text)) return undefined;
  const [whole, fraction = ''] = digits.replaceAll('.', '').split(',');
  const n = Number(`${whole}.${fraction}`);
  return { n: sign && sign !== '+' ? -n : n, decimals: fraction.length };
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

const FEWEST_GERMAN_WORDS = 2;

/**
 * Whether accounts in whole thousands are German, though their document names the language of the program that wrote it:
 * "48.212" beside words such as "Umsatzerlöse" has no decimals.
 */
export function partsThousandsWithDots(texts: readonly string[]): boolean {
  const words = new Set(texts.flatMap((text) => text.match(/\p{L}*[äöüß]\p{L}*/giu) ?? []));
  const count = (pattern: RegExp) => texts.filter((text) => pattern.test(text)).length;
  return (
    words.size >= FEWEST_GERMAN_WORDS &&
    count(/(?<![\d.,])[1-9]\d{0,2}\.\d{3}(?![\d.,])/) > count(/(?<![\d.,])[1-9]\d{0,2},\d{3}(?![\d.,])/)
  );
}

/** Behind a 10 it is rather a power. */
const MARKED = /^(?!10[¹²³⁰-⁹])(.*[\d%€]) ?([¹²³⁰-⁹]+\)?|\*{1,3})$/;

/** What is no amount, percentage, date or number stays a text: "0815" too. */
export function parseCellValue(cell: string): CellValue {
  const [, amount, mark] = MARKED.exec(cell.trim()) ?? [];
  const value = amount ? parsePlainValue(amount) : undefined;
  return typeof value === 'object' && 'n' in value ? { ...value, mark } : parsePlainValue(cell);
}

function parsePlainValue(cell: string): CellValue {
  const written = cell.trim().replace(/[\u00a0\u2009\u202f]/g, ' ');
  const joined = TAX_NUMBER.test(written)
    ? written
    : written.replace(PARTED_BY_BLANKS, (_, before: string, whole: string) => before + whole.replaceAll(' ', ''));
  const text = joined
    .replace(LONG_MINUS, '-')
    .replace(MINUS_AND_EURO, '$2 $1')
    .replace(SIGNED_AFTER, '$2$1')
    .replace(NO_CENTS, ',00');
  const euro = /€|EUR/.test(text) ? germanNumber(EURO.exec(text)?.[2] ?? '') : undefined;
  if (euro) return { ...euro, format: 'euro' };

  const percent = germanNumber(PERCENT.exec(text)?.[1] ?? '');
  // The division leaves traces in the last digits: 5,6 % would be 0.055999999999999994.
  if (percent) return { ...percent, n: Number((percent.n / 100).toPrecision(MOST_DIGITS)), format: 'percent' };

  const date = calendarDay(text);
  if (date) return date;

  const number = germanNumber(text);
  if (!number || /^0\d/.test(text) || text.replace(/\D/g, '').length > MOST_DIGITS) return written;
  return number.decimals > 0 ? { ...number, format: 'decimal' } : { n: number.n, format: 'integer' };
}

export function parseEnglishCellValue(cell: string): CellValue {
  const text = cell.trim();
  const value = parseCellValue(DATE.test(text) ? text : text.replace(/[.,]/g, (sign) => (sign === '.' ? ',' : '.')));
  return typeof value === 'string' ? text : value;
}

/** The value shown the way it was written. */
export function asWritten(value: CellValue, text: string): CellValue {
  if (typeof value === 'string' || 'date' in value) return value;
  const isGrouped = value.format === 'integer' && /\d\D\d/.test(text);
  const first = text.trim()[0];
  const sign = first === '+' ? 'plus' : first === '(' && value.n < 0 ? 'brackets' : undefined;
  const [zeros] = /^0\d+/.exec(value.format === 'integer' ? text.trim() : '') ?? [];
  const digits = zeros && { digits: zeros.length };
  return isGrouped || sign || digits ? { ...value, written: { isGrouped, sign, ...digits } } : value;
}

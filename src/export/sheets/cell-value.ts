/** Turns texts into the typed cells of a spreadsheet. Numbers are read the German way unless the document is English. */

import { countProofs } from './proven-signs.ts';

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
/** Offices part the thousands with blanks: "-7 813 311,5 €". */
const PARTED_BY_BLANKS =
  /^((?:€ ?)?[-\u2212\u2013]? ?)([1-9]\d{0,2}(?: \d{3})+)(?=(?:,\d+)?(?: ?[-\u2212\u2013])?(?: ?(?:€|EUR|%))?$)/;
/** A person's tax number is written that way too. */
const TAX_NUMBER = /^\d\d(?: \d{3}){3}$/;
/** With more digits and without separators it is a phone number. */
const PLUS_AND_DIGITS = /^\+ ?\d{5,}$/;
const DATE = /^(\d{1,2})\.(\d{1,2})\.(\d{4})$/;
/** Only one of the two ways of writing numbers allows 1,234,567, 1,234.5 and 0.25, or 1.234.567, 1.234,5 and 2,5. */
const ONLY_ENGLISH = /(?<![\d.,])(?:\d{1,3}(?:(?:,\d{3}){2,}(?:\.\d+)?|,\d{3}\.\d+)|0\.\d+)(?![\d.,])/;
const ONLY_GERMAN = /(?<![\d.,])(?:\d{1,3}(?:(?:\.\d{3}){2,}(?:,\d+)?|\.\d{3},\d+)|0,\d+|\d+,\d{1,2})(?![\d.,])/;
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

/** In Switzerland apostrophes part the thousands. */
const withoutApostrophes = (text: string) =>
  text.replace(/^([-+\u2212\u2013(]?(?:(?:CHF|Fr\.|€) ?)?)(\d{1,3}(?:['’]\d{3})+)(?=\D|$)/, (written) =>
    written.replace(/['’]/g, ''),
  );

/** Thousands and decimals in one number leave no doubt, nor do millions. */
const PLAINLY_ENGLISH = /(?<![\d.,])\d{1,3}(?:(?:[,'’]\d{3})+\.\d+|(?:,\d{3}){2,})(?![\d.,])/;
const PLAINLY_GERMAN = /(?<![\d.,])\d{1,3}(?:(?:[.'’]\d{3})+,\d+|(?:\.\d{3}){2,})(?![\d.,])/;

/**
 * Reads a column in the notation that it is written in, whatever the rest of the document is written in: "12,400.75"
 * and "1,250". Where it doesn't tell, its table may.
 */
function parserOf(column: readonly string[], table: readonly string[], parse: typeof parseCellValue) {
  const ways = [
    { parse: parseCellValue, signs: ONLY_GERMAN, plain: PLAINLY_GERMAN },
    { parse: parseEnglishCellValue, signs: ONLY_ENGLISH, plain: PLAINLY_ENGLISH },
  ];
  const [own, other] = parse === parseCellValue ? ways : ways.toReversed();
  const holds = (texts: readonly string[], pattern: RegExp) => texts.some((text) => pattern.test(text));
  const isOther =
    !holds(column, own.signs) &&
    !holds(column, own.plain) &&
    (holds(column, other.plain) || (holds(table, other.plain) && !holds(table, own.signs) && !holds(table, own.plain)));
  const read = isOther ? other.parse : parse;
  return (cell: string) => {
    const value = read(withoutApostrophes(cell.trim()));
    return typeof value === 'string' ? parse(cell) : value;
  };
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
  return isGrouped || sign ? { ...value, written: { isGrouped, sign } } : value;
}

const IN_BRACKETS = /^\(((?:[1-9]\d{0,2}(?: \d{3})+(?:[.,]\d+)?|[\d.,]+)(?: ?(?:%|€|EUR))?)\)$/;

/** Of the numbers in brackets, there are at least this many without; else brackets are how the column is written. */
const PLAIN_SHARE = 0.5;

/** As in "(1.204,00)" and "(1.204.000)", which are never shares. */
const MONEY_IN_BRACKETS = /^\(\d{1,3}(?:([.,])\d{3})+(?!\1)[.,]\d\d\)$|^\(\d{1,3}([., ])\d{3}(?:\2\d{3})+\)$/;

/** On offers, the prices of such items stand in brackets because they don't count; what is taken off does. */
const OPTIONAL = /(?<!\p{L})(?:optional|(?:Alternativ|Bedarfs|Eventual|Wahl)position)/iu;
const TAKEN_OFF = /Rabatt|Nachlass|Skonto|Abzug|abzüglich|Gutschrift/i;

/** As in "12⁵⁰ €" and "12,⁵⁰". */
const RAISED_CENTS = /^(\d+),?([⁰¹²³⁴-⁹]{2})(?= ?(?:€|EUR)?$)/;
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹';

/** Price lists raise the cents. Marks of notes wouldn't stand behind each number of a column, all with two digits. */
function withLevelCents(rows: readonly (readonly string[])[]): readonly (readonly string[])[] {
  const width = Math.max(0, ...rows.map(({ length }) => length));
  const isPrice = Array.from({ length: width }, (_, column) => {
    const numbers = rows.map((row) => row[column]?.trim() ?? '').filter((text) => /^\d/.test(text));
    const isPower = numbers.every((text) => text.startsWith('10'));
    return numbers.length > 1 && !isPower && numbers.every((text) => RAISED_CENTS.test(text));
  });
  const level = (text: string) =>
    text
      .trim()
      .replace(RAISED_CENTS, (_, whole: string, cents: string) =>
        [whole, Array.from(cents, (digit) => RAISED.indexOf(digit)).join('')].join(','),
      );
  return isPrice.includes(true) ? rows.map((row) => row.map((text, at) => (isPrice[at] ? level(text) : text))) : rows;
}

/**
 * Whether the numbers in brackets of each column are minus, where its totals tell: with an offer, those of items on
 * request don't count.
 */
function countingBrackets(
  values: readonly (readonly CellValue[])[],
  innerOf: (value: CellValue) => number | undefined,
): (boolean | undefined)[] {
  const inner = values.map((row) => row.map(innerOf));
  if (!inner.flat().some(Boolean)) return [];
  const proofsWith = (sign: number) =>
    countProofs(
      values.map((row, at) =>
        row.map((value, column) =>
          typeof value === 'object' && 'n' in value ? value.n : inner[at][column] && sign * inner[at][column],
        ),
      ),
      (row, column) => Boolean(inner[row]?.[column]),
    );
  const [asMinus, asNothing] = [proofsWith(-1), proofsWith(0)];
  return asMinus.map((count, column) => {
    // Its name may be a year.
    const isPlain = values.slice(1).some((row) => typeof row[column] === 'object');
    return isPlain && count !== asNothing[column] ? count > asNothing[column] : undefined;
  });
}

/** Its first cell may be empty or hold a number, as where the names follow in the second column. */
const hasNameBefore = (row: readonly string[], column: number) =>
  Boolean(row[0]?.trim()) || row.slice(0, column).some((text) => /\p{L}/u.test(text));

/** As in "3-", which only counts beside amounts such as "184,50-". */
const WHOLE_WITH_SIGN = /^([\d.,]*\d) ?[-\u2212\u2013]$/;
const AMOUNT_WITH_SIGN = /\d[.,]\d\d ?[-\u2212\u2013]$/;

/** As in "+269 533". By itself it could be a phone number, but not among numbers such as "-120 785". */
const PLUS_AND_BLANKS = /^[+] ?([1-9]\d{0,2}(?: \d{3})+(?:[.,]\d+)?)$/;
const MINUS_AND_BLANKS = /^[-\u2212\u2013] ?[1-9]\d{0,2}(?: \d{3})+(?:[.,]\d+)?$/;
const plainBlanks = (text: string) => text.replace(/[\u00a0\u2009\u202f]/g, ' ');

/** The name of a column whose amounts go without their currency. */
const YEAR_IN_EURO = /^(?:19|20)\d\d (?:€|EUR)$/;
const HAS_EURO = /€|EUR/;

/** With cents it can only be an amount. The currency of the next cell can stand close behind it. */
const EURO_BEFORE = /^EUR ?((?:[-+\u2212\u2013] ?)?\d[\d.,]*[.,]\d\d)(?: €)?$/;

/** As in "€ (12,50)". */
const EURO_AND_BRACKETS = /^€ ?\(([\d.,]+)\)$/;

/** As in "-€ 12,50". */
const MINUS_AND_EURO = /^([-\u2212\u2013]) ?(€|EUR) ?(?=\d)/;

/** As in "(1)", "(2)" and "(3)" below the names of columns, which number these. */
function numbersColumns(row: readonly string[]): boolean {
  const numbers = row.flatMap((text) => /^\((\d{1,2})\)$/.exec(text.trim())?.[1] ?? []).map(Number);
  return numbers.length > 1 && numbers.every((number, index) => number === numbers[0] + index);
}

const DIGITS = /^\d+$/;

/** The year of a row, with the mark of a note. */
const MARKED_YEAR = /^(?:19|20)\d\d ?[¹²³⁴-⁹]{1,2}$/;

/** Postal codes and the like: digits of one length, and some begin with a zero. */
function holdsCodes(texts: readonly string[]): boolean {
  const digits = texts.filter((text) => DIGITS.test(text));
  return digits.some((text) => /^0\d{2,}$/.test(text)) && digits.every(({ length }) => length === digits[0].length);
}

/** The names of columns whose numbers nobody counts with: "505.202" and "32 301 347" are parted as they like. */
const NUMBERED = /(?:^|[^\p{L}])(?:Nr|Nummer|Tel|Telefon|Telefax|Fax|Mobil|Handy)(?!\p{L})|\p{Ll}nummer(?!\p{L})/iu;
const PARTED_DIGITS = /^\d+(?:[ .]\d+)+$/;

/** As in "71 294", which can be two numbers as well as one. */
const TWO_WHOLES = /^\d+ \d+$/;
const ONE_WHOLE = /^[1-9]\d{0,2} \d{3}$/;
const PARTED_BY_DOTS = /^[-+\u2212\u2013]?[1-9]\d{0,2}(?:\.\d{3})+(?:,\d+)?(?: ?(?:€|EUR))?$/;

/** Whether cells of a column hold two numbers: some as "5 12", or the thousands of its table are parted by dots. */
function holdsPairs(column: readonly string[], table: readonly string[]): boolean {
  const pairs = column.map((text) => plainBlanks(text).trim()).filter((text) => TWO_WHOLES.test(text));
  return (
    pairs.length > 0 &&
    (pairs.some((text) => !ONE_WHOLE.test(text)) || table.some((text) => PARTED_BY_DOTS.test(text.trim())))
  );
}

/** An amount with a letter behind it, as in "12,50 A". */
const LETTERED = /^(.*\d[.,]\d\d(?: ?(?:€|EUR))?) (\p{Lu})$/u;
const FEWEST_LETTERED = 2;
/** Recognition leaves out the blank before these letters, or takes an S for a figure. */
const MISREAD_SIDE = /^(.*\d[.,]\d\d) ?(?:(H)|8?S|[58$])$/;

/** Of bank statements. Elsewhere, as in the books of a company, debit can be what counts as plus. */
const ON_STATEMENT = /\b(?:Kontostand|Valuta|Wertstellung|Buchungstag|Bu\.?-Tag)\b/i;

export const isStatement = (rows: readonly (readonly string[])[]) =>
  rows.some((row) => row.some((text) => ON_STATEMENT.test(text)));

/**
 * The amounts of a column whose letters say nothing about their size, such as that of a tax, or whether they are minus:
 * bank statements put an S (debit) or H (credit) behind them.
 */
function withoutLetters(texts: readonly string[], isOfBank: boolean, parse: typeof parseCellValue) {
  const lettered = texts.map((text) => LETTERED.exec(text.trim()) ?? undefined);
  const letters = lettered.flatMap((match) => match?.[2] ?? []);
  const areSides = letters.every((letter) => /[SH]/.test(letter));
  if (areSides ? !isOfBank : letters.length < FEWEST_LETTERED) return [];
  const hasSides = areSides && letters.length >= FEWEST_LETTERED;
  return lettered.map((match, index): CellValue | undefined => {
    const misread = match || !hasSides ? undefined : MISREAD_SIDE.exec(texts[index].trim());
    const [, amount = '', letter = 'S'] = match ?? misread ?? [];
    const value = amount && parse(amount);
    if (typeof value !== 'object' || !('n' in value)) return undefined;
    if (!areSides) return { ...value, mark: ` ${letter}` };
    return value.n < 0 ? undefined : { ...value, n: letter === 'S' ? -value.n : value.n };
  });
}

/**
 * Which columns of a bank statement hold only the S (debit) or H (credit) of the amounts before them. A ledger has them
 * too, but there debit can be what counts as plus.
 */
function holdsSides(rows: readonly (readonly string[])[], column: number): boolean {
  const sides = rows.filter((row) => /^[SH]$/.test(row[column]?.trim() ?? ''));
  const others = rows.filter((row) => row[column]?.trim() && !sides.includes(row));
  return (
    sides.length >= FEWEST_LETTERED &&
    others.every((row) => !/\d/.test(row[column])) &&
    sides.every((row) => /\d[.,]\d\d(?: ?(?:€|EUR))?$/.test(row[column - 1]?.trim() ?? ''))
  );
}

/**
 * The cells of a table. Accounts write -31.874 as "(31.874)": where the column also holds plain numbers, and the row has
 * a name. Elsewhere brackets hold shares, or the error of the number above.
 */
export function parseTable(
  written: readonly (readonly string[])[],
  parse: typeof parseCellValue,
  isOfBank = isStatement(written),
): CellValue[][] {
  const rows = withLevelCents(written);
  const width = Math.max(0, ...rows.map(({ length }) => length));
  const parsers = Array.from({ length: width }, (_, column) =>
    parserOf(
      rows.map((row) => row[column] ?? ''),
      rows.flat(),
      parse,
    ),
  );
  const values = rows.map((row) => row.map((text, column) => parsers[column](text)));
  const isPlain = (value: CellValue | undefined) => typeof value === 'object' && 'n' in value;
  const inBrackets = (value: CellValue | undefined) =>
    typeof value === 'string'
      ? IN_BRACKETS.exec(plainBlanks(value).replace(EURO_AND_BRACKETS, '($1 €)'))?.[1]
      : undefined;
  const isOfMoney = rows.some((row) =>
    row.some((text, column) => column > 0 && MONEY_IN_BRACKETS.test(plainBlanks(text)) && hasNameBefore(row, column)),
  );
  const hasOptions = rows.some((row) => row.some((text) => OPTIONAL.test(text)));
  const hasSignsBehind = rows.some((row) => row.some((text) => AMOUNT_WITH_SIGN.test(text)));
  const isAccount = Array.from({ length: width }, (_, column) => {
    const count = (test: (value: CellValue | undefined) => unknown) =>
      values.filter((row, index) => hasNameBefore(rows[index], column) && test(row[column])).length;
    const plain = count(isPlain);
    return column > 0 && (plain > PLAIN_SHARE * count(inBrackets) || (plain > 0 && isOfMoney));
  });
  const counting = countingBrackets(values, (value) => {
    const inner = inBrackets(value);
    const amount = inner ? parse(inner) : undefined;
    return typeof amount === 'object' && 'n' in amount ? amount.n : undefined;
  });
  const isCode = Array.from({ length: width }, (_, column) => holdsCodes(rows.map((row) => row[column]?.trim() ?? '')));
  const hasPairs = Array.from({ length: width }, (_, column) =>
    holdsPairs(
      rows.map((row) => row[column] ?? ''),
      rows.flat(),
    ),
  );
  const hasMinus = Array.from({ length: width }, (_, column) =>
    rows.some((row) => MINUS_AND_BLANKS.test(plainBlanks(row[column] ?? '').trim())),
  );
  const amounts = Array.from({ length: width }, (_, column) =>
    withoutLetters(
      rows.map((row) => row[column] ?? ''),
      isOfBank,
      parsers[column],
    ),
  );
  const hasSides = Array.from({ length: width }, (_, column) => isOfBank && column > 0 && holdsSides(rows, column));
  return values.map((row, index) => {
    const isNumbering = numbersColumns(rows[index]);
    const isOption = hasOptions && !rows[index].some((text) => TAKEN_OFF.test(text));
    return row.map((value, column) => {
      const isDebit = hasSides[column + 1] && rows[index][column + 1]?.trim() === 'S';
      if (isDebit && typeof value === 'object' && 'n' in value) return { ...value, n: -Math.abs(value.n) };
      const amount = amounts[column][index];
      if (amount) return amount;
      const text = rows[index][column].trim();
      if (isCode[column] && DIGITS.test(text)) return text;
      if (hasPairs[column] && TWO_WHOLES.test(plainBlanks(text))) return text;
      if (index > 0 && NUMBERED.test(rows[0][column] ?? '') && PARTED_DIGITS.test(plainBlanks(text))) return text;
      // It names its row, and nobody counts with it.
      if (column === 0 && MARKED_YEAR.test(text)) return text;
      const isName = index === 0 && rows.length > 1 && YEAR_IN_EURO.test(text);
      if (isName && !rows.slice(1).some((other) => HAS_EURO.test(other[column] ?? ''))) return text;
      const whole = hasSignsBehind && column > 0 && WHOLE_WITH_SIGN.exec(text)?.[1];
      if (whole && typeof value === 'string') return parsers[column](`-${whole}`);
      const plus = hasMinus[column] && PLUS_AND_BLANKS.exec(plainBlanks(text))?.[1];
      if (plus) return parsers[column](plus);
      const euro = EURO_BEFORE.exec(plainBlanks(text).replace(MINUS_AND_EURO, '$2 $1'))?.[1];
      if (euro && typeof value === 'string') return parsers[column](`${euro} €`);
      const isMinus = counting[column] ?? (!isOption && isAccount[column]);
      const inner = !isNumbering && isMinus && hasNameBefore(rows[index], column) && inBrackets(value);
      return inner ? parsers[column](`-${inner}`) : value;
    });
  });
}

/** The cells of a whole table, whose columns, names and totals say how each of them is to be read. */

import { nameDoseTimes } from '../text/tables/header/dose-times.ts';
import {
  type CellValue,
  MINUS_AND_EURO,
  ONLY_ENGLISH,
  ONLY_GERMAN,
  parseCellValue,
  parseEnglishCellValue,
} from './cell-value.ts';
import { countProofs } from './proven-signs.ts';

/** In Switzerland apostrophes part the thousands. */
const withoutApostrophes = (text: string) =>
  text.replace(/^([-+\u2212\u2013(]?(?:(?:CHF|Fr\.|€) ?)?)(\d{1,3}(?:['’]\d{3})+)(?=\D|$)/, (written) =>
    written.replace(/['’]/g, ''),
  );

/** Thousands and decimals in one number leave no doubt, nor do millions, nor a zero before the sign. */
const PLAINLY_ENGLISH = /(?<![\d.,])(?:0\.\d+|\d{1,3}(?:(?:[,'’]\d{3})+\.\d+|(?:,\d{3}){2,}))(?![\d.,])/;
const PLAINLY_GERMAN = /(?<![\d.,])(?:0,\d+|\d{1,3}(?:(?:[.'’]\d{3})+,\d+|(?:\.\d{3}){2,}))(?![\d.,])/;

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

/** As in "1,250" and "(1,875)", which are thousands in one notation and not in the other. */
const UNCLEAR = {
  german: /^\(?[-+\u2212\u2013]?\d{1,3},\d{3}\)?$/,
  english: /^\(?[-+\u2212\u2013]?\d{1,3}\.\d{3}\)?$/,
};

/** The other notation for a small table in whose numbers only totals tell it. */
function provenNotation(
  rows: readonly (readonly string[])[],
  parsers: readonly (typeof parseCellValue)[],
  parse: typeof parseCellValue,
): typeof parseCellValue | undefined {
  const [other, pattern] =
    parse === parseCellValue ? [parseEnglishCellValue, UNCLEAR.german] : [parseCellValue, UNCLEAR.english];
  const isUnclear = (row: number, column: number) => pattern.test(rows[row]?.[column]?.trim() ?? '');
  if (!rows.some((row, at) => row.some((_, column) => isUnclear(at, column)))) return undefined;
  const proofsIn = (parserAt: (column: number) => typeof parseCellValue) =>
    countProofs(
      rows.map((row) =>
        row.map((text, column) => {
          const [, inner] = /^\((.+)\)$/.exec(text.trim()) ?? [];
          const value = parserAt(column)(inner ?? text);
          if (typeof value === 'string' || 'date' in value) return undefined;
          return inner ? -value.n : value.n;
        }),
      ),
      isUnclear,
    );
  const [own, others] = [proofsIn((column) => parsers[column]), proofsIn(() => other)];
  const isProven = others.some((count, column) => count > own[column]);
  return isProven && others.every((count, column) => count >= own[column]) ? other : undefined;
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
  innerOf: (value: CellValue, column: number) => number | undefined,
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
    const isPlain = values.some((row, at) => {
      const value = row[column];
      // Its name may be a year.
      return typeof value === 'object' && 'n' in value && (at > 0 || value.n < 1900 || value.n > 2100);
    });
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
  return digits.some((text) => /^0\d+$/.test(text)) && digits.every(({ length }) => length === digits[0].length);
}

/** The names of columns that count things: their "05" is a five. */
const COUNTED = /^(?:Menge|Anzahl|Stück(?:zahl)?|Stk\.?|Bestand)$/i;

/** As in "27,40 m²". Without a blank, "25g" rather names a kind of its own. */
const MEASURED =
  /^([-+\u2212\u2013]?\d[\d.,]*) (m[²³]?|[ckm]m|km²|ha|k?g|mg|t|m?l|[kM]Wh|h|Std\.?|Min\.|Stk\.?|Stück)$/;
const FEWEST_MEASURED = 2;

/** The numbers of a column that are all in one unit, which is shown behind them: so they can be added up. */
function measuredNumbers(texts: readonly string[], parse: typeof parseCellValue): (CellValue | undefined)[] {
  const measured = texts.map((text) => MEASURED.exec(plainBlanks(text).trim()) ?? undefined);
  const units = new Set(measured.flatMap((match) => match?.[2] ?? []));
  const others = texts.filter((text, index) => index > 0 && !measured[index] && /\d/.test(text));
  if (units.size !== 1 || others.length > 0 || measured.filter(Boolean).length < FEWEST_MEASURED) return [];
  return measured.map((match) => {
    const value = match && parse(match[1]);
    return typeof value === 'object' && 'n' in value ? { ...value, mark: ` ${match![2]}` } : undefined;
  });
}

const TIME = /^([01]?\d|2[0-3])\.([0-5]\d)$/;
const FEWEST_STOPS = 4;
const FEWEST_TRIPS = 2;

/** Which columns hold the times of a timetable, as "5.57" and "6.00" below each other: several do, and all go on within the hour. */
function columnsOfTimes(rows: readonly (readonly string[])[], width: number): ReadonlySet<number> {
  const columns = Array.from({ length: width }, (_, column) => column).filter((column) => {
    const texts = rows.map((row) => row[column]?.trim() ?? '').filter((text) => /\d[.,]\d/.test(text));
    const minutes = texts.map((text) => {
      const [, hour, minute] = TIME.exec(text) ?? [];
      return 60 * Number(hour) + Number(minute);
    });
    const isNext = (time: number, index: number) =>
      index === 0 || (time > minutes[index - 1] && time < minutes[index - 1] + 60);
    return minutes.length >= FEWEST_STOPS && minutes.every(isNext) && !Number.isNaN(minutes[0]);
  });
  return new Set(columns.length >= FEWEST_TRIPS ? columns : []);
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

/**
 * In a list of medicines recognition takes "1½" for "1%", which isn't a hundredth of a tablet. Two digits are a percentage,
 * such as the humidity in the mornings and evenings.
 */
const [FRACTION, LIKE_FRACTION, PERCENTAGE] = [/^\d* ?[½¼¾]$/, /^\d?%$/, /\d[\d,.] ?%$/];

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
  const columnParsers = Array.from({ length: width }, (_, column) =>
    parserOf(
      rows.map((row) => row[column] ?? ''),
      rows.flat(),
      parse,
    ),
  );
  const notation = provenNotation(rows, columnParsers, parse);
  const parsers = columnParsers.map((parser) => notation ?? parser);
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
  const counts = Array.from({ length: width }, (_, column) => {
    const count = (test: (value: CellValue | undefined) => unknown) =>
      values.filter((row, index) => column > 0 && hasNameBefore(rows[index], column) && test(row[column])).length;
    return { plain: count(isPlain), bracketed: count(inBrackets) };
  });
  const isMostlyPlain = ({ plain, bracketed }: (typeof counts)[number]) => plain > PLAIN_SHARE * bracketed;
  // In a bad year, nearly all amounts can be minus. Another year then tells how they are written.
  const hasAccount = isOfMoney || counts.some((count) => count.bracketed > 1 && isMostlyPlain(count));
  const isAccount = counts.map((count) => isMostlyPlain(count) || (count.plain > 0 && hasAccount));
  const counting = countingBrackets(values, (value, column) => {
    const inner = inBrackets(value);
    const amount = inner ? parsers[column](inner) : undefined;
    return typeof amount === 'object' && 'n' in amount ? amount.n : undefined;
  });
  const ofTimes = columnsOfTimes(rows, width);
  const isCounted = Array.from({ length: width }, (_, column) => COUNTED.test(rows[0]?.[column]?.trim() ?? ''));
  const isCode = Array.from({ length: width }, (_, column) => holdsCodes(rows.map((row) => row[column]?.trim() ?? '')));
  const measured = Array.from({ length: width }, (_, column) =>
    measuredNumbers(
      rows.map((row) => row[column] ?? ''),
      parsers[column],
    ),
  );
  const hasPairs = Array.from({ length: width }, (_, column) =>
    holdsPairs(
      rows.map((row) => row[column] ?? ''),
      rows.flat(),
    ),
  );
  const hasMinus = Array.from({ length: width }, (_, column) =>
    rows.some((row) => MINUS_AND_BLANKS.test(plainBlanks(row[column] ?? '').trim())),
  );
  const isOfDoses = rows.some(nameDoseTimes) && !rows.flat().some((text) => PERCENTAGE.test(text.trim()));
  const hasFractions = Array.from({ length: width }, (_, column) =>
    rows.some((row) => FRACTION.test(row[column]?.trim() ?? '')),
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
      const amount = amounts[column][index] ?? measured[column][index];
      if (amount) return amount;
      const text = rows[index][column].trim();
      if (isCounted[column] && /^0\d{1,2}$/.test(text)) return { n: Number(text), format: 'integer' };
      if ((isCode[column] && !isCounted[column] && DIGITS.test(text)) || (ofTimes.has(column) && TIME.test(text)))
        return text;
      if ((isOfDoses || hasFractions[column]) && LIKE_FRACTION.test(text)) return text;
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

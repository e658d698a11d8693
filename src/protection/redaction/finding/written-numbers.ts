/** One birth date or telephone number, however it is written: "14. März 1967" and "14.3.67", "+49 (0)731 98765" and "0731 98765". */

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'mai', 'jun', 'jul', 'aug', 'sep', 'okt', 'nov', 'dez'];
/** Without character classes: a pattern for broken lines allows a break between any two letters. */
export const MONTH_NAMES =
  'Jan(?:uary?)?|Jän(?:ner)?|Feb(?:r(?:uary?)?|er)?|M(?:ärz|aerz|är|rz|ar(?:ch)?)|Apr(?:il)?|Ma(?:i|y)|Jun(?:i|e)?|Jul(?:i|y)?|Aug(?:ust)?|Sept?(?:ember)?|O(?:k|c)t(?:ober)?|Nov(?:ember)?|De(?:z|c)(?:ember)?';
const GAP = '[ \\u00a0\\u2009\\u202f]{0,2}';
/** Two digits of the year up to this one are of our century. */
const LATEST_SHORT_YEAR = 30;

const DATE = `\\d{1,2}\\.${GAP}(?:\\d{1,2}\\.|(?:${MONTH_NAMES})\\.?)${GAP}(?:\\d{4}|\\d{2})(?!\\d|\\.\\d)|\\d{4}-\\d{2}-\\d{2}(?!\\d)`;
const DIALLED = `(?:(?:00)?49${GAP})?\\(0\\d{0,5}\\)(?:[ \\u00a0\\u2009\\u202f/-]{0,3}\\d+)+`;

/** Of a pattern with the flag "u": these in one piece. */
export const WRITTEN_NUMBER = `(?<![\\p{L}\\p{N}]|\\d\\.)(?:${DATE}|${DIALLED})`;

const DAY_FIRST = new RegExp(
  `^(\\d{1,2})\\s*(?:[./-]|(?=[ \\p{L}]))\\s*(?:(\\d{1,2})\\s*[./ -]|(${MONTH_NAMES})[.,]?)\\s*['’]?(\\d{2}|\\d{4})$`,
  'iu',
);
const YEAR_FIRST = /^(\d{4})[/-](\d\d)[/-](\d\d)$/;
/** The country's number, and the zero that some write behind it. Account and card numbers are longer. */
const FROM_ABROAD = /^(?:00)?490?(?=[1-9]\d{6,10}$)/;

const monthOf = (name: string) =>
  MONTHS.indexOf(
    name
      .toLowerCase()
      .replace(/ae|ä/, 'a')
      .replace('mrz', 'mar')
      .slice(0, 3)
      .replace('may', 'mai')
      .replace('oct', 'okt')
      .replace('dec', 'dez'),
  ) + 1;
const padded = (part: string | number) => `${part}`.padStart(2, '0');

function fullYear(year: string): string {
  if (year.length > 2) return year;
  return `${Number(year) > LATEST_SHORT_YEAR ? 19 : 20}${year}`;
}

/** Numbers come back as digits only, any other text as it is. */
export function inOneForm(text: string): string {
  if (!/^[\d(]/.test(text)) return text;
  const [, year, month, day] = YEAR_FIRST.exec(text) ?? [];
  if (year) return `${day}${month}${year}`;
  const [, first, number, name, last] = DAY_FIRST.exec(text) ?? [];
  if (first) return `${padded(first)}${padded(number ?? monthOf(name))}${fullYear(last)}`;
  return /\p{L}/u.test(text) ? text : text.replace(/\D/g, '').replace(FROM_ABROAD, '0');
}

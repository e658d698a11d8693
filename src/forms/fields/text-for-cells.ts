/** Fits numbers and dates into fields of limited length, which mostly have a cell for each letter. */

import { withGermanDate } from './iso-date.ts';

/** Numbers that people write in groups, such as an IBAN. */
const GROUPED_NUMBER = /^([A-Z]{1,2} ?)?\d[\d ]*$/i;
/** Many forms print the country in front of the twenty cells for its digits. */
const [GERMAN_IBAN, DIGITS_AFTER_COUNTRY] = [/^DE\d{20}$/i, 20];
const AMOUNT_WITH_POINTS = /^-?\d{1,3}(\.\d{3})+,\d+$/;
const DATE = /^(\d{1,2})\.(\d{1,2})\.(\d{4})$/;
const DIGITS_OF_DATE = 8;

/** Fields with a cell for each letter have none for the blanks of a number, and often none for the dots of a date. */
export function textForCells(given: string, limit: number, hasCells: boolean): string {
  const isTooLong = given.length > limit;
  const text = isTooLong ? withGermanDate(given) : given;
  if (GROUPED_NUMBER.test(text) && (isTooLong || hasCells)) {
    const number = text.replaceAll(' ', '');
    return limit === DIGITS_AFTER_COUNTRY && GERMAN_IBAN.test(number) ? number.slice(2) : number;
  }
  if (isTooLong && AMOUNT_WITH_POINTS.test(text)) return text.replaceAll('.', '');
  const [, day, month, year] = DATE.exec(text) ?? [];
  // "3.2.2026" would fill eight cells as well, and put its dots where the day and the month belong.
  const isInDigits = year && (isTooLong || (hasCells && limit === DIGITS_OF_DATE));
  return isInDigits ? `${day.padStart(2, '0')}${month.padStart(2, '0')}${year}` : text;
}

/** Fits numbers and dates into fields of limited length, which mostly have a cell for each letter. */

/** Numbers that people write in groups, such as an IBAN. */
const GROUPED_NUMBER = /^([A-Z]{1,2} ?)?\d[\d ]*$/i;
const DATE = /^\d\d\.\d\d\.\d{4}$/;

/** Fields with a cell for each letter have none for the blanks of a number, and often none for the dots of a date. */
export function textForCells(text: string, limit: number, hasCells: boolean): string {
  const isTooLong = text.length > limit;
  if (GROUPED_NUMBER.test(text) && (isTooLong || hasCells)) return text.replaceAll(' ', '');
  return isTooLong && DATE.test(text) ? text.replaceAll('.', '') : text;
}

/** Values of neighbouring columns that touch each other, as in "120/2007" and "1,250". */

const AMOUNT = /^[-+\u2212\u2013(]?(?:\d{1,3}(?:([.,])\d{3})+(?!\1)|\d+)(?:[.,]\d+)?[%)]?$/;
const PARTS = /^\d+(?:\/\d+)+$/;
const DAY = /^\d{1,2}([./-])\d{1,2}\1\d{2,4}$/;
/** Without one, the number may go on. */
const SIGN = /[.,/%)]/;
/** No unit or formula, as "CO2" is one. */
const WORD = /\p{Ll}{3}$/u;

const isValue = (text: string) => AMOUNT.test(text) || PARTS.test(text);

/**
 * Whether two texts without room between them are a value and what stands in the column before it. Programs also write
 * one number in several parts: then both together make one.
 */
export function areTwoValues(before: string, next: string): boolean {
  if (!isValue(next) || !/[.,/]\d/.test(next)) return false;
  if (WORD.test(before)) return true;
  return SIGN.test(before) && isValue(before) && !isValue(before + next) && !DAY.test(before + next);
}

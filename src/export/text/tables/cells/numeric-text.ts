/** What counts as a number in a table: with its signs and units, or what stands for one. */

/** A whole number with its signs, or what stands for one. */
const VALUE = /^(?:[-+±−–—(<>~≤≥*]*[$€£]?[-−]?\d[\d.,:/%)—–+-]*(?:E[-+−]?\d\d?)?[*∗]{0,3}|[-–—.*]+|\([a-z]\)|n\/?a)$/i;

/** The same with the mark of a note or a flag behind it, as in "23.6b". */
const MARKED_VALUE = /^[-+−–]?\d[\d.,]*[.,]\d+(?:\p{Ll}|[¹²³⁴-⁹]|\(\d\))$/u;

/** Digits that go on with a number written with blanks between its thousands. */
export const THOUSANDS = /^\d{3}(?:[.,]\d+)?%?$/;

/** Also the debit and credit marks of bank statements. */
export const UNIT = /^(?:[€$£%‰]|EUR|USD|CHF|Stk\.?|Std\.?|Min\.|k?g|mg|m?l|[ckm]?m|m[²³]|[kM]Wh|h|[SH])$/;

/** As in "< 0,5", "+ 50,00" and "-€ 12,50". */
const SIGN = /^(?:[<>≤≥±+]|[-−–](?:€|EUR|CHF|[$£]))$/;

export const isValue = (text: string) => VALUE.test(text) || MARKED_VALUE.test(text);

/** An amount with the letter that its currency, or its tax, is shown by. */
const LETTERED_AMOUNT = /^[-+−]?[\d.,]*\d[.,]\d\d \p{Lu}$/u;

/** A price that is only the lowest one, or the like. */
const HEDGED_AMOUNT = /^(?:ab|bis|ca\.|je|from) [\d.,]*\d(?:[.,]\d\d(?: ?(?:€|EUR))?| ?(?:€|EUR))$/i;

/** A number with its unit. */
export const isNumeric = (text: string) =>
  LETTERED_AMOUNT.test(text) ||
  HEDGED_AMOUNT.test(text) ||
  (/\d|^[-–—.*]+$/.test(text) && text.split(' ').every((word) => isValue(word) || UNIT.test(word) || SIGN.test(word)));

/** Also with the mark of a note. */
export const YEAR = /^(?:19|20)\d\d(?:[-–/]\d{2,4})?(?:\*|[¹²³⁴-⁹]{1,2})?$/;

const AMOUNT = /\d[.,]\d{2}(?![\d.])/g;

/** Whether a row holds a price and what it comes to, as the items of invoices do. */
export const isPriced = (row: string) => (row.match(AMOUNT) ?? []).length > 1;

/** Discounts in figures. Many invoices state the same ones in the words of the terms as well. */

import type { InvoiceDiscount } from '../invoice.ts';

/** "2,00 % Skonto", "2 Prozent" and "#PROZENT=2.00#", but neither "bis zum 2. März" nor "2 Tage". */
const PERCENTAGES = /(?<=PROZENT=)\d+(?:[.,]\d+)?|\d+(?:[.,]\d+)?(?=\s*(?:%|Proz|per ?cent|v\.\s?H))/gi;
/** "Bei Verzug 9 % Zinsen" states no discount. */
const INTEREST = /[^.,;\n]*(?:zins|verzug)[^.,;\n]*/gi;
const AMOUNTS = /\d+[.,]\d\d(?!\.?\d)/g;

const numbersIn = (words: string, pattern: RegExp) =>
  (words.match(pattern) ?? []).map((text) => Number(text.replace(',', '.')));

const isInWords = ({ percent, amount }: InvoiceDiscount, words: string) =>
  (percent !== undefined && numbersIn(words, PERCENTAGES).includes(percent)) ||
  (amount !== undefined && numbersIn(words, AMOUNTS).includes(amount));

/** Those of one set of terms that its words don't say. */
export function unwordedDiscounts(discounts: readonly InvoiceDiscount[], words = ''): InvoiceDiscount[] {
  return discounts.filter((discount) => !isInWords(discount, words.replace(INTEREST, '')));
}

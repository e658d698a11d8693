/** What the entries of lists and options count in a calculation. People write them as words with a price: "Turnen 12,50 €". */

import { isNumberText, parseNumberText, typedToValue } from './numbers.ts';

const WHOLE = String.raw`(?<![\d.,'’])(?:\d{1,3}(?:\.\d{3})+|\d+)`;
const NUMBER = String.raw`${WHOLE}(?:,\d+|,[-–—]+|\.\d{1,2})?(?![.,]?\d)`;
const CURRENCY = String.raw`(?:€|(?<!\p{L})(?:EUR|Euro)(?!\p{L}))`;
const PRICE = new RegExp(String.raw`(${NUMBER})\s*${CURRENCY}|${CURRENCY}\s*(${NUMBER})`, 'giu');
/** Without a currency, only cents tell a price from the number of a group. */
const PRICE_AT_END = new RegExp(String.raw`(${WHOLE},(?:\d\d|[-–—]+))(?=\)?\s*$)`, 'g');
/** Before a price that is one of several, or only a part: "2 × 5 €", "2 Karten je 5 €", "10–20 €", "10 bis 20 €". */
const IS_PART = /\d\s*[x×*]\s*$|\d.*\s(je|à|a)\s*$|\d[-–—/]$|^[\d.,\s]+[-–—/]\s*$|\d\s*bis\s*$/i;

/** Undefined for a text with digits of which none is clearly the price, such as "Gruppe 3"; words alone count 0. */
export function entryAmount(entry: string): number | undefined {
  const whole = typedToValue(entry, null);
  if (isNumberText(whole)) return parseNumberText(whole);
  if (!/\d/.test(entry)) return 0;
  const named = [...entry.matchAll(PRICE)];
  const [price, ...others] = named.length > 0 ? named : [...entry.matchAll(PRICE_AT_END)];
  if (!price || others.length > 0) return undefined;
  const text = price[1] ?? price[2];
  const before = entry.slice(0, price.index);
  const isNegative = /(^|[\s(:])[-–−]$/.test(before);
  // "Reise 1 200 €" may be trip 1 or a thousand.
  const isCut = /\d\s$/.test(before) && /^\d{3}(?!\d)/.test(text);
  if (isCut || (!isNegative && IS_PART.test(before)) || /^\s*\d/.test(entry.slice(price.index + price[0].length))) {
    return undefined;
  }
  const amount = parseNumberText(typedToValue(text, null));
  return isNegative ? -amount : amount;
}

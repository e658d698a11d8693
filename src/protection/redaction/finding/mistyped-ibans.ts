/**
 * Account numbers with a typing error. Their check digits are wrong, so they are no hits, but a person who overlooks one
 * hands it out.
 */

import { ibanCheckDigitsOk } from '../../../formats/iban.ts';
import type { SensitiveMatch } from './sensitive-matches.ts';

export const MISTYPED_IBAN = 'IBAN mit falscher Prüfziffer';

/** In the middle of a number, also where its line ends. Behind a tab begins the next cell. */
const SIGN = '[ \\u00a0\\n\\f./-]{0,2}';
/** A digit may be missing or too many. What follows a whole one is another number, such as an amount. */
const GERMAN = [20, 19, 21].map((digits) => `DE(?:${SIGN}\\d){${digits}}(?!\\d)`);
/** Without these, numbers of orders and articles look the same. */
const NEIGHBOURS = '(?:AT|BE|CH|CZ|DK|ES|FR|GB|HR|HU|IT|LI|LT|LU|NL|PL|PT|RO|SE|TR)';
const OTHERS = `${NEIGHBOURS}\\d\\d(?:[ \\u00a0]?[A-Z\\d]{4}){3,6}(?:[ \\u00a0]?\\d{1,3})?(?![\\p{L}\\p{N}]|[.,]\\d)`;
const MISTYPED = new RegExp(`(?<![\\p{L}\\p{N}])(?<prefix>IBAN:?)?(?:${[...GERMAN, OTHERS].join('|')})`, 'gu');
const FEWEST_DIGITS = 12;

/** `found` are the hits in the same text; what one of them covers is none of these. */
export function findMistypedIbans(text: string, found: readonly SensitiveMatch[]): SensitiveMatch[] {
  return Array.from(text.matchAll(MISTYPED), ({ 0: whole, index, groups }) => {
    const start = index + (groups?.prefix?.length ?? 0);
    const match = whole.slice(start - index);
    return { pattern: 'mistyped', label: MISTYPED_IBAN, start, end: start + match.length, match };
  }).filter(
    ({ match, start, end }) =>
      match.replace(/\D/g, '').length >= FEWEST_DIGITS &&
      !ibanCheckDigitsOk(match.replace(/[./-]/g, '')) &&
      !found.some((other) => other.start < end && start < other.end),
  );
}

/*
 * Runs the ordinary IBAN search first and hands its hits to the search for mistyped numbers, so a
 * number with right check digits gives an empty list.
 */
import { expect, test } from 'vitest';
import { findMistypedIbans } from './mistyped-ibans.ts';
import { findSensitiveMatches } from './sensitive-matches.ts';

// In the third row 19 digits count: a 20th would be the 5 of the amount, behind which another
// digit follows.
test.each([
  ['Konto DE89 3704 0044 0532 0130 01 ist zu', ['DE89 3704 0044 0532 0130 01']],
  ['DE89370400440532013001', ['DE89370400440532013001']],
  ['IBANDE89 3704 0044 0532 0130 0 563,00 €', ['DE89 3704 0044 0532 0130 0']],
  ['DE89 3704 0044\n0532 0130 01\t1234', ['DE89 3704 0044\n0532 0130 01']],
  ['AT61 1904 3002 3457 3202 BIC', ['AT61 1904 3002 3457 3202']],
  ['AT61 1904 3002 3457 3202 45,50 €', ['AT61 1904 3002 3457 3202']],
  ['DE89 3704 0044 0532 0130 00', []],
  ['USt-IdNr. DE123456789, Auftrag KD12 3456 7890 1234 5678', []],
])('in "%s" an account number with a typing error is recognised', (text, numbers) => {
  const found = findSensitiveMatches(text, ['iban'], []);
  expect(findMistypedIbans(text, found).map(({ match }) => match)).toEqual(numbers);
});

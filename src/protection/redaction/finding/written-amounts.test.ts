/*
 * Searches sample sentences for one term and compares the stretches of text that the hits cut out,
 * in order. An empty list stands for sentences with mere lookalikes.
 */
import { expect, test } from 'vitest';
import { findSensitiveMatches } from './sensitive-matches.ts';

// Cents of 00 may be missing or a dash, but 55 must be there. A bare "850" needs cents or a
// currency.
test.each([
  [
    '48.750,00 €',
    'Preis EUR 48.750,–, also 48750,00 oder 48 750,00 Euro',
    ['EUR 48.750,–', '48750,00', '48 750,00 Euro'],
  ],
  [
    '48.750,00',
    '48.750 € | 48.750 | CHF 48’750.00 | 48,750.00 | 48.750.00',
    ['48.750 €', '48.750', 'CHF 48’750.00', '48,750.00', '48.750.00'],
  ],
  ['1.284,55 €', '1284,55 1.284,55€ 1.284,50 €', ['1284,55', '1.284,55€']],
  ['850 €', 'Miete 850,00, 850,- und 850 Euro', ['850,00', '850,-', '850 Euro']],
  ['48.750,00 €', '148.750,00 €, 48.750,01 €, 48750 Werl, 48.750,005, 2.48.750', []],
  ['850 €', 'Seite 850, 850 m, 850 %, 1.850,00 €, 850,50 €', []],
  ['2026', '2026,00 €', ['2026']],
])('a search for %s in "%s"', (term, text, found) => {
  const places = findSensitiveMatches(text, [], [term]);
  expect(places.map(({ start, end }) => text.slice(start, end))).toEqual(found);
});

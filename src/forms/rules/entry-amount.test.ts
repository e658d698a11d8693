/*
 * Runs groups of entries through `entryAmount`, each group with the one amount, or undefined, that
 * all its texts must give.
 */
import { expect, test } from 'vitest';
import { entryAmount } from './entry-amount.ts';

// A minus must touch the number: "Gruppe 3 – 12,50 €" is 12.5, "Geschwister -5,00 €" is -5. "10 -
// 20 €" is a range and stays undefined.
test.each<[number | undefined, string[]]>([
  [
    12.5,
    ['Turnen 12,50 €', 'Turnen (12,50 EUR)', 'Turnen: € 12,50 im Monat', 'Gruppe 3 – 12,50 €', 'Turnen 12,50', '12.5'],
  ],
  [1200, ['1.200,00 €', '1.200 €', '1.200', 'Klassenfahrt 1.200 Euro', 'Reise 1.200,- €']],
  [-5, ['-5 €', '−5 €', 'Geschwister -5,00 €']],
  [0, ['', 'Off', 'keine Teilnahme', 'Mitglied im Verein']],
  [
    undefined,
    ['Gruppe 3', '2 × 5 €', '2 Karten je 5 €', '10–20 €', '10 - 20 €', '8 € oder 5 €', 'Reise 1 200 €', '14.30 Uhr'],
  ],
  [undefined, ['ermäßigt 50 %', 'am 12.05.2026', '1,200.00 € Fahrt']],
])('counts %s for %j', (amount, entries) => {
  expect(entries.map(entryAmount)).toEqual(entries.map(() => amount));
});

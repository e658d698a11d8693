/*
 * Checks which characters of a typed text go into a row of single-character boxes, with and
 * without a printed century.
 */
import { expect, test } from 'vitest';
import { lettersForBoxes } from './letters-for-boxes.ts';

test.each([
  ['DE89 3704 0044 0532 0130 00', 22, 'DE89370400440532013000'],
  ['DE89 3704 0044 0532 0130 00', 20, '89370400440532013000'],
  ['3.4.1948', 8, '03041948'],
  ['03.04.1948', 6, '030448'],
  ['03.04.1948', 10, '03.04.1948'],
  ['8:30', 4, '0830'],
  ['08.30', 4, '0830'],
  ['ANNA MAX', 10, 'ANNA MAX'],
  ['Mu\u0308ller', 6, 'Müller'],
  ['SEEWEG 5 A', 20, 'SEEWEG 5 A'],
  ['A 123 456', 20, 'A123456'],
  ['GB29 NWBK 6016', 20, 'GB29NWBK6016'],
])('"%s" in %d places is written as "%s"', (text, places, written) => {
  // Blanks go when the text is too long or a grouped number; "SEEWEG 5 A" keeps them because it
  // has three letters in a row.
  expect(lettersForBoxes(text, places).join('')).toBe(written);
});

test('a year of another century than the printed one is no date for its boxes', () => {
  // For 1985 the text comes back undivided and longer than the row, not cut to a wrong year.
  const written = ['24.12.2026', '24.12.26', '24122026', '24.12.1985', '24121985'].map((date) =>
    lettersForBoxes(date, 6, '20').join(''),
  );
  expect(written).toEqual(['241226', '241226', '241226', '24.12.1985', '24121985']);
  expect(['2026', '26', '1985'].map((year) => lettersForBoxes(year, 2, '20').join(''))).toEqual(['26', '26', '1985']);
});

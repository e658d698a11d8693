/*
 * Runs small tables through partDates and compares the rows: one is parted, and three each break a
 * single condition and must come back unchanged.
 */
import { expect, test } from 'vitest';
import { partDates } from './part-dates.ts';

const HEADER = ['Datum', 'Text', 'Betrag'];
/**
 * Two dated rows are the fewest that partDates acts on.
 */
const JOINED = [
  ['03.09.2026 Apotheke am Markt', '', '-12,00'],
  ['05.09.2026 Miete', '', '-700,00'],
];

// An undefined third entry makes parted default to the input rows.
test.each([
  [
    'move into the empty column beside them',
    [HEADER, ...JOINED],
    [HEADER, ['03.09.2026', 'Apotheke am Markt', '-12,00'], ['05.09.2026', 'Miete', '-700,00']],
  ],
  ['stay where that column is in use', [HEADER, ...JOINED, ['', 'Saldo', '1,00']], undefined],
  ['stay where that column has no name', [['Buchung', '', 'Betrag'], ...JOINED], undefined],
  ['stay where not all have a date', [HEADER, ...JOINED, ['Saldo', '', '1,00']], undefined],
])('texts behind dates %s', (_, rows, parted = rows) => {
  expect(partDates({ kind: 'table', rows, headerRows: 1 }).rows).toEqual(parted);
});

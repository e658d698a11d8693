/*
 * Lays texts out at given heights and checks which lines `flowPageOf` joins into one table row,
 * where codes, headings or the rest of a name stand on lines without numbers. Each case goes
 * through `rowsOf`, which turns the lines into items, takes the first table and writes every row
 * as one string. The strings show at once which lines were joined and which cells stayed empty.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

/**
 * A greater `y` is higher on the page, so the rows of each case are given from the top down.
 */
type Row = [y: number, ...LineText[]];

const rowsOf = (rows: readonly Row[]) => {
  const items = rows.flatMap(([y, ...texts]) => lineOf(y, ...texts));
  // Parts without `kind` are no tables and are dropped. If no table is found, `table` is undefined
  // and the test fails on reading its rows.
  const [table] = flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part] : []));
  return table.rows.map((row) => row.join('|'));
};

/**
 * The values are set flush right: at five points a character, "14,5" starts at 310 and "3,5" at
 * 315, and both end at 330.
 */
const post = (y: number, number: string, text: string, ...values: [string, string]): Row => [
  y,
  [number, 50],
  [text, 120],
  [values[0], 330 - 5 * values[0].length],
  [values[1], 390 - 5 * values[1].length],
];

// Each code is 11 below its own numbers and 15 above the next ones, which passes the test of
// nearness in `pairedRows`: 11 < 1.1 * 15. The last code has no next row to be compared with.
test('a code below the number of every row belongs to it, also below the last', () => {
  const rows = rowsOf([
    [700, ['Stelle', 50], ['Bezeichnung', 120], ['2026', 310], ['2025', 370]],
    post(684, '24.191', 'Assistenz der Amtsleitung', '14,5', '3,5'),
    [673, ['E 9a', 50]],
    post(658, '20.292', 'Vermessung und Geoinformation', '5,5', '14,5'),
    [647, ['E 11', 50]],
    post(632, '22.307', 'Fachkräfte', '7,0', '3,0'),
    [621, ['A 12', 50]],
    post(606, '37.470', 'Leitung der Bücherei', '3,0', '9,5'),
    [595, ['E 11', 50]],
  ]);
  expect(rows.slice(1)).toEqual([
    '24.191 E 9a|Assistenz der Amtsleitung|14,5|3,5',
    '20.292 E 11|Vermessung und Geoinformation|5,5|14,5',
    '22.307 A 12|Fachkräfte|7,0|3,0',
    '37.470 E 11|Leitung der Bücherei|3,0|9,5',
  ]);
});

// All lines are 12 apart, so distance can't tell a heading from the second line of a row. Only the
// names can, and one heading is enough for `pairedRows` to give up the whole table.
test('numbered headings between rows stay rows of their own', () => {
  const rows = rowsOf([
    [700, ['Posten', 50], ['2026', 310], ['2025', 370]],
    [684, ['1. Lizenzen', 50], ['5.964', 305], ['8.406', 365]],
    [672, ['II. Sachanlagen', 50]],
    [660, ['1. Gebäude', 50], ['6.774', 305], ['6.911', 365]],
    [648, ['III. Finanzanlagen', 50]],
    [636, ['1. Beteiligungen', 50], ['1.774', 305], ['2.911', 365]],
  ]);
  expect(rows.slice(1)).toEqual([
    '1. Lizenzen|5.964|8.406',
    'II. Sachanlagen||',
    '1. Gebäude|6.774|6.911',
    'III. Finanzanlagen||',
    '1. Beteiligungen|1.774|2.911',
  ]);
});

// `pairedRows` gives up here in any case, since "1. Grundstücke" has no further line. The long
// name nearly fills its column, as one that wraps would, so the line below it could pass for its
// rest.
test('a heading with a capital letter is no rest of the long name above it', () => {
  const rows = rowsOf([
    [700, ['Posten', 50], ['2026', 310], ['2025', 370]],
    [684, ['1. Grundstücke', 50], ['5.964', 305], ['8.406', 365]],
    [672, ['2. Betriebs- und Geschäftsausstattung der Werke', 50], ['6.774', 305], ['6.911', 365]],
    [660, ['B. Umlaufvermögen', 50]],
    [648, ['I. Vorräte', 50], ['1.774', 305], ['2.911', 365]],
  ]);
  expect(rows.slice(2)).toEqual([
    '2. Betriebs- und Geschäftsausstattung der Werke|6.774|6.911',
    'B. Umlaufvermögen||',
    'I. Vorräte|1.774|2.911',
  ]);
});

test('what is in brackets below a name belongs to it, wherever the values stand', () => {
  const names: Row = [700, ['Name', 50], ['Beruf', 220], ['Sitzungen', 300]];
  const rows = ['Lea Stein (bis 30. Juni)|Juristin|12', 'Jan Ott|Arzt|7', 'Anna Kessler (Vorsitzende)|Ärztin|9'];
  const above: Row[] = [
    [684, ['Lea Stein', 50], ['Juristin', 220], ['12', 335]],
    [672, ['(bis 30. Juni)', 50]],
    [660, ['Jan Ott', 50], ['Arzt', 220], ['7', 340]],
    [648, ['Anna Kessler', 50], ['Ärztin', 220], ['9', 340]],
    [636, ['(Vorsitzende)', 50]],
  ];
  // The same names, but with the values beside the last line of each. "Jan Ott" has one line in
  // both layouts, so not every row is a pair.
  const below: Row[] = [
    [684, ['Lea Stein', 50]],
    [672, ['(bis 30. Juni)', 50], ['Juristin', 220], ['12', 335]],
    [660, ['Jan Ott', 50], ['Arzt', 220], ['7', 340]],
    [648, ['Anna Kessler', 50]],
    [636, ['(Vorsitzende)', 50], ['Ärztin', 220], ['9', 340]],
  ];
  expect(rowsOf([names, ...above]).slice(1)).toEqual(rows);
  expect(rowsOf([names, ...below]).slice(1)).toEqual(rows);
});

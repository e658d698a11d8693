/*
 * Puts texts below a framed table of a heading and two rows, and checks which of them flowPageOf
 * takes in as sums. Each case gives the texts line by line, then the rows expected behind the
 * first three.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

/** At the right edge of the last column. */
const amount = (text: string): LineText => [text, 345 - 5 * text.length];

// The note holds no number, which ends the search before 2026 is reached. The sentence has five
// words, one more than LONGEST_NAME allows.
test.each<[string, LineText[][], string[][]]>([
  [
    'sums with their names, below an empty row',
    [[], [['Summe', 155], amount('630,00')], [['USt 7 %', 155], amount('44,10')]],
    [
      ['', 'Summe', '630,00'],
      ['', 'USt 7 %', '44,10'],
    ],
  ],
  ['a sum alone', [[amount('630,00')]], [['', '', '630,00']]],
  ['no note, and no number that stands elsewhere', [[['Stand 30. April', 55]], [['2026', 260]]], []],
  ['no sentence that ends below the amounts', [[['Bitte bis 30. April an', 55], amount('0461 123')]], []],
])('a list with lines around its cells gets from below these: %s', (_, below, expected) => {
  const rows: LineText[][] = [
    [['Datum', 55], ['Beleg', 155], amount('Betrag')],
    [['01.04.', 55], ['Diesel', 155], amount('210,00')],
    [['02.04.', 55], ['Saatgut', 155], amount('420,00')],
  ];
  // An empty list still takes its step of 15 points, so "Summe" lands at 644, 26 below the lowest
  // line at 670.
  const items = [...rows, ...below].flatMap((texts, index) => lineOf(704 - 15 * index, ...texts));
  const horizontal = [715, 700, 685, 670].map((at) => ({ at, from: 50, to: 350 }));
  const vertical = [50, 150, 250, 350].map((at) => ({ at, from: 670, to: 715 }));
  const rulings = { horizontal, vertical, width: 595, height: 842 };
  const tables = flowPageOf({ items, boldFonts: new Set(), rulings })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));
  expect(tables[0].slice(3)).toEqual(expected);
});

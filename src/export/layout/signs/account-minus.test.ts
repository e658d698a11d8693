/*
 * Checks that a minus or currency sign set far from its digits joins the right amount, or stays a
 * text of its own when the rows don't show that it belongs there. Each case gives its rows as
 * texts by their x, which become upright text items. withAccountMinus runs over them, and the
 * strings that remain are compared in order.
 */
import { expect, test } from 'vitest';
import { withAccountMinus } from './account-minus.ts';

const LETTER = 5;

/** Texts by where they begin, each letter five points wide. */
const rowsOfItems = (...rows: Record<number, string>[]) =>
  rows.flatMap((row, index) =>
    Object.entries(row).map(([x, str]) => ({
      ...{ str, width: LETTER * str.length, height: 10, fontName: 'f' },
      transform: [10, 0, 0, 10, Number(x), 700 - 15 * index],
      letterStops: Array.from({ length: str.length + 1 }, (_, at) => at / str.length),
    })),
  );

/**
 * Both amounts end at 240: 200 plus eight letters, and 205 plus seven. By that shared right edge,
 * the second row can vouch for the minus at 150 in the first.
 */
const COSTS: Record<number, string>[] = [
  { 50: 'Miete', 150: '-', 200: '850,00 €' },
  { 50: 'Zins', 205: '12,50 €' },
];

test.each<[string, Record<number, string>[], string[]]>([
  ['a minus at the edge of its cell', [{ 50: 'Konto', 150: 'Saldo' }, ...COSTS], ['-850,00 €', '12,50 €']],
  ['below a title', [{ 50: 'Kosten' }, ...COSTS], ['-850,00 €', '12,50 €']],
  [
    'read with the cell before',
    [
      { 50: '4711   -', 160: '850,00 €' },
      { 50: '4712', 165: '12,50 €' },
    ],
    ['4711', '-850,00 €', '4712', '12,50 €'],
  ],
  [
    'with the currency, also where that is read with the cell before',
    [
      { 50: '4711  -€', 180: '850,00' },
      { 50: '471200 €', 185: '12,50' },
      { 50: 'Zins', 80: '-€', 185: '30,00' },
    ],
    ['4711', '-€ 850,00', '471200', '€ 12,50', '-€ 30,00'],
  ],
  [
    'with the currency of the next cell behind it',
    [
      { 50: 'Soll', 150: 'Haben' },
      { 50: '-€', 100: '850,00  €', 180: '7,00' },
      { 55: '€', 105: '12,50', 152: '€', 180: '9,00' },
    ],
    ['-€ 850,00', '7,00', '12,50', '9,00'],
  ],
  [
    'a number of an account close to the next cell',
    [
      { 50: 'Konto', 75: 'Saldo' },
      { 50: '4711 -', 160: '850,00' },
      { 54: '4712', 165: '12,50' },
    ],
    ['4711', '-850,00', '4712', '12,50'],
  ],
  [
    'a column without a value',
    [{ 50: 'Artikel', 145: 'Rabatt', 205: 'Preis' }, ...COSTS],
    ['-', '850,00 €', '12,50 €'],
  ],
  [
    'a column with other values',
    [...COSTS, { 50: 'Netz', 145: '5 %', 205: '30,00 €' }],
    ['-', '850,00 €', '12,50 €', '5 %', '30,00 €'],
  ],
  ['nothing to tell by', COSTS.slice(0, 1), ['-', '850,00 €']],
])('%s', (_, rows, expected) => {
  const texts = withAccountMinus(rowsOfItems(...rows)).map(({ str }) => str);
  // Names and lone currency signs drop out here, so a case lists only texts with a digit or a
  // hyphen.
  expect(texts.filter((text) => /[-\d]/.test(text))).toEqual(expected);
});

test('the amount begins with its minus, and ends where it did', () => {
  const [, { transform, width }] = withAccountMinus(rowsOfItems(...COSTS));
  // The start moves left by the five points of the minus, from 200 to 195, and the width grows to
  // 45, which still ends at 240.
  expect([transform[4], transform[4] + width]).toEqual([195, 240]);
});

import { expect, test } from 'vitest';
import { parseCellValue } from './cell-value.ts';
import { withRedMinus } from './red-minus.ts';

/** The numbers of a table whose red ones end with "r", and how many of these may or may not be minus. */
function read(rows: string[][], isOfBothSigns = false) {
  const values = rows.map((row) => row.map((text) => parseCellValue(text.replace(/r$/, ''))));
  const isRed = (row: number, column: number) => /\dr$/.test(rows[row][column]);
  const { values: signed, unclear } = withRedMinus(values, isRed, isOfBothSigns);
  const numbers = signed.map((row) =>
    row.flatMap((value) => (typeof value === 'object' && 'n' in value ? value.n : [])),
  );
  return { numbers: numbers.filter(({ length }) => length > 0), unclear: unclear.length };
}

test.each([
  [
    'a total',
    [
      ['Erlöse', '500,00'],
      ['Miete', '120,50r'],
      ['Rest', '379,50'],
    ],
    [[500], [-120.5], [379.5]],
  ],
  [
    'a total of what is due',
    [
      ['Meier', '500,00'],
      ['Otto', '120,50r'],
      ['Offen', '620,50'],
    ],
    [[500], [120.5], [620.5]],
  ],
  [
    'a balance',
    [
      ['', '20,00r', '80,00'],
      ['', '95,00r', '15,00r'],
      ['', '40,00', '25,00'],
    ],
    [
      [-20, 80],
      [-95, -15],
      [40, 25],
    ],
  ],
  [
    'a difference',
    [
      ['Lager', '500', '450', '50r'],
      ['Büro', '300', '320', '20'],
    ],
    [
      [500, 450, -50],
      [300, 320, 20],
    ],
  ],
  [
    'a written minus',
    [
      ['Lager', '-50r'],
      ['Büro', '20r'],
      ['Hof', '30'],
    ],
    [[-50], [20], [30]],
  ],
  [
    'a column that is red as a whole',
    [
      ['Lager', '50r'],
      ['Büro', '20r'],
    ],
    [[50], [20]],
  ],
  [
    'its name',
    [
      ['', 'Abweichung'],
      ['Lager', '50r'],
      ['Büro', '20'],
    ],
    [[-50], [20]],
  ],
])('%s tells what red numbers count as', (_, rows, numbers) => {
  expect(read(rows)).toEqual({ numbers, unclear: 0 });
});

test('red numbers stay as they are where nothing tells, but not in a list of what comes and goes', () => {
  const rows = [
    ['Spaten', '24,90r'],
    ['Eimer', '6,50'],
  ];
  expect(read(rows)).toEqual({ numbers: [[24.9], [6.5]], unclear: 1 });
  expect(read(rows, true)).toEqual({ numbers: [[-24.9], [6.5]], unclear: 0 });
});

test('beside black numbers with a written minus, red ones without may be minus too', () => {
  const rows = [
    ['Miete', '-850,00'],
    ['Strom', '64,20r'],
    ['Gehalt', '2.400,00'],
  ];
  expect(read(rows)).toEqual({ numbers: [[-850], [64.2], [2400]], unclear: 1 });
});

import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

type Line = [at: number, from: number, to: number];
type Row = [y: number, ...LineText[]];

const tableOf = (rows: Row[], horizontal: Line[] = [], vertical: Line[] = []) => {
  const [across, down] = [horizontal, vertical].map((lines) => lines.map(([at, from, to]) => ({ at, from, to })));
  const [table] = flowPageOf({
    items: rows.flatMap(([y, ...texts]) => lineOf(y, ...texts)),
    boldFonts: new Set(),
    rulings: { horizontal: across, vertical: down, width: 595, height: 842 },
  })
    .flat()
    .flatMap((part) => ('kind' in part ? [part] : []));
  return { rows: table?.rows.map((row) => row.join('|')), merged: table?.merged };
};

/** The name of each group stands beside the middle of its two rows. */
const GROUPS: Row[] = [
  [660, ['männlich', 120], ['62.706', 200], ['48.797', 260]],
  [653, ['Stadt', 50]],
  [646, ['weiblich', 120], ['40.878', 200], ['61.629', 260]],
  [632, ['männlich', 120], ['63.614', 200], ['84.988', 260]],
  [625, ['Umland', 50]],
  [618, ['weiblich', 120], ['16.875', 200], ['49.720', 260]],
];
const NAMES: Row = [680, ['Gebiet', 50], ['Geschlecht', 120], ['Jung', 200], ['Alt', 260]];
const OF_GROUPS = [
  'Stadt|männlich|62.706|48.797',
  '|weiblich|40.878|61.629',
  'Umland|männlich|63.614|84.988',
  '|weiblich|16.875|49.720',
];

test('a name beside two rows names both, also where borders part only the groups', () => {
  const plain = tableOf([NAMES, ...GROUPS]);
  expect(plain.rows.slice(1)).toEqual(OF_GROUPS);
  expect(plain.merged).toContainEqual({ row: 1, column: 0, rows: 2, columns: 1 });

  const across = [694, 673, 642, 611].map((at): Line => [at, 45, 310]);
  const down = [45, 115, 195, 255, 310].map((at): Line => [at, 611, 694]);
  expect(tableOf([NAMES, ...GROUPS], across, down).rows.slice(1)).toEqual(OF_GROUPS);
});

test('names at the left of wide cells belong to the numbers at their right, with a row that counts the columns', () => {
  const numbers = (y: number, name: string, ...texts: string[]): Row => [
    y,
    [name, 50],
    ...texts.map((text, index): LineText => [text, 240 + 100 * index - 5 * text.length]),
  ];
  const { rows } = tableOf([
    [700, ['Land', 50], ['Betriebe', 150], ['Personen', 250], ['Umsatz', 350]],
    [688, ['1', 150], ['2', 250], ['3', 350]],
    numbers(672, 'Bayern', '7 043', '449 751', '74 187'),
    numbers(660, 'Berlin', '2 901', '770 864', '20 503'),
    numbers(648, 'Bremen', '482', '241 185', '34 669'),
    numbers(636, 'Hessen', '6 972', '768 810', '95 373'),
  ]);
  expect(rows.slice(0, 3)).toEqual(['Land|Betriebe|Personen|Umsatz', '|1|2|3', 'Bayern|7 043|449 751|74 187']);
});

test('a numbered name in the middle names the rows below it', () => {
  const row = (y: number, name: string, ...hours: string[]): Row => [
    y,
    [name, 50],
    ...hours.map((text, index): LineText => [text, 162 + 40 * index]),
  ];
  const { rows, merged } = tableOf([
    [700, ['Modul', 50], ['V', 162], ['Ü', 202], ['LP', 242]],
    [688, ['1. Semester', 137]],
    row(676, 'Analysis I', '2', '1', '8'),
    row(664, 'Werkstoffe', '4', '1', '6'),
    [652, ['2. Semester', 137]],
    row(640, 'Analysis II', '2', '2', '5'),
    row(628, 'Mechanik', '2', '2', '5'),
  ]);
  expect(rows.slice(0, 3)).toEqual(['Modul|V|Ü|LP', '1. Semester|||', 'Analysis I|2|1|8']);
  expect(merged).toContainEqual({ row: 1, column: 0, rows: 1, columns: 4 });
});

test('the first coefficient of a model with stars and its name are no header', () => {
  const { rows } = tableOf([
    [700, ['(1)', 212], ['(2)', 282]],
    [680, ['Age', 50], ['−0.308∗', 200], ['1.608∗∗', 270]],
    [668, ['(0.135)', 200], ['(0.253)', 270]],
    [656, ['Female', 50], ['1.418∗∗∗', 200], ['1.234∗', 270]],
    [644, ['(0.113)', 200], ['(0.078)', 270]],
  ]);
  expect(rows).toContain('Age|−0.308∗|1.608∗∗');
});

test('the number of a polling district stays with its name below a heading over both', () => {
  const names = ['Rathaus', 'Schule', 'Feuerwehr', 'Kita', 'Turnhalle'];
  const { rows } = tableOf([
    [700, ['Wahlbezirk', 50], ['Stimmen', 200], ['Anteil', 280]],
    ...names.map(
      (name, index): Row => [
        688 - 12 * index,
        [`0${index + 1} ${name}`, 50],
        [`${index + 2}11`, 220],
        [`${index + 4},2`, 295],
      ],
    ),
  ]);
  expect(rows[1]).toBe('01 Rathaus|211|4,2');
});

/*
 * Checks headers of two or more levels: which columns a higher name covers, and in which row a
 * name without others below it begins. Rows of texts at given places pass through `flowPageOf` as
 * a page without any drawn lines, so that only the positions of the texts can decide. Numbers are
 * placed by their right end and names mostly by their left, as the middle of a name against its
 * columns is what several of these cases turn on.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

/**
 * Gives `undefined` where no table is found, so that the comparison fails instead of the access to
 * its rows.
 */
const tableOf = (...rows: [y: number, ...LineText[]][]) => {
  const [table] = flowPageOf({
    items: rows.flatMap(([y, ...texts]) => lineOf(y, ...texts)),
    boldFonts: new Set(),
    rulings: { horizontal: [], vertical: [], width: 595, height: 842 },
  })
    .flat()
    .flatMap((part) => ('kind' in part ? [part] : []));
  return table?.rows.map((row) => row.join('|'));
};

/** Ends at the right, as numbers do. */
const before = (right: number, text: string): LineText => [text, right - 5 * text.length];
/**
 * Needs an end for each text: "1,575" with the end 190 begins at 165, at five units a character.
 */
const numbers = (y: number, name: string, ends: readonly number[], ...texts: string[]): [number, ...LineText[]] => [
  y,
  [name, 50],
  ...texts.map((text, index) => before(ends[index], text)),
];

test('the names of one line stay in one row, above those of a part, and the mark of a footnote with its name', () => {
  const ends = [190, 250, 310, 370];
  const rows = tableOf(
    [736, ['District', 50], ['Live births 1)', 230]],
    [724, ['total', 155], ['of which', 235], ['rate', 342]],
    [712, ['male', 217], ['female', 272]],
    numbers(700, 'Kent', ends, '1,575', '786', '2,557', '6.8'),
    numbers(688, 'Essex', ends, '5,627', '798', '2,300', '13.8'),
    numbers(676, 'Dorset', ends, '1,986', '355', '1,676', '13.0'),
  );
  // "total" and "rate" have nothing below them but begin beside "of which", not in the lowest row.
  // In `readHeader` that is height 0 with top 1, and of three rows this gives row 3 - 1 - 1 = 1.
  expect(rows?.slice(0, 4)).toEqual([
    'District|Live births 1)|||',
    '|total|of which||rate',
    '||male|female|',
    'Kent|1,575|786|2,557|6.8',
  ]);
});

// The middle cannot decide here: "of which" has its own at 262, while that of "male" and "female"
// is (222 + 310) / 2 = 266 and that from "total" to the end of "foreign" is (160 + 370) / 2 = 265.
test('a part of a total stands above its own columns, though it is in the middle of the total and the column behind too', () => {
  const ends = [190, 250, 310, 370];
  const rows = tableOf(
    [712, ['of which', 242]],
    [700, ['District', 50], ['total', 160], ['male', 222], ['female', 277], ['foreign', 335]],
    numbers(688, 'Kent', ends, '1,575', '786', '2,557', '604'),
    numbers(676, 'Essex', ends, '5,627', '798', '2,300', '418'),
    numbers(664, 'Dorset', ends, '1,986', '355', '1,676', '176'),
  );
  expect(rows?.slice(0, 2)).toEqual(['District|total|of which||foreign', '||male|female|']);
});

// "Bezeichnung" at 711 lies between two lines of names, at 716 and 706, and belongs to the upper
// one. "März 2024" ends at 240 like the column of "%", but names three columns; "Leistung" goes on
// with the "%" above it.
test('a month with its year stays above all its columns, beside the name of the rows between the lines', () => {
  const ends = [180, 240, 300, 370, 430, 490];
  const rows = tableOf(
    [716, before(240, 'März 2024'), ['Januar bis März 2024', 352]],
    [711, ['Bezeichnung', 50]],
    [706, ...['EUR', '%', 'Kosten', 'EUR', '%', 'Kosten'].map((text, index) => before(ends[index], text))],
    [696, before(240, 'Leistung'), before(430, 'Leistung')],
    numbers(684, 'Umsatz', ends, '174,06', '80,40', '12,10', '297,95', '32,81', '10,20'),
    numbers(672, 'Material', ends, '543,33', '27,57', '19,20', '87,12', '45,64', '53,33'),
    numbers(660, 'Miete', ends, '106,83', '88,94', '34,69', '94,01', '28,62', '58,92'),
  );
  expect(rows?.slice(0, 3)).toEqual([
    'Bezeichnung|März 2024|||Januar bis März 2024||',
    '|EUR|% Leistung|Kosten|EUR|% Leistung|Kosten',
    'Umsatz|174,06|80,40|12,10|297,95|32,81|10,20',
  ]);
});

// The unit reaches from 274 to 319, so it stands over the column of 2020 alone, but its middle,
// 296.5, is near that of all five, (155 + 440) / 2 = 297.5. It is therefore expected in the first
// of them, with the others empty.
test('what all years are counted in belongs to all of them, also beside the name of the rows', () => {
  const ends = [200, 260, 320, 380, 440];
  const rows = tableOf(
    [712, ...['2018', '2019', '2020', '2021', '2022'].map((year, index) => before(ends[index], year))],
    [700, ['Steuer', 50], ['1 000 EUR', 274]],
    numbers(688, 'Biersteuer', ends, '2.360.558', '27.787', '6.217.335', '18.779', '9.840'),
    numbers(676, 'Umsatzsteuer', ends, '4.646', '5.876.553', '919', '66.504', '8.432'),
    numbers(664, 'Lohnsteuer', ends, '9.132', '112.993', '609.232', '51.346', '1.096.178'),
  );
  expect(rows?.slice(0, 3)).toEqual([
    'Steuer|2018|2019|2020|2021|2022',
    '|1 000 EUR||||',
    'Biersteuer|2.360.558|27.787|6.217.335|18.779|9.840',
  ]);
});

// Values with a unit, as "6,8 kW", contain letters, and must not be taken for a second line of
// names.
test('a first row of measured values is none of the names above it', () => {
  const rows = tableOf(
    [700, ['Modell', 50], ['WP 8', 200], ['WP 12', 300]],
    [688, ['Heizleistung', 50], ['6,8 kW', 200], ['10,4 kW', 300]],
    [676, ['Leistungszahl', 50], ['4,1', 200], ['3,9', 300]],
    [664, ['Gewicht', 50], ['128 kg', 200], ['172 kg', 300]],
  );
  expect(rows?.slice(0, 2)).toEqual(['Modell|WP 8|WP 12', 'Heizleistung|6,8 kW|10,4 kW']);
});

// Seven characters take 35 units and the ends are 38 apart, which leaves 3 between the names, no
// more than a blank between words. The line is also 24 above the numbers, twice the distance
// between their rows.
test('names that stand as close as words come with the table below them', () => {
  const ends = [150, 188, 226, 264];
  const rows = tableOf(
    [716, ...['Q3 2023', 'Q3 2022', '9M 2023', '9M 2022'].map((name, index) => before(ends[index], name))],
    numbers(692, 'Umsatz', ends, '289,1', '492,4', '206,5', '280,0'),
    numbers(680, 'EBITDA', ends, '452,9', '416,2', '85,9', '153,5'),
    numbers(668, 'EBIT', ends, '405,7', '381,4', '361,1', '17,9'),
  );
  // The empty cell in front shows that the column of "Umsatz" has no name and that the four others
  // did not move into it.
  expect(rows?.[0]).toBe('|Q3 2023|Q3 2022|9M 2023|9M 2022');
});

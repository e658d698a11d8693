/*
 * Checks how tables on the same lines of a page are told apart. Most tests build text items by
 * height and left edge, run them through flowPageOf and compare the rows of the resulting tables;
 * one hands a finished table straight to partRepeated. The signs that part the tables differ from
 * test to test: uneven rows, repeated names, room, or prices below headings.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../flow-page.ts';
import { partRepeated } from './beside-tables.ts';
import { lineOf } from './text-line-fixture.ts';

/**
 * Text that ends up outside a table appears as a plain string among the row arrays, so a lost line
 * fails the comparison too.
 */
const tablesOf = (items: PageTextItem[]) =>
  flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .map((part) => ('kind' in part ? part.rows : part.pieces.map(({ text }) => text).join(' ')));

// Counted as in partUneven at the gap before Work, four rows have a name with values on the left
// and three on the right, but just the one at 652 has both. One is no more than half of three, so
// the sides count as uneven.
test('tables beside each other keep their values in their own rows, also where these are at different distances', () => {
  const items = [
    ...lineOf(700, ['Region', 50], ['Cases', 100], ['Rate', 140], ['Work', 220], ['Cases', 290], ['Rate', 330]),
    ...lineOf(688, ['North', 50], ['3,610', 100], ['81.0', 140]),
    ...lineOf(684, ['Managers', 220], ['4,103', 290], ['15.7', 330]),
    ...lineOf(676, ['East', 50], ['9,909', 100], ['55.5', 140]),
    ...lineOf(668, ['Clerks', 220], ['2,631', 290], ['26.8', 330]),
    ...lineOf(664, ['South', 50], ['1,448', 100], ['32.6', 140]),
    ...lineOf(652, ['West', 50], ['9,719', 100], ['38.8', 140], ['Drivers', 220], ['3,194', 290], ['72.4', 330]),
  ];
  // The lines at 700 and 652 are shared, so each has to be cut in two: either table gets its own
  // names and its own last row from them.
  expect(tablesOf(items)).toEqual([
    [
      ['Region', 'Cases', 'Rate'],
      ['North', '3,610', '81.0'],
      ['East', '9,909', '55.5'],
      ['South', '1,448', '32.6'],
      ['West', '9,719', '38.8'],
    ],
    [
      ['Work', 'Cases', 'Rate'],
      ['Managers', '4,103', '15.7'],
      ['Clerks', '2,631', '26.8'],
      ['Drivers', '3,194', '72.4'],
    ],
  ]);
});

// Unknown stands alone on the last line. By the rules of findFurtherTables, the repeated No.
// together with an empty end below the first table parts them without regard to the room between.
// The empty cells must then go from the first two tables.
test('three tables on the same lines are three', () => {
  const items = [
    ...lineOf(700, ['Age', 50], ['No.', 90], ['Sex', 170], ['No.', 220], ['Home', 300], ['No.', 350]),
    ...lineOf(688, ['Young', 50], ['998', 90], ['Female', 170], ['283', 220], ['Urban', 300], ['401', 350]),
    ...lineOf(676, ['Old', 50], ['507', 90], ['Male', 170], ['504', 220], ['Rural', 300], ['264', 350]),
    ...lineOf(664, ['Unknown', 300], ['804', 350]),
  ];
  expect(tablesOf(items)).toEqual([
    [
      ['Age', 'No.'],
      ['Young', '998'],
      ['Old', '507'],
    ],
    [
      ['Sex', 'No.'],
      ['Female', '283'],
      ['Male', '504'],
    ],
    [
      ['Home', 'No.'],
      ['Urban', '401'],
      ['Rural', '264'],
      ['Unknown', '804'],
    ],
  ]);
});

// Two rows below the names are the fewest that work: partAtNames wants more than one filled cell
// in the first column of each half, else the table stays whole.
test('tables with the same columns beside each other are two, each below its title', () => {
  const rows = [
    ['Arrivals', '', '', 'Departures', '', ''],
    ['Rank', 'City', 'Visitors', 'Rank', 'City', 'Visitors'],
    ['1', 'Lisbon', '452,645', '1', 'Madrid', '733,900'],
    ['2', 'Porto', '604,648', '2', 'Palma', '876,629'],
  ];
  // Two titles of three columns cover all six, which partRepeated requires before it takes the top
  // row off and gives each part its own title back.
  const merged = [0, 3].map((column) => ({ row: 0, column, rows: 1, columns: 3 }));
  const tables = partRepeated({ kind: 'table', rows, headerRows: 2, merged });
  expect(tables.map((table) => table.rows)).toEqual([
    rows.map((row) => row.slice(0, 3)),
    rows.map((row) => row.slice(3)),
  ]);
  // Merged cells count columns from the start of their own table, so the second title moves from
  // column 3 to column 0.
  expect(tables.map((table) => table.merged)).toEqual([[merged[0]], [merged[0]]]);
});

// The titles start at 47 and 247, three units left of Nr., which readTitles accepts while the
// distance is less than the text size. The numbers below are set in further, at 60 and 260.
test('the titles of two tables with the same columns begin at their left edges', () => {
  const items = [
    ...lineOf(712, ['Vorspeisen', 47], ['Hauptgerichte', 247]),
    ...lineOf(700, ['Nr.', 50], ['Speise', 85], ['Preis', 170], ['Nr.', 250], ['Speise', 285], ['Preis', 370]),
    ...lineOf(688, ['1', 60], ['Salat', 85], ['4,20', 175], ['1', 260], ['Forelle', 285], ['18,40', 370]),
    ...lineOf(676, ['2', 60], ['Suppe', 85], ['3,90', 175], ['2', 260], ['Risotto', 285], ['13,90', 370]),
    ...lineOf(664, ['3', 60], ['Brot', 85], ['2,10', 175], ['3', 260], ['Braten', 285], ['17,20', 370]),
  ];
  expect(tablesOf(items).map((rows) => rows.slice(0, 3))).toEqual([
    [
      ['Vorspeisen', '', ''],
      ['Nr.', 'Speise', 'Preis'],
      ['1', 'Salat', '4,20'],
    ],
    [
      ['Hauptgerichte', '', ''],
      ['Nr.', 'Speise', 'Preis'],
      ['1', 'Forelle', '18,40'],
    ],
  ]);
});

// The names above the values differ, no row is missing and there are no rulings, so room has to
// part these tables. Left edges are 110 apart from one table to the next, but 50 or 60 within one.
test('tables beside each other are several, also where classes of ages name the rows of one', () => {
  const rowOf = (y: number, ...texts: string[]) =>
    lineOf(y, ...texts.map((text, index): [string, number] => [text, [50, 110, 220, 280, 390, 440][index]]));
  const items = [
    ...rowOf(700, 'Sector', 'Jobs', 'Region', 'Share', 'Age', 'Persons'),
    ...rowOf(688, 'Trade', '747.3', 'North', '423.5', '15–24', '340.0'),
    ...rowOf(676, 'Health', '208.6', 'South', '982.5', '25–34', '637.2'),
    ...rowOf(664, 'Finance', '358.6', 'East', '464.1', '35–44', '265.7'),
    ...rowOf(652, 'Other', '276.8', 'West', '513.8', '45–54', '368.8'),
  ];
  const tables = tablesOf(items);
  // Ages such as 15–24 hold no letters. Unless they pass as classes, column 4 is no start of a
  // table and Age gets no table of its own.
  expect(tables.map(([names]) => names)).toEqual([
    ['Sector', 'Jobs'],
    ['Region', 'Share'],
    ['Age', 'Persons'],
  ]);
});

// Room would mislead here: a name and its price begin 180 apart, a price and the next name 70.
// What counts is four columns in pairs, headings above the names alone, and prices in every second
// column.
test('price lists beside each other are two, each below its heading, however wide their columns are', () => {
  const items = [
    ...lineOf(700, ['Heißes', 50], ['Kuchen', 300]),
    ...lineOf(688, ['Kaffee', 50], ['2,60 €', 230], ['Apfelkuchen', 300], ['3,50 €', 480]),
    ...lineOf(676, ['Cappuccino', 50], ['3,40 €', 230], ['Käsetorte', 300], ['4,10 €', 480]),
    ...lineOf(664, ['Tee', 50], ['4,20 €', 230], ['Waffel', 300], ['5,90 €', 480]),
  ];
  expect(tablesOf(items).map(([names]) => names)).toEqual([
    ['Heißes', ''],
    ['Kuchen', ''],
  ]);
});

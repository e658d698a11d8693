/*
 * Checks how flowPageOf finds tables on a page without ruling lines, where the position, size and
 * font of the text are the only clues. Each test sets text at chosen baselines and left edges
 * through lineOf, runs the page through flowPageOf, and compares the rows of the tables found with
 * the expected cells. Cases that must give a table stand next to look-alikes that must not, so the
 * distances between lines carry the meaning: moving a coordinate can change what a test proves.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/**
 * Shared by all tests. The width matters where text is centred: the middle of the page is at
 * 297.5.
 */
const RULINGS = { horizontal: [], vertical: [], width: 595, height: 842 };

/**
 * Flattens the stretches of a page into a list of tables, each given as its rows. Parts without a
 * `kind` are dropped, so a comparison fixes the number of tables and their cells, but not where
 * the remaining text went.
 */
const tablesOf = (items: ReturnType<typeof lineOf>) =>
  flowPageOf({ items, rulings: RULINGS, boldFonts: new Set() }).flatMap((stretch) =>
    stretch.flatMap((part) => ('kind' in part ? [part.rows] : [])),
  );

/**
 * Sets rows 14 apart going down, since y grows upwards: with top 700 the baselines are 700, 686,
 * 672 and so on. `lefts` needs an entry for each cell of the longest row.
 */
const linesOf = (rows: readonly (readonly string[])[], lefts: readonly number[], top: number) =>
  rows.flatMap((row, index) => lineOf(top - 14 * index, ...row.map((text, at): LineText => [text, lefts[at]])));

const PEOPLE = [
  ['Name', 'Straße', 'Ort'],
  ['Paul Schneider', 'Gartenweg 117', 'Husum'],
  ['Ida Haas', 'Hafenstraße 5', 'Kiel'],
  ['Uta Lind', 'Am Markt 3', 'Plön'],
];
const PLACES = [
  ['Ort', 'Leitung'],
  ['Husum', 'Ida Haas'],
  ['Kiel', 'Uta Lind'],
  ['Plön', 'Jens Meier'],
];

test('two tables of texts with only a title between them stay two, also where a name touches the next column', () => {
  // PEOPLE ends at 658, so the title at 634 has 24 above it and 20 below, both more than the row
  // step of 14.
  const items = [
    ...linesOf(PEOPLE, [50, 123, 240], 700),
    ...lineOf(634, ['Standorte', 50]),
    ...linesOf(PLACES, [50, 170], 614),
  ];
  expect(tablesOf(items)).toEqual([PEOPLE, PLACES]);
});

test('details in smaller type below the names of a price list belong to these', () => {
  // Keeps only the baseline of each item. Size 8 and the factor 0.8 go together, so the width
  // shrinks along with the type.
  const small = (items: ReturnType<typeof lineOf>) =>
    items.map((item) => ({
      ...item,
      transform: [8, 0, 0, 8, 50, item.transform[5]],
      width: 0.8 * item.width,
      height: 8,
    }));
  const dishes = [
    ['Kürbissuppe', 'mit Kernöl', '6,80 €'],
    ['Rehragout', 'mit Klößen', '21,50 €'],
    ['Forelle', 'mit Kartoffeln', '19,80 €'],
  ];
  // A detail is 12 below its own name but 18 above the next one, for example 688 between 700 and
  // 670. The price moves left by 5 for each character, which lines up the right edges at 300.
  const items = dishes.flatMap(([name, detail, price], index) => [
    ...lineOf(700 - 30 * index, [name, 50], [price, 300 - 5 * price.length]),
    ...small(lineOf(688 - 30 * index, [detail, 50])),
  ]);
  expect(tablesOf(items)).toEqual([dishes.map(([name, detail, price]) => [`${name} ${detail}`, price])]);
});

test('a subheading with room above it parts no table', () => {
  const more = [
    ['Jens Meier', 'Deichweg 8', 'Kiel'],
    ['Eva Li', 'Am Hof 2', 'Husum'],
    ['Max Weber', 'Bergstraße 9', 'Plön'],
  ];
  // The subheading has 22 above it but just the usual 14 below, so it stays in the table as a row
  // with two empty cells.
  const items = [
    ...linesOf(PEOPLE, [50, 130, 240], 700),
    ...lineOf(636, ['Gäste', 50]),
    ...linesOf(more, [50, 130, 240], 622),
  ];
  expect(tablesOf(items)).toEqual([[...PEOPLE, ['Gäste', '', ''], ...more]]);
});

test('a formula with its number is no table, a small one with errors in brackets is', () => {
  // The pieces of the formula lie on five baselines within 28 units, with gaps that could pass for
  // columns.
  const formula = [
    ...lineOf(704, ['n', 300]),
    ...lineOf(698, ['∞', 210]),
    ...lineOf(690, ['∫', 200], ['2', 240], ['√π', 265], ['∑ x ≤ 1', 300]),
    ...lineOf(684, ['e dx =', 215], ['(1.1)', 450]),
    ...lineOf(676, ['0', 205], ['2', 270], ['i=1', 300]),
  ];
  const estimates = [
    ['Größe', 'Wert', 'Fehler'],
    ['Miete', '1.312', '(0.086)'],
    ['N = 12', '0.358', '(0.421)'],
  ];
  expect(tablesOf([...formula, ...linesOf(estimates, [50, 170, 260], 600)])).toEqual([estimates]);
});

test('the line above the names of all columns, with the number and the day of a sheet, is none of their rows', () => {
  const rows = [
    ['Datum', 'Beleg', 'Text', 'Soll', 'Haben'],
    ['01.11.', '260', 'Miete', '801,09', ''],
    ['02.11.', '261', 'Strom', '', '529,30'],
    ['03.11.', '262', 'Wasser', '724,39', ''],
    ['04.11.', '263', 'Löhne', '269,61', ''],
  ];
  // The line at 724 starts at 50, 140 and 245, which mostly misses the column edges. Empty cells
  // produce no item at all, so 529,30 can reach the last column only by its position at 400.
  const items = [
    ...lineOf(724, ['Konto 1200 Bank', 50], ['Mandant 20417/2026', 140], ['Blatt 1', 245]),
    ...rows.flatMap((row, index) =>
      lineOf(
        700 - 14 * index,
        ...row.flatMap((text, at): LineText[] => (text ? [[text, [50, 95, 180, 320, 400][at]]] : [])),
      ),
    ),
  ];
  expect(tablesOf(items)).toEqual([rows]);
});

test('cells of two lines are one row with those of one line that are centred beside them', () => {
  // Two-line cells lie 13 apart and the one-line cells halfway between: 668 and 655 around 661.5.
  // The next row begins 16 below, at 639.
  const items = [
    ...lineOf(700, ['Zeit', 50], ['Thema', 100], ['Leitung', 240], ['Raum', 340]),
    ...lineOf(684, ['9.00–9.45', 50], ['Begrüßung', 100], ['Luc Martin', 240], ['A 101', 340]),
    ...lineOf(668, ['10.00–', 50], ['Dr. Anna Berg,', 240]),
    ...lineOf(661.5, ['Digitale Rechnungen', 100], ['A 102', 340]),
    ...lineOf(655, ['10.45', 50], ['Universität', 240]),
    ...lineOf(639, ['11.00–', 50], ['Petra Novak,', 240]),
    ...lineOf(632.5, ['Aussprache', 100], ['A 101', 340]),
    ...lineOf(626, ['11.45', 50], ['Ministerium', 240]),
    ...lineOf(610, ['12.00–', 50], ['Ines Wagner,', 240]),
    ...lineOf(603.5, ['Mittagessen', 100]),
    ...lineOf(597, ['13.00', 50], ['Verwaltung', 240]),
  ];
  // The heading and the first one-line row are skipped. Times join without a space after the dash,
  // other lines with one, and the missing room becomes an empty cell.
  expect(tablesOf(items)[0].slice(2)).toEqual([
    ['10.00–10.45', 'Digitale Rechnungen', 'Dr. Anna Berg, Universität', 'A 102'],
    ['11.00–11.45', 'Aussprache', 'Petra Novak, Ministerium', 'A 101'],
    ['12.00–13.00', 'Mittagessen', 'Ines Wagner, Verwaltung', ''],
  ]);
});

test('the lines to sign on below a table are none of its rows', () => {
  const rows = [
    ['ab', 'Grundmiete', 'Erhöhung'],
    ['01.01.2028', '740,00 €', '20,00 €'],
    ['01.01.2029', '760,00 €', '20,00 €'],
  ];
  // The line with the place follows at 658, exactly one row step below 672, so distance alone
  // cannot part it from the table. The signature lines even start at the column edges 50 and 200.
  const items = [
    ...linesOf(rows, [50, 120, 200], 700),
    ...lineOf(658, ['Flensburg, den ______________', 50]),
    ...lineOf(640, ['__________________', 50], ['__________________', 200]),
    ...lineOf(628, ['Vermieter', 50], ['Mieter', 200]),
  ];
  expect(tablesOf(items)).toEqual([rows]);
});

test('the name of a sheet in the middle of the page is none of its columns, also where one of these takes two lines', () => {
  const names = ['Posten', 'Januar', 'Februar', 'März', 'April', 'me'];
  const rows = ['Miete', 'Strom', 'Auto'].map((name) => [name, '960,00', '95,00', '430,10', '180,20', '832,10']);
  const lefts = [58, 120, 190, 260, 320, 400];
  // The sheet name at 277.5 lies between the columns at 260 and 320. The last heading is split
  // over 755 and 743, and its two halves must join without the hyphen.
  const items = [
    ...lineOf(775, ['Tabelle1', 277.5]),
    ...lineOf(755, ['Sum-', 400]),
    ...lineOf(743, ...names.map((text, at): LineText => [text, lefts[at]])),
    ...linesOf(rows, lefts, 730),
  ];
  expect(tablesOf(items)).toEqual([[[...names.slice(0, -1), 'Summe'], ...rows]]);
});

test('bold names far below a table begin another one, also where they stand below its columns', () => {
  const bold = (items: ReturnType<typeof lineOf>) => items.map((item) => ({ ...item, fontName: 'bold' }));
  // Both tables share the left edges of their headings. What sets them apart is the bold type and
  // the gap of 35 from 674 to 639, against a step of 13 between rows.
  const items = [
    ...bold(lineOf(700, ['Staff', 50], ['Posts', 200], ['Open', 270])),
    ...lineOf(687, ['Senior', 50], ['72', 215], ['13', 280]),
    ...lineOf(674, ['Junior', 50], ['69', 215], ['18', 280]),
    ...bold(lineOf(639, ['Costs', 50], ['Euros', 200], ['Part', 270])),
    ...lineOf(626, ['Salaries', 50], ['256', 210], ['1.1', 275]),
    ...lineOf(613, ['Buildings', 50], ['418', 210], ['2.6', 275]),
  ];
  // Calls flowPageOf directly because tablesOf passes no bold fonts; the name in the set must
  // match the fontName given to the items.
  const tables = flowPageOf({ items, rulings: RULINGS, boldFonts: new Set(['bold']) })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows.length] : []));
  expect(tables).toEqual([3, 3]);
});

test('short lines of a list between two texts side by side and a table are no name of its row', () => {
  // The first line uses the same left edges, 50 and 400, as the table, and the list between them
  // fills just the left one. The table starts 28 below the list, whose lines are 13 apart.
  const items = [
    ...lineOf(700, ['Angebot für Frau Weiß', 50], ['Köln, im März', 400]),
    ...['Küche streichen', 'Bad und Flur', 'Keller', 'Material nach Wahl der Kundin', 'Leitern vom Haus'].flatMap(
      (text, index) => lineOf(687 - 13 * index, [text, 50]),
    ),
    ...lineOf(607, ['Posten', 50], ['Betrag', 400]),
    ...lineOf(594, ['Farbe', 50], ['450,00', 400]),
    ...lineOf(581, ['Arbeit', 50], ['1.250,00', 400]),
  ];
  const parts = flowPageOf({ items, rulings: RULINGS, boldFonts: new Set() }).flat();
  expect(parts.flatMap((part) => ('kind' in part ? [part.rows] : []))).toEqual([
    [
      ['Posten', 'Betrag'],
      ['Farbe', '450,00'],
      ['Arbeit', '1.250,00'],
    ],
  ]);
});

test('a form that is only filled in part keeps the rows without an entry', () => {
  const rows = [
    ['Name', 'Anna Groß'],
    ['Straße'],
    ['Wohnort'],
    ['Telefon'],
    ['Einkommen im Monat'],
    ['Miete', '650,50'],
  ];
  // Rows without an entry give a single item at 60, yet they must neither end the table nor split
  // it, and come back with an empty second cell.
  const items = rows.flatMap((row, index) =>
    lineOf(700 - 30 * index, ...row.map((text, at): LineText => [text, [60, 252][at]])),
  );
  expect(tablesOf(items)).toEqual([rows.map(([label, entry = '']) => [label, entry])]);
});

test('rows of numbers have the names of their columns, though these stand close to each other', () => {
  const ROWS = [
    ['Age group', 'Proportion'],
    ['20–29', '0.2870'],
    ['30–39', '0.2450'],
    ['40–49', '0.1700'],
    ['60+', '0.1720'],
  ];
  const [names, ...numbers] = ROWS;
  // The second name starts at 102, 20 to the left of its numbers at 122, so the heading has a
  // narrower gap than the rows it belongs to.
  const items = [...linesOf([names], [50, 102], 714), ...linesOf(numbers, [50, 122], 700)];
  expect(tablesOf(items)).toEqual([ROWS]);
});

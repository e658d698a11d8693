/*
 * Checks on whole pages that names standing for several columns or rows end up in the right cells
 * of a table. Texts are placed by hand at a height and a left edge, go through `flowPageOf`, and
 * come back as rows joined by bars, so that two bars in a row mean an empty cell. A name that
 * spans others is written once, in its first column or row, and the cells it covers stay empty;
 * where the extent itself matters, the list of merged cells is compared too. Heights fall from top
 * to bottom, as in a PDF.
 */
import { expect, test } from 'vitest';
import type { Rulings } from '../../../../pdf/text/tables/rulings.ts';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

type Row = [y: number, ...LineText[]];

/**
 * Takes the first part of the page that has a `kind`, so a page without a table throws at
 * `table.rows` and fails the test. Without `lines` the key `rulings` is left out altogether, which
 * is not the same input as a page with empty lists of them.
 */
const tableOf = (rows: readonly Row[], lines?: Pick<Rulings, 'horizontal' | 'vertical'>) => {
  const items = rows.flatMap(([y, ...texts]) => lineOf(y, ...texts));
  const [table] = flowPageOf({
    items,
    boldFonts: new Set(),
    ...(lines && { rulings: { ...lines, width: 595, height: 842 } }),
  })
    .flat()
    .flatMap((part) => ('kind' in part ? [part] : []));
  return { rows: table.rows.map((row) => row.join('|')), merged: table.merged };
};

test('the name of a group stands above its columns, in a table of words and above quantities', () => {
  const words = tableOf([
    [700, ['Risk', 50], ['Assessment', 220], ['Mitigation', 380]],
    [688, ['Likelihood', 190], ['Impact', 270]],
    [672, ['Loss of key staff', 50], ['High', 205], ['Medium', 270], ['Succession planning', 340]],
    [660, ['Data breach', 50], ['Low', 207], ['Low', 277], ['Monthly review', 340]],
    [648, ['Late delivery', 50], ['Medium', 200], ['High', 275], ['Framework contracts', 340]],
  ]);
  expect(words.rows.slice(0, 2)).toEqual(['Risk|Assessment||Mitigation', '|Likelihood|Impact|']);
  expect(words.merged).toContainEqual({ row: 0, column: 1, rows: 1, columns: 2 });

  // The quantities 1, 10, 50 and 100 are numbers and still belong to the header. "Artikel" and
  // "Format" are written on their line, but are expected in the top row, since nothing stands
  // above them.
  const prices = tableOf([
    [700, ['Preis je Stück in € ab einer Menge von', 205]],
    [688, ['Artikel', 50], ['Format', 120], ['1', 210], ['10', 265], ['50', 320], ['100', 375]],
    [672, ['Flyer', 50], ['A4', 120], ['3,76', 220], ['3,12', 275], ['2,63', 330], ['2,07', 385]],
    [660, ['Karten', 50], ['A6', 120], ['4,48', 220], ['2,02', 275], ['1,14', 330], ['0,96', 385]],
    [648, ['Plakate', 50], ['A3', 120], ['5,47', 220], ['1,14', 275], ['1,03', 330], ['0,98', 385]],
  ]);
  expect(prices.rows.slice(0, 2)).toEqual([
    'Artikel|Format|Preis je Stück in € ab einer Menge von|||',
    '||1|10|50|100',
  ]);
});

test('a year between two of its quarters names them all, though no row has anything else in its column', () => {
  // The name is 18 below the first quarter, halfway between the second and third: for 684 the
  // quarters are at 684, 672, 660 and 648, and the year is at 666, on a line of its own.
  const quarters = (y: number, name: string): Row[] => [
    ...['1. Vj', '2. Vj', '3. Vj', '4. Vj'].map(
      (quarter, index): Row => [y - 12 * index, [quarter, 100], [`${61 + index},5`, 180], [`${index + 3} 494`, 240]],
    ),
    [y - 18, [name, 60]],
  ];
  // Each group lists its year last, so the rows have to be sorted by height to interleave it with
  // the quarters.
  const { rows, merged } = tableOf([
    [700, ['Zeitraum', 60], ['Index', 180], ['Anzahl', 240]],
    ...[...quarters(684, '2024'), ...quarters(636, '2025')].sort(([a], [b]) => b - a),
  ]);
  expect(rows.slice(1, 6).map((row) => row.split('|').slice(0, 2).join('|'))).toEqual([
    '2024|1. Vj',
    '|2. Vj',
    '|3. Vj',
    '|4. Vj',
    '2025|1. Vj',
  ]);
  // Row 0 is the header, so the year begins at the first quarter although it was written below the
  // second.
  expect(merged).toContainEqual({ row: 1, column: 0, rows: 4, columns: 1 });
});

test('a table whose columns were written one after another stays whole', () => {
  const columns: [number, string[]][] = [
    [50, ['Gruppe', 'E 15', 'E 14', 'E 13', 'E 12', 'E 11']],
    [120, ['Stufe 1', '5.200,97', '4.960,00', '4.720,25', '4.480,86', '4.240,68']],
    [200, ['Stufe 2', '5.530,87', '5.290,75', '5.050,32', '4.810,33', '4.570,36']],
    [280, ['Stufe 3', '5.860,75', '5.620,43', '5.380,86', '5.140,84', '4.900,75']],
    [360, ['Stufe 4', '6.190,62', '5.950,48', '5.710,85', '5.470,19', '5.230,26']],
  ];
  // Each text becomes a row of its own, in the order of the columns: the whole first column comes
  // before the second, and only equal heights, 14 apart, tie the cells of a row together.
  const lines = columns.flatMap(([x, texts]) => texts.map((text, index): Row => [700 - 14 * index, [text, x]]));
  expect(tableOf(lines).rows[1]).toBe('E 15|5.200,97|5.530,87|5.860,75|6.190,62');
});

test('times of different length in the first column keep their unit', () => {
  // The blank before the unit is not at one place, as "10 Jahre" has a digit more than "1 Jahr",
  // yet units below each other must not be cut off as a second column.
  const { rows } = tableOf([
    [700, ['Laufzeit', 50], ['2024', 200], ['2025', 260]],
    ...['3 Monate', '6 Monate', '1 Jahr', '2 Jahre', '5 Jahre', '10 Jahre', '30 Jahre'].map(
      (name, index): Row => [686 - 12 * index, [name, 50], [`3,${index}7`, 200], [`1,${index}6`, 260]],
    ),
  ]);
  expect(rows.slice(1).map((row) => row.split('|')[0])).toEqual(
    '3 Monate,6 Monate,1 Jahr,2 Jahre,5 Jahre,10 Jahre,30 Jahre'.split(','),
  );
});

test('names without lines between them in a header drawn as one cell keep their columns', () => {
  const rows: Row[] = [
    [700, ['School leavers', 190]],
    [688, ['Men', 155], ['Women', 270]],
    [676, ['Country', 55], ['2005', 125], ['2010', 185], ['2005', 245], ['2010', 305]],
    ...['Cyprus', 'Belgium', 'Spain', 'Italy'].map(
      (name, index): Row => [
        656 - 20 * index,
        [name, 55],
        ...[125, 185, 245, 305].map((x): LineText => [`${index + 2}${x % 7}.4`, x]),
      ],
    ),
  ];
  // The three lines of names, at 700, 688 and 676, all lie between the first two heights, while
  // the rows below have a line between them every 20.
  const heights = [712, 670, 650, 630, 610, 590];
  // Only the lines at 50, 120 and 350 reach up to 712; the others end at 670, below the header. So
  // the lines part the first column from the rest there, but not the years or "Men" from "Women".
  const lines = {
    horizontal: heights.map((at) => ({ at, from: 50, to: 350 })),
    vertical: [50, 120, 180, 240, 300, 350].map((at) => ({
      at,
      from: 590,
      to: [50, 120, 350].includes(at) ? 712 : 670,
    })),
  };
  // The values are made from their place, which shows a swapped column: for Cyprus, 125 leaves 6
  // when divided by 7 and gives 26.4, while 185 leaves 3 and gives 23.4.
  expect(tableOf(rows, lines).rows.slice(0, 4)).toEqual([
    'Country|School leavers|||',
    '|Men||Women|',
    '|2005|2010|2005|2010',
    'Cyprus|26.4|23.4|20.4|24.4',
  ]);
});

test('names beside the middle of groups of two and three rows name all of them', () => {
  const names = ['Erwachsene', 'Kinder', '1 Person', '2 Personen', '5 Personen', 'übertragbar', 'persönlich'];
  // Groups of two have their name on a line between the rows, as "Einzeln" at 680 between 686 and
  // 674. The group of three has it on its middle row, at 650 beside "2 Personen".
  const { rows } = tableOf([
    [700, ['Fahrkarte', 60], ['Zone A', 210], ['Zone B', 270]],
    ...[...names.entries()].flatMap(([index, name]): Row[] => {
      const y = 686 - 12 * index;
      const values: LineText[] = [
        [name, 130],
        [`1${index},29`, 215],
        [`2${index},40`, 275],
      ];
      if (index === 3) return [[y, ['Tageskarte', 60], ...values]];
      const between = { 0: 'Einzeln', 5: 'Monatskarte' }[index];
      return [[y, ...values], ...(between ? [[y - 6, [between, 60]] as Row] : [])];
    }),
  ]);
  // "Tageskarte" moves up to "1 Person", the first row of its group, and does not begin a group
  // where it was written.
  expect(rows.slice(1).map((row) => row.split('|').slice(0, 2).join('|'))).toEqual([
    'Einzeln|Erwachsene',
    '|Kinder',
    'Tageskarte|1 Person',
    '|2 Personen',
    '|5 Personen',
    'Monatskarte|übertragbar',
    '|persönlich',
  ]);
});

test('a name above a number and its share is that of both, also in the middle of the first', () => {
  // "Stimmen" begins at 205, almost where "Anzahl" does at 200 and well before "%" at 265, so its
  // place alone would suggest a name of the first column only.
  const { rows, merged } = tableOf([
    [700, ['Wahlvorschlag', 50], ['Stimmen', 205], ['Sitze', 330]],
    [688, ['Anzahl', 200], ['%', 265]],
    ...['Freie Wähler', 'Grüne Liste', 'Soziale Mitte'].map(
      (name, row): Row => [672 - 12 * row, [name, 50], ['7.338', 205], ['19,1', 250], ['5', 350]],
    ),
  ]);
  expect(rows.slice(0, 3)).toEqual(['Wahlvorschlag|Stimmen||Sitze', '|Anzahl|%|', 'Freie Wähler|7.338|19,1|5']);
  expect(merged).toContainEqual({ row: 0, column: 1, rows: 1, columns: 2 });
});

test('dots that stand for a value in a name lead to no column', () => {
  const { rows } = tableOf([
    [690, ['Jahre bis unter …', 50], ['2015', 180], ['2020', 260]],
    ...['0 – 3', '3 – 6', '6 – 10'].map(
      (name, row): Row => [676 - 12 * row, [name, 50], ['6.459', 175], ['3.426', 255]],
    ),
  ]);
  // The name stays one cell with its dots, and the years follow directly without an empty column
  // between.
  expect(rows[0]).toBe('Jahre bis unter …|2015|2020');
});

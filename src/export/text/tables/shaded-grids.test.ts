/*
 * Checks tables with shaded rows, from placed texts and painted boxes to the rows that flowPageOf
 * gives. In the first test only the shade tells the rows apart, so its edges must stand in for
 * lines. In the other three edgesOfRows has to return undefined, so that no lines are added and
 * the sums or the upper names stay in the table. A single part on the page shows that nothing was
 * split off.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { lineOf } from './text-line-fixture.ts';

const RULINGS = { horizontal: [], vertical: [], width: 595, height: 842 };
/**
 * Neighbours share an edge, because bandsOf joins only cells that touch into one row.
 */
const CELLS = [
  [50, 150],
  [150, 300],
  [300, 400],
];
/** The shade of every other row, as text processors paint it: cell by cell, and twice. */
const shadeOf = (y1: number, y2: number) => [...CELLS, ...CELLS].map(([x1, x2]) => ({ x1, x2, y1, y2 }));

test('rows that only their shade tells apart keep their own lines, and none joins the names of the columns', () => {
  // The lines of the second column follow each other every 10 points from 720 to 670, across all
  // four rows, so their distance says nothing about where a row ends.
  const items = [
    ...lineOf(732, ['Name', 55], ['Amt', 155], ['Ausschuss', 305]),
    ...lineOf(720, ['Vorsitzender des', 155], ['Präsidium,', 305]),
    ...lineOf(715, ['Jörg Lehmann', 55]),
    ...lineOf(710, ['Rates', 155], ['Prüfung', 305]),
    ...lineOf(700, ['Anna Krüger', 55], ['Vertreterin', 155], ['Prüfung', 305]),
    ...lineOf(690, ['Esra Yılmaz', 55], ['Prüferin', 155], ['Prüfung', 305]),
    ...lineOf(680, ['Mitglied der', 155]),
    ...lineOf(675, ['Eva Groß', 55], ['Präsidium', 305]),
    ...lineOf(670, ['Leitung', 155]),
  ];
  // The edges at 730, 708, 698 and 688 also bound Anna's row, which has no shade. The heading
  // above and Eva's row below end with their own texts.
  const strokes = [...shadeOf(708, 730), ...shadeOf(688, 698)];
  expect(flowPageOf({ items, strokes, rulings: RULINGS, boldFonts: new Set() }).flat()).toMatchObject([
    {
      rows: [
        ['Name', 'Amt', 'Ausschuss'],
        ['Jörg Lehmann', 'Vorsitzender des Rates', 'Präsidium, Prüfung'],
        ['Anna Krüger', 'Vertreterin', 'Prüfung'],
        ['Esra Yılmaz', 'Prüferin', 'Prüfung'],
        ['Eva Groß', 'Mitglied der Leitung', 'Präsidium'],
      ],
    },
  ]);
});

test('sums in wider cells below shaded rows stay in their table', () => {
  const names = ['Schrauben', 'Dübel', 'Winkel', 'Haken'];
  const items = [
    ...lineOf(732, ['Artikel', 55], ['Menge', 155], ['Preis', 305]),
    ...names.flatMap((name, row) => lineOf(717 - 15 * row, [name, 55], [`${row + 2}`, 155], [`${row + 4},50`, 305])),
    ...lineOf(657, ['Summe der Positionen', 55], ['22,00', 305]),
  ];
  // Shaded are the rows at 717 and 687. The sums follow the last row, at 672, after the usual 15
  // points, so endOfRow can't tell where that row ends and gives NaN; a grid ending there would
  // cut the sums off.
  const strokes = [...shadeOf(712, 727), ...shadeOf(682, 697)];
  const [table, ...others] = flowPageOf({ items, strokes, rulings: RULINGS, boldFonts: new Set() }).flat();
  expect(others).toEqual([]);
  expect(table).toMatchObject({ rows: { length: 6 } });
});

test('names of groups above shaded rows of one line each stay with those of their columns', () => {
  const items = [
    ...lineOf(752, ['2009', 210], ['2010', 335]),
    ...lineOf(732, ['Land', 55], ['Zahl', 155], ['%', 260], ['Zahl', 305], ['%', 375]),
    ...['Bayern', 'Berlin', 'Hessen', 'Sachsen'].flatMap((name, row) =>
      lineOf(717 - 15 * row, [name, 55], [`${row + 2}41`, 155], ['7,1', 260], [`${row + 4}50`, 305], ['8,2', 375]),
    ),
  ];
  const cells = [50, 150, 250, 300, 365, 400];
  const shade = (y: number) => cells.slice(1).map((x2, index) => ({ x1: cells[index], x2, y1: y, y2: y + 15 }));
  // Each row has one line and the years stand side by side above the heading, so isHeaded makes
  // edgesOfRows give up. A grid would begin at the heading and leave the years outside.
  const strokes = [...shade(712), ...shade(682)];
  const [table, ...others] = flowPageOf({ items, strokes, rulings: RULINGS, boldFonts: new Set() }).flat();
  expect(others).toEqual([]);
  expect(table).toMatchObject({
    rows: [
      ['Land', '2009', '', '2010', ''],
      ['', 'Zahl', '%', 'Zahl', '%'],
      ['Bayern', '241', '7,1', '450', '8,2'],
      ...Array(3).fill({ length: 5 }),
    ],
  });
});

test('names in several rows above shaded ones stay with their table, though the lowest row of them has no shade', () => {
  const rows = ['Bretagne', 'Corse', 'Grand Est', 'Hauts-de-France', 'Normandie'];
  const items = [
    ...lineOf(706, ['dont', 378]),
    ...lineOf(698, ['Population', 170]),
    ...lineOf(689, ['Région', 57], ['Hommes', 271], ['Femmes', 369], ['Étrangers', 459]),
    ...lineOf(672, ['milliers', 275], ['%', 481]),
    ...lineOf(655, ['Auvergne-Rhône-', 57], ['599,3', 214], ['440,5', 302], ['510,8', 407], ['14,1', 509]),
    ...lineOf(644, ['Alpes', 57]),
    ...rows.flatMap((name, row) =>
      lineOf(627 - 17 * row, [name, 57], ['371,5', 214], [`${row + 2}62,7`, 302], ['456,6', 407], ['18,3', 509]),
    ),
  ];
  const cells = [51, 148, 244, 340, 437, 533];
  // With `first` at 3 the shade leaves out the two columns on the left, as in the heading here.
  const shade = (y1: number, y2: number, first = 1) =>
    cells.slice(first).map((x2, index) => ({ x1: cells[first + index - 1], x2, y1, y2 }));
  // The units at 672 have no shade and would pass for the first row. The shaded heading cells that
  // begin at 683, right above them and further right than the table, are what isAboveTop looks
  // for.
  const strokes = [...shade(683, 701, 3), ...shade(638, 666), ...shade(605, 621), ...shade(571, 587)];
  const horizontal = [
    { at: 718, from: 51, to: 533 },
    { at: 700, from: 244, to: 533 },
    { at: 554, from: 51, to: 533 },
  ];
  const page = flowPageOf({ items, strokes, rulings: { ...RULINGS, horizontal }, boldFonts: new Set() }).flat();
  expect(page).toMatchObject([{ kind: 'table', headerRows: 3 }]);
  // Three heading rows, the region whose name takes two lines, and five more make nine.
  expect(page).toMatchObject([{ rows: { 0: ['Région', 'Population', 'dont', '', ''], length: 9 } }]);
});

/*
 * Builds small pages from placed text and ruled lines, runs them through `flowPageOf` and compares
 * the rows of the tables that come out. Texts are given by baseline and left edge, with heights
 * falling down the page, so the distances between baselines and the ends of the lines decide what
 * each case tests. Two cases share a helper that passes horizontal lines only; the last one calls
 * `flowPageOf` itself because it also needs a vertical line.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/**
 * Parts without a `kind` are dropped, so titles and running text outside a table don't show up in
 * the result.
 */
const tablesOf = (items: PageTextItem[], horizontal: [at: number, from: number, to: number][]) =>
  flowPageOf({
    items,
    boldFonts: new Set(),
    rulings: {
      horizontal: horizontal.map(([at, from, to]) => ({ at, from, to })),
      vertical: [],
      width: 595,
      height: 842,
    },
  })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));

test('tables beside each other whose lines end between them are two, each with its own rows', () => {
  const ranks = ['Kentucky', 'Idaho', 'Georgia', 'Iowa', 'Texas'].map((state, index): [number, ...LineText[]] => [
    688 - 12 * index,
    [`${index + 1}`, 50],
    [state, 80],
    [`${14 + index}.5`, 170],
  ]);
  const waste = ['Glass', 'Metals', 'Wood'].map((kind, index): [number, ...LineText[]] => [
    688 - 12 * index,
    [kind, 300],
    [`${index + 3} 120`, 380],
  ]);
  // Sorting by height mixes the two tables in reading order: at 688, 676 and 664 a row of each
  // follows the other.
  const items = [
    ...lineOf(722, ['Death rates', 50], ['Packaging waste', 300]),
    ...lineOf(702, ['Rank', 50], ['State', 80], ['Rate', 170], ['Type', 300], ['Tonnes', 380]),
    ...[...ranks, ...waste].sort((a, b) => b[0] - a[0]).flatMap(([y, ...texts]) => lineOf(y, ...texts)),
  ];
  // Both heights have a gap from 195 to 298, and the bottom lines differ too: 637 is 3 below the
  // last rank at 640, 661 is 3 below the last waste row at 664.
  const lines = [712, 699].flatMap((at): [number, number, number][] => [
    [at, 48, 195],
    [at, 298, 415],
  ]);
  expect(tablesOf(items, [...lines, [637, 48, 195], [661, 298, 415]])).toEqual([
    [['Rank', 'State', 'Rate'], ...ranks.map(([, ...texts]) => texts.map(([text]) => text))],
    [['Type', 'Tonnes'], ...waste.map(([, ...texts]) => texts.map(([text]) => text))],
  ]);
});

test('a table of texts in a column of the page keeps its rows, also behind a cell of many lines', () => {
  // Lines of a cell are 11 apart. The six of `long` run from 686 to 631, so the next row at 612
  // follows after 19, with no ruled line between them.
  const rowOf = (y: number, texts: string[][]) =>
    Array.from({ length: Math.max(...texts.map(({ length }) => length)) }, (_, line) =>
      lineOf(
        y - 11 * line,
        ...texts.flatMap((cell, column): LineText[] => (cell[line] ? [[cell[line], [50, 115, 215][column]]] : [])),
      ),
    ).flat();
  const long = [
    'Train the staff of',
    'all offices in the',
    'new rules and the',
    'use of the forms',
    'by the end of May',
    'and report on it',
  ];
  const items = [
    ...rowOf(700, [['Aim'], ['Action'], ['Until']]),
    ...rowOf(686, [['Skills'], long, ['2027']]),
    ...rowOf(612, [['Safety'], ['Test the alarms', 'in every house'], ['2028']]),
    ...rowOf(582, [['Costs'], long, ['2029']]),
    ...Array.from({ length: 18 }, (_, line) =>
      lineOf(718 - 13 * line, ['and the text of the page goes on here', 300]),
    ).flat(),
  ];
  expect(
    tablesOf(
      items,
      [710, 697, 520].map((at) => [at, 48, 250]),
    ),
  ).toEqual([
    [
      ['Aim', 'Action', 'Until'],
      ['Skills', long.join(' '), '2027'],
      ['Safety', 'Test the alarms in every house', '2028'],
      ['Costs', long.join(' '), '2029'],
    ],
  ]);
});

test('short texts below each other are rows, though only their columns have a line between them', () => {
  const names = ['BLS', 'CPI', 'ECB', 'GDP', 'PPS', 'VAT'];
  const items = [
    ...lineOf(700, ['Sign', 50], ['Meaning', 120]),
    ...names.flatMap((name, index) => lineOf(686 - 12 * index, [name, 50], [`Full name of ${name}`, 120])),
  ];
  // No horizontal line parts the names: they stand an even 12 apart, from 686 to 626, between the
  // lines at 696 and 620.
  const lines = [711, 696, 620].map((at) => ({ at, from: 46, to: 260 }));
  const vertical = [{ at: 110, from: 620, to: 711 }];
  const [part] = flowPageOf({
    items,
    boldFonts: new Set(),
    rulings: { horizontal: lines, vertical, width: 595, height: 842 },
  }).flat();
  // Without a table as the first part this is `false`, and the comparison fails.
  expect('kind' in part && part.rows).toEqual([
    ['Sign', 'Meaning'],
    ...names.map((name) => [name, `Full name of ${name}`]),
  ]);
});

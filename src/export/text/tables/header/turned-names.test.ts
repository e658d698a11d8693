/*
 * Feeds upright and turned items through flowPageOf and compares the table rows. Turned names must
 * land in the header row above their own numbers, whether their ends or their middles are level,
 * and turned text with no numbers below it must stay out.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../../flow-page.ts';
import { lineOf } from '../text-line-fixture.ts';

const turned = (str: string, x: number, y: number): PageTextItem => ({
  str,
  transform: [0, 10, -10, 0, x, y],
  width: 5 * str.length,
  height: 10,
  fontName: 'f',
  letterStops: Array.from({ length: str.length + 1 }, (_, index) => index / str.length),
});

const tablesOf = (items: PageTextItem[]) =>
  flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));

/**
 * The last two are lines of one name: they cover 198 to 208 and 209 to 219, and a gap of 1 is
 * below half the text size.
 */
const NAMES = [turned('Industry', 168, 700), turned('Public', 208, 700), turned('services', 219, 700)];
const ROWS = [
  ...lineOf(700, ['Country', 50]),
  ...lineOf(686, ['Belgium', 50], ['9.7', 155], ['21.9', 200], ['18.4', 250]),
  ...lineOf(674, ['Denmark', 50], ['4.7', 155], ['39.6', 200], ['29.9', 250]),
  ...lineOf(662, ['Ireland', 50], ['3.1', 155], ['13.7', 200], ['24.8', 250]),
];

test('turned names of columns are read above their numbers, also those of two lines', () => {
  expect(tablesOf([...NAMES, turned('Transport', 268, 700), ...ROWS])[0].slice(0, 2)).toEqual([
    ['Country', 'Industry', 'Public services', 'Transport'],
    ['Belgium', '9.7', '21.9', '18.4'],
  ]);
});

test('turned text beside a table names none of its columns', () => {
  // Three lines are enough for FEWEST_NAMES, but the numbers all stand higher than 500, so none
  // lies below them.
  const beside = ['Version 2', 'of March', 'page 7'].map((text, line) => turned(text, 400 + 11 * line, 500));
  expect(
    tablesOf([...beside, ...ROWS])
      .flat(2)
      .join(' '),
  ).not.toContain('March');
});

test('turned names in the middle of their cells are read with those beside them, also above mere signs', () => {
  // Neither the lower nor the upper ends are level, but each middle is at 700. The baseline
  // becomes 700 - 0.35 * 10 = 696.5, that of "Art".
  const names = [turned('Wald', 168, 690), turned('Wiese', 208, 687.5), turned('Rote Liste', 248, 675)];
  const signs = [
    ...lineOf(696.5, ['Art', 50]),
    ...lineOf(665, ['Eisvogel', 50], ['×', 162], ['×', 202], ['V', 242]),
    ...lineOf(653, ['Laubfrosch', 50], ['×', 202], ['2', 242]),
    ...lineOf(641, ['Ringelnatter', 50], ['×', 162], ['3', 242]),
  ];
  expect(tablesOf([...names, ...signs])[0].slice(0, 2)).toEqual([
    ['Art', 'Wald', 'Wiese', 'Rote Liste'],
    ['Eisvogel', '×', '×', 'V'],
  ]);
});

test('turned names at the left of wide cells stand above the numbers at their right, each above its own', () => {
  // The first pair covers 140 to 161 and its number 172 to 192, so distancesToNumbers moves both
  // lines right by 31.5.
  const names = [150, 200, 250, 300].flatMap((x, index) => [
    turned('Zug', x, 690),
    turned(`7901${index}`, x + 11, 690),
  ]);
  const times = (y: number, station: string, hour: number) =>
    lineOf(y, [station, 50], ...[0, 1, 2, 3].map((at): [string, number] => [`${hour + at}.15`, 172 + 50 * at]));
  const table = tablesOf([
    ...names,
    ...times(676, 'Prien', 5),
    ...times(664, 'Bernau', 6),
    ...times(652, 'Bergen', 7),
  ])[0];
  expect(table.slice(0, 2)).toEqual([
    ['', 'Zug 79010', 'Zug 79011', 'Zug 79012', 'Zug 79013'],
    ['Prien', '5.15', '6.15', '7.15', '8.15'],
  ]);
});

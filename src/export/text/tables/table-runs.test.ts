import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

const RULINGS = { horizontal: [], vertical: [], width: 595, height: 842 };

const tablesOf = (items: ReturnType<typeof lineOf>) =>
  flowPageOf({ items, rulings: RULINGS, boldFonts: new Set() }).flatMap((stretch) =>
    stretch.flatMap((part) => ('kind' in part ? [part.rows] : [])),
  );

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
  const items = [
    ...linesOf(PEOPLE, [50, 123, 240], 700),
    ...lineOf(634, ['Standorte', 50]),
    ...linesOf(PLACES, [50, 170], 614),
  ];
  expect(tablesOf(items)).toEqual([PEOPLE, PLACES]);
});

test('a subheading with room above it parts no table', () => {
  const more = [
    ['Jens Meier', 'Deichweg 8', 'Kiel'],
    ['Eva Li', 'Am Hof 2', 'Husum'],
    ['Max Weber', 'Bergstraße 9', 'Plön'],
  ];
  const items = [
    ...linesOf(PEOPLE, [50, 130, 240], 700),
    ...lineOf(636, ['Gäste', 50]),
    ...linesOf(more, [50, 130, 240], 622),
  ];
  expect(tablesOf(items)).toEqual([[...PEOPLE, ['Gäste', '', ''], ...more]]);
});

test('a formula with its number is no table, a small one with errors in brackets is', () => {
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

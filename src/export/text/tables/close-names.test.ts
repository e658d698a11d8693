/** Names of columns, and years, that stand as close to the next column as the words of one text. */

import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

type Row = [y: number, ...LineText[]];

/**
 * Reads the first table only, with a bar between cells, so two bars in a row show an empty cell.
 * Lines given by a test replace the empty lists; without a table the result is undefined.
 */
const tableOf = (rows: readonly Row[], lines = { horizontal: [], vertical: [] } as object) => {
  const rulings = { horizontal: [], vertical: [], ...lines, width: 595, height: 842 };
  const items = rows.flatMap(([y, ...texts]) => lineOf(y, ...texts));
  const [table] = flowPageOf({ items, boldFonts: new Set(), rulings })
    .flat()
    .flatMap((part) => ('kind' in part ? [part] : []));
  return table?.rows.map((row) => row.join('|'));
};

test('crosses stand below the names of their columns', () => {
  // A cross at 212 has its middle at 214.5, that of "Haus A" is 215. The names themselves are only
  // 6 points apart, from 230 to 236.
  const crosses = (...columns: number[]): LineText[] => columns.map((column) => ['x', 212 + 36 * column]);
  const rows = tableOf([
    [700, ['Prüfpunkt', 50], ['Haus A', 200], ['Haus B', 236], ['Haus C', 272], ['Haus D', 308]],
    [688, ['Rauchmelder', 50], ...crosses(1, 2)],
    [676, ['Aufzug', 50], ...crosses(0)],
    [664, ['Notausgang', 50], ...crosses(3)],
    [652, ['Sammelplatz', 50], ...crosses(0, 3)],
  ]);
  expect(rows).toEqual([
    'Prüfpunkt|Haus A|Haus B|Haus C|Haus D',
    'Rauchmelder||x|x|',
    'Aufzug|x|||',
    'Notausgang||||x',
    'Sammelplatz|x|||x',
  ]);
});

test('quarters have a column of their own behind the year beside the first', () => {
  const values: LineText[] = [
    ['91,5', 200],
    ['82,4', 260],
  ];
  // The year ends at 70 and the quarter begins at 75, a gap as wide as one letter. The second year
  // follows after the same 12 points as each quarter, so only the missing years in the other rows
  // show the column.
  const quarters = (top: number, year: string): Row[] =>
    ['I', 'II', 'III', 'IV'].map((quarter, index) => [
      top - 12 * index,
      ...(index === 0 ? [[year, 50] satisfies LineText] : []),
      [quarter, 75],
      ...values,
    ]);
  const rows = tableOf([
    [700, ['Zeitraum', 50], ['Industrie', 175], ['Bau', 265]],
    ...quarters(688, '2023'),
    ...quarters(640, '2024'),
  ]);
  expect(rows?.slice(1, 6)).toEqual([
    '2023|I|91,5|82,4',
    '|II|91,5|82,4',
    '|III|91,5|82,4',
    '|IV|91,5|82,4',
    '2024|I|91,5|82,4',
  ]);
});

test('few rows with lines only between their columns stay rows where one column holds numbers', () => {
  const rows: Row[] = [
    [700, ['Income level', 50], ['Percent of median', 250]],
    [688, ['Low', 50], ['Less than 50', 250]],
    [676, ['Moderate', 50], ['50 to 79', 250]],
    [664, ['Middle', 50], ['80 to 119', 250]],
    [652, ['Upper', 50], ['120 or more', 250]],
  ];
  // The lines at 697 and 648 enclose four rows in one box. Taken as a single row, their texts
  // would run together, so the rows have to be told from the texts.
  const lines = {
    horizontal: [711, 697, 648].map((at) => ({ at, from: 45, to: 500 })),
    vertical: [{ at: 245, from: 648, to: 711 }],
  };
  expect(tableOf(rows, lines)).toEqual(rows.map(([, [name], [value]]) => `${name}|${value}`));
});

test('answers that repeat in a row are no end of the texts above', () => {
  // "IP 55" and the range of temperatures fill three cells alike. An empty text is left out when
  // the lines are placed, so the missing unit is a real gap that has to come back as an empty
  // cell.
  const rows = [
    ['Modell', 'Einheit', 'VX 50', 'VX 70', 'VX 90'],
    ['Schutzart', '', 'IP 55', 'IP 55', 'IP 55'],
    ['Betriebstemperatur', '°C', '-10…+40', '-10…+40', '-10…+40'],
    ['Option Frostschutz', '', '–', 'ja', 'ja'],
  ];
  const places = [50, 160, 220, 270, 320];
  const lines = rows.map(
    (texts, row): Row => [
      700 - 12 * row,
      ...texts.flatMap((text, index): LineText[] => (text ? [[text, places[index]]] : [])),
    ],
  );
  expect(tableOf(lines)).toEqual(rows.map((texts) => texts.join('|')));
});

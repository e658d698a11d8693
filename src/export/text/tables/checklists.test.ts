/** Tables in which a sign says what applies to a row. */

import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/**
 * Left edges of the three columns of countries, then the right end of the lines. A sign stands 20
 * points inside, so column 1 has its x at 290.
 */
const COLUMNS = [200, 270, 340, 410];
const signs = (...columns: number[]): LineText[] => columns.map((column) => ['x', COLUMNS[column] + 20]);

const ROWS: [string, LineText[]][] = [
  ['Tax credit', []],
  ['Direct grants', signs(1, 2)],
  ['Loan guarantees', signs(2)],
  ['Vouchers', signs(0, 1)],
  ['Venture capital', signs(0)],
  ['Clusters', signs(0, 1, 2)],
];
/**
 * Czech stands 12 points above Republic on nearly the same middle, 222.5 and 223, so both make one
 * name.
 */
const items = [
  ...lineOf(712, ['Czech', 210]),
  ...lineOf(700, ['Instrument', 50], ['Republic', 203], ['Finland', 285], ['Spain', 360]),
  ...ROWS.flatMap(([name, texts], row) => lineOf(686 - 12 * row, [name, 50], ...texts)),
];
const EXPECTED = [
  ['Instrument', 'Czech Republic', 'Finland', 'Spain'],
  ['Tax credit', '', '', ''],
  ['Direct grants', '', 'x', 'x'],
  ['Loan guarantees', '', '', 'x'],
  ['Vouchers', 'x', 'x', ''],
  ['Venture capital', 'x', '', ''],
  ['Clusters', 'x', 'x', 'x'],
];

/**
 * One pair of lines encloses the names of the columns, the next, 697 to 620, all six rows with
 * baselines from 686 to 626. As no line parts the rows, only their texts can.
 */
const horizontal = [724, 697, 620].map((at) => ({ at, from: 45, to: 410 }));
const vertical = COLUMNS.slice(0, 3).map((at) => ({ at, from: 620, to: 724 }));

test.each([
  ['no lines', { horizontal: [], vertical: [] }],
  ['lines only between its columns', { horizontal, vertical }],
])('a list with %s keeps a row for each name, also for one without a sign', (_, lines) => {
  const rulings = { ...lines, width: 595, height: 842 };
  const tables = flowPageOf({ items, rulings, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));
  expect(tables).toEqual([EXPECTED]);
});

test('a list of questions with ticked and empty boxes has no names of columns', () => {
  const questions = ['Sind Sie versichert?', 'Nehmen Sie Mittel ein?', 'Rauchen Sie?', 'Treiben Sie Sport?'];
  // The first question has a box like the others, so headerRows must be 0 and all four lines count
  // as rows.
  const lines = questions.flatMap((text, row) => lineOf(700 - 20 * row, [text, 50], [row % 2 ? '☐' : '☒', 300]));
  const rulings = { horizontal: [], vertical: [], width: 595, height: 842 };
  const [table] = flowPageOf({ items: lines, rulings, boldFonts: new Set() }).flat();
  expect(table).toMatchObject({ headerRows: 0, rows: { length: 4 } });
});

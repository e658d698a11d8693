/*
 * Checks that a heading over several columns is still merged across them when the whole page is
 * turned. The same small table and the line below its heading are turned together, then read as a
 * page.
 */
import { expect, test } from 'vitest';
import { turnBox, turnItem } from '../../pdf/text/page-turn.ts';
import { flowPageOf } from './flow-page.ts';
import { type LineText, lineOf } from './tables/text-line-fixture.ts';

/**
 * Sets a text so that it ends at `right`: "11.2" is 20 wide and begins at 140 to end at 160.
 */
const before = (right: number, text: string): LineText => [text, right - 5 * text.length];
const row = (y: number, name: string, ...texts: string[]) =>
  lineOf(y, [name, 50], ...texts.map((text, index) => before(160 + 60 * index, text)));

const items = [
  ...lineOf(700, ['Money', 200], ['Rate', 365]),
  ...row(685, 'Year', 'Cash', 'Deposits', 'Bonds', 'Loans', 'Long'),
  ...row(670, '2021', '11.2', '5.7', '5.1', '12.1', '3.2'),
  ...row(658, '2022', '11.4', '5.9', '5.3', '12.9', '3.4'),
  ...row(646, '2023', '12.1', '6.2', '5.8', '13.3', '3.9'),
];
// Below "Money", over four columns.
const line = { x1: 130, x2: 342, y1: 697, y2: 697 };

test.each([0, 90, 270] as const)('a heading keeps its columns on a page that is turned by %i degrees', (turn) => {
  const { x1, x2, y1, y2 } = turnBox(line, turn);
  const isLevel = turn === 0;
  // After a quarter turn the level line stands upright, so its ends are measured along y.
  const ruling = isLevel ? { at: y1, from: x1, to: x2 } : { at: x1, from: y1, to: y2 };
  const [table] = flowPageOf({
    items: items.map((item) => turnItem(item, turn)),
    boldFonts: new Set(),
    rulings: { horizontal: isLevel ? [ruling] : [], vertical: isLevel ? [] : [ruling], width: 595, height: 842 },
  }).flat();
  // Columns 1 to 4 end at 160 to 340, within the line; column 5 ends at 400 and stays outside the
  // heading.
  expect('kind' in table && table.merged).toContainEqual({ row: 0, column: 1, rows: 1, columns: 4 });
});

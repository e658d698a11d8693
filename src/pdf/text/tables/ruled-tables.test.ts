import { expect, test } from 'vitest';
import { findRuledTables } from './ruled-tables.ts';

test('a table without lines at its sides keeps its first and last column where the lines inside are drawn row by row', () => {
  const heights = [720, 710, 700, 690, 680];
  const [table] = findRuledTables({
    // The middle of each row below the names is a joint of the lines between the columns.
    horizontal: [720, 710, 690, 670].map((at) => ({ at, from: 50, to: 350 })),
    vertical: [125, 200, 275].flatMap((at) => heights.map((to) => ({ at, from: to - 10, to }))),
    width: 595,
    height: 842,
  });
  const places = table.placed.map(({ row, col }) => `${row}${col}`).sort();
  expect(places).toEqual(['00', '01', '02', '03', '10', '11', '12', '13', '20', '21', '22', '23']);
});

test('two tables with the same columns below each other stay two, though both have names over several columns', () => {
  const table = (top: number, bottom: number) => ({
    horizontal: [
      ...[top, top - 40, bottom].map((at) => ({ at, from: 50, to: 450 })),
      // Below the name of the columns in the middle.
      { at: top - 20, from: 150, to: 350 },
    ],
    vertical: [50, 150, 250, 350, 450].map((at) => ({ at, from: bottom, to: at === 250 ? top - 20 : top })),
  });
  const [upper, lower] = [table(700, 580), table(540, 480)];
  const tables = findRuledTables({
    horizontal: [...upper.horizontal, ...lower.horizontal],
    vertical: [...upper.vertical, ...lower.vertical],
    width: 595,
    height: 842,
  });
  expect(tables.map(({ rows }) => rows.length)).toEqual([3, 3]);
});

test.each([
  ['a row that the end of the page cuts is one of its table', [720, 700, 680, 660], 4],
  ['columns that go on below a header stay without a row', [720, 700], 0],
])('%s', (_, lines, count) => {
  const bottom = lines[lines.length - 1] - 30;
  const tables = findRuledTables({
    horizontal: [...lines.map((at) => ({ at, from: 50, to: 350 })), { at: 40, from: 50, to: 100 }],
    vertical: [50, 150, 350].map((at) => ({ at, from: bottom, to: 720 })),
    width: 595,
    height: 842,
  });
  expect(tables.flatMap(({ rows }) => rows).length).toBe(count);
});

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

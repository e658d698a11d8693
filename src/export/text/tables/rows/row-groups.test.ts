/*
 * Checks how names in the first column are given to groups of rows. A name beside the middle of
 * its group moves to the first row, and where `merged` is looked at, it has to span the whole
 * group. The heights of the lines decide this, so they are chosen with care.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import { lineOf } from '../text-line-fixture.ts';

/**
 * One row for each name, 12 apart, where an empty name sets no text. The second column repeats
 * every three rows, which makes the groups alike.
 */
const tableOf = (names: readonly string[]) => {
  const rows = names.map((name, index) => {
    const values: [string, number][] = [
      [['total', 'men', 'women'][index % 3], 150],
      [`${17 + index}.4`, 250],
      [`${61 - index}.9`, 320],
    ];
    return lineOf(688 - 12 * index, ...(name ? [[name, 50] as [string, number]] : []), ...values);
  });
  const items = [...lineOf(700, ['School', 50], ['Sex', 150], ['2020', 250], ['2021', 320]), ...rows.flat()];
  const [table] = flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part] : []));
  return { names: table.rows.slice(1).map(([name]) => name), merged: table.merged };
};

// "Primary" stands at 676, the middle of 688 and 664, and is lifted. In the second table it is at
// 688 already, so the names come out the same and only `merged` differs. Row 0 is that of the
// column names.
test('names beside the middle of three rows that are alike belong to all of them, and those beside the first stay', () => {
  expect(tableOf(['', 'Primary', '', '', 'Secondary', ''])).toEqual({
    names: ['Primary', '', '', 'Secondary', '', ''],
    merged: [
      { row: 1, column: 0, rows: 3, columns: 1 },
      { row: 4, column: 0, rows: 3, columns: 1 },
    ],
  });
  expect(tableOf(['Primary', '', '', 'Secondary', '', ''])).toEqual({
    names: ['Primary', '', '', 'Secondary', '', ''],
    merged: [],
  });
});

// "Park" at 682 is halfway between 688 and 676. A small "x" below another looks like a text that
// goes on in lowercase, which would keep "Wippe" from beginning a group.
test('crosses below each other are those of two rows, whose group has its name between them', () => {
  const items = [
    ...lineOf(700, ['Platz', 50], ['Gerät', 150], ['Jan', 250], ['Okt', 320]),
    ...lineOf(688, ['Schaukel', 150], ['x', 250], ['x', 320]),
    ...lineOf(682, ['Park', 50]),
    ...lineOf(676, ['Rutsche', 150], ['x', 320]),
    ...lineOf(664, ['Wippe', 150], ['x', 250], ['x', 320]),
    ...lineOf(658, ['Schule', 50]),
    ...lineOf(652, ['Seilbahn', 150], ['x', 250], ['x', 320]),
  ];
  const [table] = flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part] : []));
  expect(table.rows.slice(1).map((row) => row.join('|'))).toEqual([
    'Park|Schaukel|x|x',
    '|Rutsche||x',
    'Schule|Wippe|x|x',
    '|Seilbahn|x|x',
  ]);
});

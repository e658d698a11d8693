/*
 * Gives words column by column and expects them row by row.
 */
import { expect, test } from 'vitest';
import { rowOrder } from './scanned-rows.ts';

test('a table read column by column is put in rows again, also on a slanted sheet and on its side', () => {
  const columns = [
    ['Name', 'Berg', 'Wolf'],
    ['Vorname', 'Anna', 'Paul'],
  ];
  // The second column lies 4 lower, less than half the text size of 10; rows are 15 apart.
  const place = columns.flatMap((column, at) =>
    column.map((str, row) => ({ str, x: 50 + 200 * at, y: 700 - 15 * row - 4 * at })),
  );
  const upright = place.map(({ str, x, y }) => ({ str, transform: [10, 0, 0, 10, x, y] }));
  // A quarter turn of places and writing direction alike.
  const onSide = place.map(({ str, x, y }) => ({ str, transform: [0, 10, -10, 0, -y, x] }));
  for (const items of [upright, onSide])
    expect(rowOrder(items).map((index) => items[index].str)).toEqual('Name Vorname Berg Anna Wolf Paul'.split(' '));
});

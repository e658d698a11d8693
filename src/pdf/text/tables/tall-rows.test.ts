/*
 * Checks when a row of 200, taller than any field may be, still belongs to a table because one
 * text fills it.
 */
import { expect, test } from 'vitest';
import { findTablesOfText } from './tall-rows.ts';

const textAt = (str: string, x: number, y: number) => ({
  ...{ str, width: 5 * str.length, height: 10, fontName: 'f', hasEOL: false },
  transform: [10, 0, 0, 10, x, y],
});

/** Two columns, and two rows of which the lower one is 200 points high. */
const rulings = {
  horizontal: [720, 700, 500].map((at) => ({ at, from: 50, to: 350 })),
  vertical: [50, 150, 350].map((at) => ({ at, from: 500, to: 720 })),
  width: 595,
  height: 842,
};
const names = [textAt('TOP', 55, 706), textAt('Inhalt', 155, 706)];
const lines = (count: number) => Array.from({ length: count }, (_, index) => textAt('Der Rat', 155, 688 - 12 * index));

test.each([
  ['one text', [textAt('3', 55, 688), ...lines(15)], 1],
  ['several texts with a name each', [textAt('3', 55, 688), textAt('4', 55, 600), ...lines(15)], 0],
  ['room to write in', [textAt('Gründe', 55, 688), ...lines(2)], 0],
])('a row that fills half a page with %s', (_, texts, count) => {
  const tables = findTablesOfText(rulings, [...names, ...texts]);
  expect(tables.map(({ placed }) => placed.length)).toEqual(Array(count).fill(4));
});

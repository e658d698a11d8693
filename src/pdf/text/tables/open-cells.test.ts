/*
 * Checks when partOpenCells divides the wide cell below a ruled heading row, and when it returns
 * the table as it was. The count of placed cells tells which: 3 headings and 1 wide cell make 4,
 * and parting the latter into 3 makes 6.
 */
import { expect, test } from 'vitest';
import { partOpenCells } from './open-cells.ts';
import { findRuledTables } from './ruled-tables.ts';

const textAt = (str: string, x: number, y: number) => ({
  ...{ str, width: 5 * str.length, height: 10, fontName: 'f', hasEOL: false },
  transform: [10, 0, 0, 10, x, y],
});

/** Three columns, whose lines stand between the cells of the first row only. */
const [table] = findRuledTables({
  horizontal: [720, 700, 660].map((at) => ({ at, from: 50, to: 350 })),
  vertical: [
    ...[50, 350].map((at) => ({ at, from: 660, to: 720 })),
    ...[150, 250].map((at) => ({ at, from: 700, to: 720 })),
  ],
  width: 595,
  height: 842,
});
const names = [textAt('Kurs', 55, 706), textAt('Termin', 155, 706), textAt('Preis', 255, 706)];
const row = [textAt('Yoga', 55, 686), textAt('Montag', 155, 686), textAt('12,50 €', 255, 686)];

test('cells without lines between them are parted, unless they hold several rows or a text written over them', () => {
  const countOf = (items: typeof row, written?: Parameters<typeof partOpenCells>[2]) =>
    partOpenCells(table, items, written).placed.length;
  expect(countOf([...names, ...row])).toBe(6);
  expect(countOf([...names, ...row, textAt('für alle', 55, 672)])).toBe(6);
  // Both prices have texts beside them and lie 14 apart, more than 0.8 of the size 10, so they
  // count as two rows.
  expect(countOf([...names, ...row, textAt('Freitag', 155, 672), textAt('15,00 €', 255, 672)])).toBe(4);
  // The written text covers 95 points of the second column and 40 of the third, both more than its
  // size.
  expect(countOf([...names, ...row], [{ origin: [155, 686], end: [290, 686], userSize: 10 }])).toBe(4);
});

/*
 * Gives `cornersOf` the same rectangle with its corners in three orders and expects one order
 * back.
 */
import { PDFContext } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { cornersOf } from './text-markup.ts';

const [UPPER_LEFT, UPPER_RIGHT, LOWER_LEFT, LOWER_RIGHT] = [
  [10, 30],
  [60, 30],
  [10, 20],
  [60, 20],
];

test.each([
  ['line by line', [UPPER_LEFT, UPPER_RIGHT, LOWER_LEFT, LOWER_RIGHT]],
  ['against the clock', [LOWER_LEFT, LOWER_RIGHT, UPPER_RIGHT, UPPER_LEFT]],
  ['with the clock', [UPPER_LEFT, UPPER_RIGHT, LOWER_RIGHT, LOWER_LEFT]],
])('a line under text stays there where a program gives the corners %s', (_, quad) => {
  // In the orders that go round, the two edges run against each other: 50 * -50 is below 0, which
  // triggers the sorting.
  const annot = PDFContext.create().obj({ Rect: [10, 20, 60, 30], QuadPoints: quad.flat() });
  expect(cornersOf(annot)).toEqual([[UPPER_LEFT, UPPER_RIGHT, LOWER_LEFT, LOWER_RIGHT]]);
});

/*
 * Checks isHeaderPart for a row that a ruled line parts from its table: borders shared by both
 * rows make it header, while the same row without borders, or a lone text within them, is refused.
 */
import { expect, test } from 'vitest';
import type { Column } from '../table-columns.ts';
import { isHeaderPart } from './rows-above.ts';

const rowAt = (baseline: number, ...texts: [text: string, left: number][]) => {
  const pieces = texts.map(([text, left]) => {
    const word = { text, left, right: left + 5 * text.length };
    return { ...word, words: [word], size: 10, bold: false };
  });
  return { pieces, baseline, size: 10, left: pieces[0].left, right: pieces[pieces.length - 1].right };
};

test('below a line a table keeps the units of its columns where the same borders run down beside both', () => {
  const rows = [
    rowAt(700, ['Neuwied', 50], ['4275', 200], ['2653', 260], ['90,4', 330]),
    rowAt(685, ['Kusel', 50], ['3888', 200], ['2104', 260], ['50,1', 330]),
  ];
  const columns: Column[] = [
    [50, 85],
    [200, 220],
    [260, 280],
    [330, 350],
  ];
  const across = [{ at: 711, from: 45, to: 355 }];
  // Both run from 680 to 730 and so pass the rows at 700 and 716; isFramed asks for more than one
  // shared border.
  const borders = [150, 305].map((at) => ({ at, from: 680, to: 730 }));
  const units = rowAt(716, ['Anzahl', 225], ['%', 340]);
  const isPart = (row: typeof units, vertical: typeof borders) =>
    isHeaderPart(row, { rows, columns, blank: 0.28 }, { horizontal: across, vertical });
  expect(isPart(units, borders)).toBe(true);
  expect(isPart(units, [])).toBe(false);
  // A single piece above the line at 711 stays out in spite of the borders.
  const caption = rowAt(716, ['der Landkreise im Überblick', 50]);
  expect(isPart(caption, borders)).toBe(false);
});

/*
 * Checks when lines above the first amount are rows of details and when they are wrapped names of
 * two columns, from pairs of name and value set 12 points apart.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

const RULINGS = { horizontal: [], vertical: [], width: 595, height: 842 };

/**
 * An empty name places no item at all, so its line holds a single text, as a wrapped value does.
 */
const rowsOf = (lines: readonly (readonly [string, string])[]) => {
  const items = lines.flatMap(([name, value], index) =>
    lineOf(700 - 12 * index, ...(name ? [[name, 50] satisfies LineText] : []), [value, 160]),
  );
  return flowPageOf({ items, rulings: RULINGS, boldFonts: new Set() }).flatMap((stretch) =>
    stretch.flatMap((part) => ('kind' in part ? part.rows : [])),
  );
};

// Two signs are enough for countNames, and here the values share their left edge at 160 while
// "640,00 €" carries a unit.
test('details without an amount keep a row each above those with one, and a wrapped value its cell', () => {
  const lines = [
    ['Vermieter', 'Hansen GmbH'],
    ['Mieter', 'Ida Haas'],
    ['Lage', 'ruhig'],
    ['Wohnung', 'Gartenweg 117, drittes'],
    ['', 'Obergeschoss'],
    ['Kaltmiete', '640,00 €'],
    ['Kaution', '1.920,00 €'],
  ] as const;
  expect(rowsOf(lines)).toEqual([
    ...lines.slice(0, 3),
    ['Wohnung', 'Gartenweg 117, drittes Obergeschoss'],
    ...lines.slice(5),
  ]);
});

// Two lines are fewer than FEWEST_LINES, and "412" has no unit, so neither of these signs speaks
// for details.
test('names of two columns on two lines stay one row', () => {
  const lines = [
    ['Name des', 'Anzahl der'],
    ['Betriebs', 'Beschäftigten'],
    ['Hansen GmbH', '412'],
    ['Meier KG', '38'],
    ['Vogt KG', '7'],
  ] as const;
  expect(rowsOf(lines)).toEqual([['Name des Betriebs', 'Anzahl der Beschäftigten'], ...lines.slice(2)]);
});

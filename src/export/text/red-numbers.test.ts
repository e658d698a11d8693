/*
 * Checks that `withOtherRedDigits` changes numbers over red stretches and no others.
 */
import { expect, test } from 'vitest';
import { withOtherRedDigits } from './red-numbers.ts';
import { lineOf } from './tables/text-line-fixture.ts';

test('a red amount is told from the number of the next column right behind it', () => {
  const items = lineOf(700, ['472,29 1000 Kasse', 50], ['12 500', 200], ['7,00', 260]);
  const red = [
    [50, 80],
    [200, 230],
  ].map(([from, to]): [[number, number], [number, number]] => [
    [from, 700],
    [to, 700],
  ]);
  // A 9 turns into 8, other digits go up by one. The blank parts 12 from 500, so both change; 1000
  // lies behind the end of its stretch.
  expect(withOtherRedDigits(items, red).map(({ str }) => str)).toEqual(['472,28 1000 Kasse', '13 501', '7,00']);
});

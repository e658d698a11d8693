/*
 * Checks that boxes standing slightly askew still share a row or column: the middle of a, 25, lies
 * above the lower edge of b, 32, so both are one row.
 */
import { expect, test } from 'vitest';
import { inReadingOrder } from './whole-form.ts';

test.each([
  ['R', 'a b c d'],
  ['C', 'a c b d'],
] as const)('fields that stand a little askew are in one row or column: %s', (order, expected) => {
  const place = (name: string, left: number, top: number) => ({ name, rect: { left, top, width: 80, height: 20 } });
  const places = [place('d', 205, 98), place('b', 200, 12), place('a', 10, 15), place('c', 4, 100)];
  const names = inReadingOrder(places, order).map(({ name }) => name);
  expect(names.join(' ')).toBe(expected);
});

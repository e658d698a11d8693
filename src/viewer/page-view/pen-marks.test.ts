/*
 * Groups six strokes by distance and checks both the groups and their order.
 */
import { expect, test } from 'vitest';
import { marksOf } from './pen-marks.ts';

const stroke = (name: string, ...points: number[]) => ({ name, points: points.map((part) => part / 1000) });

test('strokes that lie apart are drawings of their own, those that are near or joined by another stay together', () => {
  // On 1000 pixels, "line between" starts 40 after "i" and ends 20 before "far word", joining
  // them; "circle" stays 160 away.
  const strokes = [
    stroke('H', 100, 100, 100, 140),
    stroke('circle', 600, 600, 700, 700),
    stroke('i', 130, 110, 130, 140),
    stroke('far word', 400, 100, 440, 140),
    stroke('dot', 130, 95),
    stroke('line between', 170, 150, 380, 150),
  ];
  const names = marksOf(strokes, [1000, 1000]).map((mark) => mark.map(({ name }) => name));
  expect(names).toEqual([['circle'], ['H', 'i', 'far word', 'dot', 'line between']]);
});

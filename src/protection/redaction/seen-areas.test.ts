/*
 * Checks that marks which overlap or touch merge into whole-point areas, so that a name inside a
 * block leaves no trace.
 */
import { expect, test } from 'vitest';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { seenAreas } from './seen-areas.ts';

// In the last case both lines cover y 112 to 114, and that thin strip is left out as a seam.
test.each<[string, Rect[], Rect[]]>([
  [
    'a name in a block',
    [
      [60.2, 100.1, 300.7, 200],
      [91.53, 140, 157.21, 154],
    ],
    [[60, 100, 301, 200]],
  ],
  [
    'words that touch',
    [
      [120.4, 100, 180, 114],
      [60, 100, 120.6, 114],
    ],
    [[60, 100, 180, 114]],
  ],
  [
    'words apart',
    [
      [60, 100, 80, 114],
      [84, 100, 90, 114],
    ],
    [
      [60, 100, 80, 114],
      [84, 100, 90, 114],
    ],
  ],
  [
    'lines that overlap',
    [
      [200, 112, 300, 126],
      [60, 100, 250, 114],
    ],
    [
      [60, 100, 250, 112],
      [200, 114, 300, 126],
    ],
  ],
])('%s: only the outline of the black is told', (_name, marks, seen) => {
  // Order counts too: lower areas first, then from left to right.
  expect(seenAreas(marks)).toEqual(seen);
});

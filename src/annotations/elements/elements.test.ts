/*
 * Checks places, sizes and text changes against worked numbers, all with one cropped page and one
 * own text of two lines.
 */
import { expect, test } from 'vitest';
import type { OwnText } from '../../editing/own-text/own-text.ts';
import { changedRect, measureOwnTextBox, type Sheet, seenBox } from './element-geometry.ts';
import { ownTextChanges } from './text-change.ts';

const sheet: Sheet = { crop: [10, 20, 310, 220], turn: 0 };
const own: OwnText = {
  id: 'a',
  page: 1,
  text: 'Frist: Mai\n2027',
  x: 50,
  y: 100,
  angle: 0,
  style: { font: { family: 'sans', bold: false, italic: false }, size: 11, color: [0, 0, 0] },
  layout: { leading: 1.5, align: 'right' },
  runs: [{ text: 'Frist: ' }, { text: 'Mai\n2027', bold: true, size: 14 }],
};

// Unturned, left is 50 - 10 = 40 and top is 220 - 60 = 160. Turned by 90°, left runs along the
// page's y, 40 - 20 = 20, and top along its x, 50 - 10 = 40.
test.each([
  [0, 40, 160, [15, 40, 45, 60]],
  [90, 20, 40, [50, 25, 80, 45]],
] as const)('places count from the corner that is seen on a cropped page turned by %i°', (turn, left, top, moved) => {
  expect(seenBox({ ...sheet, turn }, [50, 40, 80, 60])).toMatchObject({ left, top });
  expect(changedRect({ ...sheet, turn }, [50, 40, 80, 60], { left: 5 })).toEqual(moved);
});

test('a text is as wide as its longest line', () => {
  // The longest line has 10 letters: 10 × 11 × 0.55 = 60.5.
  expect(seenBox(sheet, measureOwnTextBox(own)).width).toBeCloseTo(60.5);
});

test('a change of a text leaves what it does not name', () => {
  const { runs, layout, style } = own;
  // Left 5 on a crop starting at 10 gives x 15.
  expect(ownTextChanges(own, sheet, { place: { left: 5 } })).toEqual({ x: 15, y: 100, style, layout, runs });
  // A size for the whole text takes the run's own size of 14 away but leaves it bold.
  expect(ownTextChanges(own, sheet, { size: 20 }).runs).toEqual([runs![0], { text: 'Mai\n2027', bold: true }]);
  expect(ownTextChanges(own, sheet, { leading: 1.25, width: 60.54 }).layout).toEqual({ width: 60.5, align: 'right' });
});

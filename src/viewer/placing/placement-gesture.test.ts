/*
 * Checks with plain numbers how presses turn into picks: first the Shift constraint, then the box
 * and click flag of a drag, then the end of a series. The tests share one made-up page, whose
 * `toPdf` halves pixels and flips y.
 */
import { expect, test } from 'vitest';
import { constrainPlacePoint, endsSeries, pickOfDrag, pickOfPoints, type ScreenPoint } from './placement-gesture.ts';
import type { PlacementMode } from './placement-mode.ts';

const request = (preview?: PlacementMode['preview']): PlacementMode => ({ mode: 'drag', preview, onPlace: () => {} });
/** A page 400 pixels high at double size. */
const page = { page: 7, scale: 2, toPdf: ([x, y]: ScreenPoint): [number, number] => [x / 2, (400 - y) / 2] };

// The line keeps its length of 40.112 at 0°, the arrow its 41.725 at 135°. The rect takes the
// longer side, 30. Without a preview a box is assumed, and a dy of 0 counts as positive, hence
// [-5, 5].
test.each<[PlacementMode['preview'], ScreenPoint, ScreenPoint]>([
  ['line', [40, 3], [40.112, 0]],
  ['arrow', [-30, 29], [-29.504, 29.504]],
  ['rect', [30, -10], [30, -30]],
  [undefined, [-5, 0], [-5, 5]],
  ['field', [30, 10], [30, 10]],
])('Shift straightens %s', (preview, current, expected) => {
  const [x, y] = constrainPlacePoint(request(preview), [0, 0], current, true);
  expect(x).toBeCloseTo(expected[0], 2);
  expect(y).toBeCloseTo(expected[1], 2);
});

test('a drag in any direction gives a box with the smaller values first', () => {
  expect(pickOfDrag(page, [100, 300], [20, 100])).toEqual({
    page: 7,
    rect: [10, 50, 50, 150],
    start: [50, 50],
    end: [10, 150],
    scale: 2,
    click: false,
  });
  // Moves of 3.6 and exactly 4 pixels lie on either side of the slop, which itself already counts
  // as a drag.
  expect(pickOfDrag(page, [100, 300], [102, 303]).click).toBe(true);
  expect(pickOfDrag(page, [100, 300], [100, 304]).click).toBe(false);
});

test('an area needs three points, a path two', () => {
  const corners: ScreenPoint[] = [
    [0, 400],
    [100, 400],
  ];
  expect(pickOfPoints(request('polygon'), page, corners)).toBeNull();
  expect(pickOfPoints(request('polyline'), page, corners)).toMatchObject({ end: [50, 0], rect: [0, 0, 50, 0] });
});

test('only a quick second click on the last point ends a series', () => {
  expect(endsSeries([10, 10], 1000, [12, 12], 1399)).toBe(true);
  // The limits are exclusive: 400 ms is too late, and 6 pixels, below, too far.
  expect(endsSeries([10, 10], 1000, [12, 12], 1400)).toBe(false);
  expect(endsSeries([10, 10], 1000, [16, 10], 1100)).toBe(false);
  expect(endsSeries(undefined, 0, [10, 10], 100)).toBe(false);
});

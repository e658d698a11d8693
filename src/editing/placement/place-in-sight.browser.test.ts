/*
 * Checks that the view scrolls until the whole cell of a place can be seen, with some room at its
 * left and top. The page is shown at double scale so that it exceeds the window.
 */
import { afterEach, expect, test } from 'vitest';
import {
  A3,
  makePages,
  openTestDocument,
  pageDrawn,
  type ShownView,
  showDocument,
} from '../../viewer/view-fixture.tsx';
import { bringPlaceIntoSight } from './place-in-sight.ts';
import { placementGeometry } from './placement-geometry.ts';

let shown: ShownView | undefined;
afterEach(() => shown?.close());

test('the next place of a form comes into sight, also where the page is wider than the window', async () => {
  const doc = await openTestDocument(await makePages([A3]));
  shown = await showDocument(doc);
  const { container } = shown.entry;
  shown.entry.viewer.currentScale = 2;
  await pageDrawn(shown.entry, 1);
  // Bottom right, top left, bottom left: the second place needs scrolling back in both directions,
  // the third only down.
  const places = [
    [700, 60],
    [40, 900],
    [40, 60],
  ].map(([x, y]) => ({ page: 1, x, y, size: 9, angle: 0, cell: { x1: x, y1: y, x2: x + 90, y2: y + 16 } }));
  for (const place of places) {
    bringPlaceIntoSight(doc.id, place);
    const { left, top, width, height } = placementGeometry(doc.id, place)!.cell!;
    const { scrollLeft, scrollTop, clientWidth, clientHeight } = container;
    expect(Math.min(left - scrollLeft, top - scrollTop)).toBeGreaterThan(0);
    expect(left + width).toBeLessThanOrEqual(scrollLeft + clientWidth);
    expect(top + height).toBeLessThanOrEqual(scrollTop + clientHeight);
  }
});

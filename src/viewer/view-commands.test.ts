/*
 * Checks zoom steps, page limits, rotation and the default view state without the engine. A plain
 * object with three fields is registered as the viewer of 'doc', and the commands are judged by
 * what they write to it.
 */
import { afterEach, expect, test } from 'vitest';
import { registerViewer, unregisterViewer, type ViewerEntry } from './registry.ts';
import { goToPage, nextZoomStep, rotateView } from './view-commands.ts';
import { readViewState, viewStore } from './view-store.ts';

function showFakeViewer(pagesCount: number) {
  const viewer = { pagesCount, currentPageNumber: 5, pagesRotation: 0 };
  registerViewer('doc', { viewer } as unknown as ViewerEntry);
  return viewer;
}

afterEach(() => unregisterViewer('doc'));

test.each([
  [1.2, 1, 1.25],
  [1.2, -1, 1.1],
  [0.9995, 1, 1.1],
  [1.0005, -1, 0.9],
  [8, 1, 8],
  [0.1, -1, 0.1],
])('from a scale of %d, direction %i leads to %d', (scale, direction, expected) => {
  expect(nextZoomStep(scale, direction)).toBe(expected);
});

test.each([
  [0, 1],
  [2.6, 3],
  [Number.MAX_SAFE_INTEGER, 12],
])('page %d of 12 is page %i', (wanted, shown) => {
  const viewer = showFakeViewer(12);
  goToPage('doc', wanted);
  expect(viewer.currentPageNumber).toBe(shown);
});

// Turning by -90 from 0 gives (0 - 90 + 360) % 360 = 270, never a negative angle.
test('commands do nothing without a view or without pages', () => {
  goToPage('gone', 3);
  const viewer = showFakeViewer(0);
  goToPage('doc', 3);
  expect(viewer.currentPageNumber).toBe(5);
  rotateView('doc', -90);
  expect(viewer.pagesRotation).toBe(270);
});

test('a view that has not reported yet has the default state, also after it was dropped', () => {
  viewStore.getState().set('doc', { page: 7 });
  expect(readViewState('doc')).toMatchObject({ page: 7, scaleValue: 'auto', ready: false });
  viewStore.getState().drop('doc');
  expect(readViewState('doc').page).toBe(1);
});

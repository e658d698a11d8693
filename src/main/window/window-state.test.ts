/*
 * Checks that stored window bounds, whether usable, outdated or damaged, end up within one of two
 * displays that stand side by side.
 */
import { expect, test } from 'vitest';
import { clampToDisplays } from './window-state.ts';

/**
 * Starting at 25 shows whether the origin is added: a centred height of 900 gives 25 + 100 / 2 =
 * 75.
 */
const primary = { x: 0, y: 25, width: 1600, height: 1000 };
const small = { x: 1600, y: 0, width: 640, height: 480 };

// "Partly outside" has its centre at 1100 + 450 = 1550, still on the primary display, so x becomes
// 1600 - 900 = 700.
test.each([
  ['nothing stored', {}, { x: 80, y: 75, width: 1440, height: 900 }],
  ['where it stood', { x: 10, y: 40, width: 800, height: 600 }, { x: 10, y: 40, width: 800, height: 600 }],
  ['larger than the display', { x: -50, y: 0, width: 1700, height: 1100 }, primary],
  ['partly outside', { x: 1100, y: 30, width: 900, height: 600 }, { x: 700, y: 30, width: 900, height: 600 }],
  ['on a display smaller than the smallest window', { x: 1650, y: 10, width: 500, height: 400 }, small],
  [
    'on a display that is gone',
    { x: 5000, y: 0, width: 800, height: 600 },
    { x: 400, y: 225, width: 800, height: 600 },
  ],
  ['damaged', { x: '1', y: null, width: Number.NaN, height: 10 }, { x: 80, y: 265, width: 1440, height: 520 }],
])('a window opens on a display that is there: %s', (_case, stored, expected) => {
  expect(clampToDisplays(stored, [primary, small])).toEqual({ ...expected, maximized: false });
});

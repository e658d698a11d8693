/*
 * Checks which neighbouring boxes `closeGaps` joins by widening the first of them.
 */
import { expect, test } from 'vitest';
import { closeGaps } from './close-gaps.ts';

test('a marked line has no gaps, but columns and lines stay apart', () => {
  const box = (x: number, y: number) => ({ x, y, width: 0.2, height: 0.02 });
  // The first gap is 0.31 − 0.1 − 0.2 = 0.01, within the height of 0.02, so that box grows to
  // 0.21. The next gap of 0.09 is too wide, and the last box lies further left, on another line.
  const boxes = [box(0.1, 0.5), box(0.31, 0.501), box(0.6, 0.5), box(0.1, 0.53)];
  expect(closeGaps(boxes).map(({ width }) => width.toFixed(2))).toEqual(['0.21', '0.20', '0.20', '0.20']);
});

/*
 * Checks that a date split over two lines counts as running text, while a short name above a year
 * and town counts as lines ended on purpose.
 */
import { expect, test } from 'vitest';
import { areOwnLines } from './own-lines.ts';

test.each([
  ['Premiere am 12. September', '2026, danach bis Dezember', false],
  ['Die Premiere ist am 12.', 'September im Theater', false],
  ['Kleines Theater', '2026 Musterstadt', true],
])('whether "%s" ends on purpose before "%s": %s', (text, next, isOwn) => {
  const lines = [text, next].map((line) => ({ text: line, size: 10, width: 100, firstWordWidth: 20 }));
  expect(areOwnLines(lines, 150, { width: 150, isFilled: false })).toBe(isOwn);
});

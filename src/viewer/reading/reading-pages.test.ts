/*
 * Checks the steps of the type size without a browser: between sizes, at both ends and beyond.
 */
import { expect, test } from 'vitest';
import { nextReaderSize } from './reading-pages.ts';

test.each([
  [17, 1, 20],
  [17, -1, 16],
  [15, -1, 15],
  [28, 1, 28],
  [30, -1, 16],
] as const)('from %d px, step %i gives %d px', (size, direction, expected) => {
  expect(nextReaderSize(size, direction)).toBe(expected);
});

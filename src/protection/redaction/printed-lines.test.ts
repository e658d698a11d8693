/*
 * Checks how rows of pixels are grouped into lines, how the line for a baseline is chosen and
 * which ink belongs to a line. No scan is needed: ink counts are drawn as rows of ones, and lines
 * are given as spans of rows. The expected results follow from the shares at the top of the tested
 * module.
 */
import { expect, test } from 'vitest';
import { isOnLine, lineSpans, nearestLine } from './printed-lines.ts';

/** From top to bottom, how many pixels of "01.01.2026." are ink at 200 dpi. */
const DATE = [31, 54, 53, 47, 44, 42, 40, 42, 42, 44, 40, 40, 38, 39, 37, 38, 43, 52, 105, 94];
const SMALL_LETTERS = [50, 80, 60, 50, 50, 50, 50, 60, 80, 60];
/**
 * The two empty rows keep the blocks apart. Down to the second block's first row it is 20 rows,
 * less than 0.85 × 25 = 21.25, so by height alone that row could still join the first.
 */
const TAILS = [12, 12, 12, 10, 10, 0, 0, 14, 14, 14];

test.each([
  ['digits with dark feet are one line', DATE, 1],
  ['tails and tall letters between two lines join neither', [...SMALL_LETTERS, ...TAILS, ...SMALL_LETTERS], 2],
])('%s', (_, counts, expected) => {
  const width = 110;
  const data = Uint8Array.from(counts.flatMap((count) => Array.from({ length: width }, (_, x) => (x < count ? 1 : 0))));
  const spans = lineSpans({ data, width, height: counts.length }, [0, width], 25);
  expect(spans).toHaveLength(expected);
  expect([spans[0][0], spans.at(-1)?.[1]]).toEqual([0, counts.length]);
});

test('where recognition took two rows for one of large letters, their distance tells how large they are', () => {
  const rows: [number, number][] = [
    [10, 30],
    [50, 70],
  ];
  // At scale 38 the lines are 40 / 38 = 1.05 apart, too far to give a size; at 60 it is 0.67,
  // below 0.85. Baseline 54 is 0.27 from one line and 0.4 from the other, too alike to be sure.
  const [printed, recognised, between] = [38, 60, 60].map((scale, at) => nearestLine(rows, [70, 74, 54][at], scale));
  expect([printed, recognised, between?.isSure]).toEqual([
    { own: rows[1], isSure: true, size: undefined },
    { own: rows[1], isSure: true, size: 40 / 60 },
    false,
  ]);
});

test('accents belong to a line, but not the letters of one above that a rule hides', () => {
  const own: [number, number] = [49, 61];
  // The last three lie 20, 21 and 16 rows above the line, more than 0.5 × 29 = 14.5.
  const isOwn = (top: number, bottom: number) => isOnLine([top, bottom], own, [own], 29);
  expect([isOwn(42, 60), isOwn(38, 42), isOwn(12, 29), isOwn(17, 28), isOwn(25, 33)]).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

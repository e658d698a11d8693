/*
 * Checks both ways of putting a large first letter back to its word: on the word's baseline, from
 * which `groupTextLines` then makes lines, and right before the word in reading order. Letters
 * that only look like such a beginning must leave the items as they were.
 */
import { expect, test } from 'vitest';
import { withInitialsInLine, withInitialsInPlace } from './initials.ts';
import type { PageTextItem } from './page-text-items.ts';
import { groupTextLines } from './text-lines.ts';

const text = (str: string, x: number, y: number, size = 10, width = str.length * size * 0.5): PageTextItem => ({
  str,
  transform: [size, 0, 0, size, x, y],
  width,
  height: size,
  fontName: 'f1',
  hasEOL: true,
});

/**
 * The "L" ends at 68, so the texts at 71 are beside it: one rises 14 above its baseline, the other
 * stands level with it. "Advent" is too large to count, as 20 * 1.7 exceeds 30.
 */
const NEWSLETTER = [
  text('L', 50, 686, 30, 18),
  text('Advent', 50, 740, 20),
  text('iebe Gemeinde, wieder', 71, 700),
  text('neigt sich ein Jahr dem', 71, 686),
  text('Ende zu.', 50, 672),
];

const lines = (items: readonly PageTextItem[]) => groupTextLines(withInitialsInLine(items)).map((line) => line.text);

test('a first letter over two lines begins the word beside its top', () => {
  expect(lines(NEWSLETTER)).toEqual(['Liebe Gemeinde, wieder', 'Advent', 'neigt sich ein Jahr dem', 'Ende zu.']);
  expect(new Set(groupTextLines(withInitialsInLine(NEWSLETTER)).map(({ origin }) => Math.round(origin[0])))).toEqual(
    new Set([50]),
  );
  // A bar stands for `hasEOL`, which the letter must lose for its word to go on.
  expect(withInitialsInPlace(NEWSLETTER).map(({ str, hasEOL }) => (hasEOL ? `${str}|` : str))).toEqual([
    'Advent|',
    'L',
    'iebe Gemeinde, wieder|',
    'neigt sich ein Jahr dem|',
    'Ende zu.|',
  ]);
});

// "Ahrens" begins with a capital, "max" stands too low, and "nergie" has no second line below it.
test.each([
  ['a letter of a register', [text('A', 50, 686, 30, 18), text('Ahrens, Ute', 71, 700), text('Albers, Jan', 71, 686)]],
  ['a letter with an index', [text('P', 50, 700, 20, 12), text('max', 62, 697)]],
  ['a letter beside a single line', [text('E', 50, 700, 20, 12), text('nergie', 62, 710)]],
])('%s stays apart', (_, items) => {
  expect(withInitialsInLine(items)).toEqual(items);
  expect(withInitialsInPlace(items)).toEqual(items);
});

/*
 * Checks how small raised or lowered texts join their line and how they are then written as plain
 * text, on items built by hand. The functions that change text or line ends get the result of
 * `withMarksInLine`, because they read the `mark` it sets; `withLoneMarksInLine` gets the raw
 * items.
 */
import { expect, test } from 'vitest';
import {
  withEndsBehindMarks,
  withLoneMarksInLine,
  withMarksInLine,
  withNotesApart,
  withRaisedNumbers,
} from './raised-marks.ts';

/** A word, and a smaller one right behind it. */
const written = (word: string, mark: string, rise: number, size = 7) => {
  // The word ends at 80, where the mark begins, so the gap is 0; a rise of 4 is 0.4 of the size
  // 10.
  const items = [
    { str: word, size: 10, x: 50, y: 500 },
    { str: mark, size, x: 80, y: 500 + rise },
  ].map(({ str, size, x, y }) => ({
    str,
    transform: [size, 0, 0, size, x, y],
    width: 30,
    height: size,
    fontName: 'f',
  }));
  return withRaisedNumbers(withMarksInLine(items))
    .map(({ str }) => str)
    .join('');
};

// "un" stays because its last letter doesn't stand alone, "Nr. " because it ends in a space,
// "034112345" because it has more than five characters. The drop of "SpO" is 0.5, allowed for one
// or two digits that touch their text, while other marks stop at 0.35.
test.each([
  ['7', '3', 4, '7³'],
  ['1.234,50', '1)', 4, '1.234,50¹)'],
  ['10', '-6', 4, '10⁻⁶'],
  ['K q', 'n', 4, 'K qⁿ'],
  ['un', 'n', 4, 'unn'],
  ['H', '2', -2, 'H₂'],
  ['SpO', '2', -5, 'SpO₂'],
  ['45,00', '*', 4, '45,00*'],
  ['Nr. ', '12', 4, 'Nr. 12'],
  ['☎', '0341', 3, '☎0341'],
  ['Tel.', '034112345', 3, 'Tel.034112345'],
  ['Seite', '12', 0, 'Seite12'],
])('"%s" and "%s" at %d points above it', (word, mark, rise, expected) => {
  expect(written(word, mark, rise)).toBe(expected);
});

test('the sign of a power is raised with its number where both have a font of their own', () => {
  const item = (str: string, size: number, x: number, y: number) => ({
    ...{ str, width: 0.5 * size * str.length, height: size, fontName: 'f' },
    transform: [size, 0, 0, size, x, y],
  });
  // With 4, sign and number rise equally; with 0 they differ by 4 points, more than 0.1 of the
  // size 10.
  const textOf = (rise: number) =>
    withRaisedNumbers(withMarksInLine([item('10', 10, 50, 100), item('−', 7, 60, 100 + rise), item('4', 7, 63.5, 104)]))
      .map(({ str }) => str)
      .join('');
  expect([textOf(4), textOf(0)]).toEqual(['10⁻⁴', '10−4']);
});

test('the number of a footnote stands apart from a text that begins with one', () => {
  const item = (str: string, size: number, x: number, y: number) => ({
    ...{ str, width: 0.5 * size * str.length, height: size, fontName: 'f' },
    transform: [size, 0, 0, size, x, y],
  });
  const textOf = (rise: number) =>
    withNotesApart(withMarksInLine([item('1', 6, 50, 100 + rise), item('1990 wurde', 8, 53, 100)]))
      .map(({ str }) => str)
      .join('');
  expect([textOf(3), textOf(0)]).toEqual(['1 1990 wurde', '11990 wurde']);
});

test('without known formulas, a power joins its line and the parts of a fraction stay where they are', () => {
  const item = (str: string, x: number, y: number, size = 10) => ({
    str,
    transform: [size, 0, 0, size, x, y],
    width: 0.5 * size * str.length,
    height: size,
    fontName: 'f',
  });
  const heights = (...items: ReturnType<typeof item>[]) => withLoneMarksInLine(items).map(({ mark }) => mark?.rise);
  expect(heights(item('72 m', 50, 500), item('2', 70, 504, 6), item(' und', 73, 500))).toEqual([
    undefined,
    4,
    undefined,
  ]);
  // The "2" starts at the same x as the "1" and 7.5 points lower, 1.25 of its size, so both count
  // as stacked.
  expect(heights(item('R =', 50, 500), item('1', 66, 504, 6), item('2', 66, 496.5, 6))).toEqual(
    Array(3).fill(undefined),
  );
});

test('an index below a power goes on in their line; a line that ends with a mark still ends', () => {
  const item = (str: string, x: number, y: number, size = 10, hasEOL = false) => ({
    ...{ str, hasEOL, width: 0.5 * size * str.length, height: size, fontName: 'f' },
    transform: [size, 0, 0, size, x, y],
  });
  // The "i" goes back to x 55, so the first line end stands between two marks and is dropped; the
  // second comes before "und", which is no mark.
  const items = [
    ...[item('x', 50, 500), item('2', 55, 504, 7, true), item('i', 55, 497.5, 7), item(' gilt für m', 59, 500)],
    ...[item('2', 114, 504, 7, true), item('und', 50, 485)],
  ];
  const text = withEndsBehindMarks(withMarksInLine(items)).map(({ str, hasEOL }) => str + (hasEOL ? '\n' : ''));
  expect(text.join('')).toBe('x2i gilt für m2\nund');
});

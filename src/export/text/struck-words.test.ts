/*
 * Strokes at known places are laid over one line of text, reckoned at 5 points a letter, and the
 * words or letters they strike are compared. The last test feeds such a stroke in as a ruling and
 * expects only the border to remain.
 */
import { expect, test } from 'vitest';
import { struckWords, withoutStrikes } from './struck-words.ts';

const text = { str: 'nur 120 € 90 €', transform: [10, 0, 0, 10, 100, 500], width: 70, height: 10, fontName: 'f' };

// "120 €" spans 120 to 145. The table's line is 380 points long, and the 70 points of text cover
// less than 0.6 of it.
test.each([
  ['through two words', { x1: 120, y1: 502.5, x2: 145, y2: 503.2 }, ['120 €']],
  ['below them', { x1: 120, y1: 498, x2: 145, y2: 499 }, []],
  ['of a table that crosses them', { x1: 20, y1: 502.5, x2: 400, y2: 503.2 }, []],
  ['as thick as a background', { x1: 120, y1: 498, x2: 145, y2: 508 }, []],
])('a line %s', (_, stroke, struck) => {
  expect(struckWords([text], [stroke])).toEqual(struck);
});

test.each([
  ['699,00684,30 €', 0, 6, '699,00'],
  ['699,00 €684,30 €', 0, 8, '699,00 €'],
  ['57 %', 0, 1, '5'],
  ['unwiderruflich', 0, 2, 'un'],
])('of "%s" only the old text is struck where the new one follows without a blank', (str, from, to, struck) => {
  // Stops are shares of the item's width, from 0 to 1: a stroke over six letters ends at 130,
  // exactly between the two prices.
  const letterStops = Array.from({ length: str.length + 1 }, (_, index) => index / str.length);
  const item = { ...text, str, width: 5 * str.length, letterStops };
  const stroke = { x1: 100 + 5 * from, x2: 100 + 5 * to, y1: 502.6, y2: 503.3 };
  expect(struckWords([item], [stroke])).toEqual([struck]);
});

test('a line through an old price is none of the table around it', () => {
  const [border, strike] = [
    { at: 497, from: 95, to: 175 },
    { at: 502.8, from: 120, to: 145 },
  ];
  expect(withoutStrikes({ horizontal: [border, strike], vertical: [] }, [text]).horizontal).toEqual([border]);
});

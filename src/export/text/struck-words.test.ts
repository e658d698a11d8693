import { expect, test } from 'vitest';
import { struckWords, withoutStrikes } from './struck-words.ts';

const text = { str: 'nur 120 € 90 €', transform: [10, 0, 0, 10, 100, 500], width: 70, height: 10, fontName: 'f' };

test.each([
  ['through two words', { x1: 120, y1: 502.5, x2: 145, y2: 503.2 }, ['120 €']],
  ['below them', { x1: 120, y1: 498, x2: 145, y2: 499 }, []],
  ['of a table that crosses them', { x1: 20, y1: 502.5, x2: 400, y2: 503.2 }, []],
  ['as thick as a background', { x1: 120, y1: 498, x2: 145, y2: 508 }, []],
])('a line %s', (_, stroke, struck) => {
  expect(struckWords([text], [stroke])).toEqual(struck);
});

test('a line through an old price is none of the table around it', () => {
  const [border, strike] = [
    { at: 497, from: 95, to: 175 },
    { at: 502.8, from: 120, to: 145 },
  ];
  expect(withoutStrikes({ horizontal: [border, strike], vertical: [] }, [text]).horizontal).toEqual([border]);
});

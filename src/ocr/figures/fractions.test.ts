/*
 * Checks when a misread percent sign becomes a fraction: the drawn ink, the text read and the
 * words beside it decide together. Each row holds the text as read, the boxes of ink under its
 * first word, and the result, where "?" marks a confidence below 70. The words are changed in
 * place, so the expectations read the same objects that were passed in.
 */
import { expect, test } from 'vitest';
import { drawn, lineOf, word } from '../words/drawn-words-fixture.ts';
import { mendFractions } from './fractions.ts';

type Box = Parameters<typeof drawn>[number];

/** The small digits of "½" and "¼" without their stroke, a percent sign with its rings, and a whole digit. */
const half = (x: number): Box[] => [
  [x, 40, x + 4, 50],
  [x + 14, 50, x + 24, 60],
];
const quarter = (x: number): Box[] => [
  [x, 40, x + 4, 50],
  [x + 14, 50, x + 24, 57],
  [x + 20, 57, x + 22, 60],
];
const ring = (x: number, y: number): Box[] => [
  [x, y, x + 9, y + 2],
  [x, y + 8, x + 9, y + 10],
  [x, y, x + 2, y + 10],
  [x + 7, y, x + 9, y + 10],
];
const percent = (x: number): Box[] => [...ring(x, 40), ...ring(x + 14, 50)];
const digit = (x: number): Box[] => [[x, 40, x + 8, 60]];
const dash = (x: number): Box[] => [[x, 50, x + 6, 52]];

// The ink tells what a read "1" was: with a digit drawn before "½" it stays, as in "1½", while
// over a lone "¼" it was the upper digit and goes. Before "Rabatt" the text stays and only the
// confidence drops.
test.each([
  ['% Tablette', half(20), '½? Tablette'],
  ['1% Tabletten', [...digit(8), ...half(20)], '1½? Tabletten'],
  ['|% Tablette', quarter(20), '¼? Tablette'],
  ['%" DN', [...half(20), [48, 40, 50, 46], [52, 40, 54, 46]], '½"? DN'],
  ['1-1%-%', [...digit(4), ...dash(15), ...digit(24), ...half(35), ...dash(62), ...quarter(71)], '1-1½-¼?'],
  ['1% Rabatt', [...digit(8), ...half(20)], '1%? Rabatt'],
  ['1% Rabatt', quarter(20), '1%? Rabatt'],
  ['1% Tablette', quarter(20), '¼? Tablette'],
  ['% Rabatt', percent(20), '% Rabatt'],
  ['5% Rabatt', [...digit(8), ...percent(20)], '5% Rabatt'],
] as [string, Box[], string][])('%s', (text, boxes, expected) => {
  const [first, ...others] = text.split(' ');
  const right = Math.max(...boxes.map(([, , x1]) => x1));
  // The first word must span its ink, as the shape is sought within its box.
  const words = [word(first, Math.min(...boxes.map(([x0]) => x0)), right), ...others.map((one) => word(one, 120, 200))];
  mendFractions(drawn(...boxes), [lineOf(...words)]);
  expect(words.map((one) => one.text + (one.confidence < 70 ? '?' : '')).join(' ')).toBe(expected);
});

// The gap of 6 counts as near, so "%" is skipped before its text or confidence is touched.
test('a percentage with a blank stays as it is, however blurred its sign is', () => {
  const words = [word('19', 4, 24), word('%', 30, 54)];
  mendFractions(drawn(...half(30)), [lineOf(...words)]);
  expect(words).toMatchObject([{ text: '19' }, { text: '%', confidence: 95 }]);
});

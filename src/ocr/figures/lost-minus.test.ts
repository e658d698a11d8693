/*
 * Draws boxes as the ink of a scan, puts a read figure beside them and checks whether addLostMinus
 * adds a sign to its text. The function mends the word object in place, so each test keeps hold of
 * the figure and looks at it afterwards. Digits are drawn 20 pixels high, and the limits for a
 * sign are shares of that height.
 */
import { expect, test } from 'vitest';
import { drawn, lineOf, word } from '../words/drawn-words-fixture.ts';
import { addLostMinus } from './lost-minus.ts';

test.each([
  ['a minus that stands apart', [62, 49, 72, 52], [], '-15,83'],
  ['a minus that a photo has blurred', [62, 48, 69, 53], [], '-15,83'],
  ['a minus that the box of the figure holds', [69, 49, 77, 52], [], '-15,83', 67],
  ['the minus of an amount with its tax code', [62, 49, 72, 52], [], '-15,83A'],
  ['the minus of a temperature', [62, 49, 72, 52], [], '-4°C'],
  ['a dash behind a word', [62, 49, 72, 52], [word('Summe', 10, 58)], '15,83'],
  ['the line of a cell', [62, 0, 64, 120], [], '15,83'],
  ['nothing', [0, 0, 1, 1], [], '15,83'],
  ['the dash between two days', [62, 49, 72, 52], [], '31.12.2026'],
  ['the dash of an empty cell', [60, 49, 70, 52], [], '4', 80, [74, 0, 76, 120]],
] as const)(
  '%s before a figure',
  (_, sign, before, expected, from: number = 80, ruling: readonly [number, number, number, number] = [0, 0, 1, 1]) => {
    const figure = word(expected.replace('-', ''), from, 140);
    // A ruling that isn't given is one pixel in the corner, and so is "nothing": pieces of up to
    // three pixels are dropped.
    const image = drawn([...sign], [...ruling], [80, 40, 90, 60], [95, 40, 140, 60]);
    addLostMinus(image, [lineOf(...before, figure)]);
    expect(figure.text).toBe(expected);
  },
);

test.each([
  ['among amounts with their sign behind them', ['12,00-', '8,10-', '7,77+'], '15,83-'],
  ['in prose', [], '15,83'],
])('a dash behind an amount %s', (_, others, expected) => {
  const figure = word('15,83', 80, 140);
  // Moved to rows of their own, since a word beside the figure would be in the way of its sign.
  const column = others.map((text) => ({ ...word(text, 80, 152), bbox: { x0: 80, x1: 152, y0: 90, y1: 110 } }));
  const image = drawn([80, 40, 125, 60], [130, 40, 140, 60], [143, 49, 152, 52], [158, 0, 160, 120]);
  addLostMinus(image, [lineOf(figure), lineOf(...column)]);
  expect(figure.text).toBe(expected);
});

// This "1" is 2 pixels wide, less than 0.15 of 20, and may pass for the line of a cell. Only a
// line that starts before the figure's box parts it from the dash.
test('a minus before a thin "1"', () => {
  const figure = word('10,07', 80, 140);
  addLostMinus(drawn([62, 49, 72, 52], [80, 40, 82, 60], [88, 40, 140, 60]), [lineOf(figure)]);
  expect(figure.text).toBe('-10,07');
});

// The minus sticks out by 10 of 20 pixels, 0.5, and 0.33 is enough. The stroke of the "4" has 0.4,
// but needs more than 0.5.
test.each([
  ['a minus that runs into its digit', '15,83', [[70, 49, 80, 52]], '-15,83'],
  ['a minus that was read as a "+"', '+15,83', [[70, 49, 80, 52]], '-15,83'],
  ['the stroke of a "4"', '45,83', [[72, 52, 80, 55]], '45,83'],
  [
    'a "+"',
    '15,83',
    [
      [56, 49, 74, 52],
      [64, 42, 66, 59],
    ],
    '15,83',
  ],
] as const)('%s', (_, text, sign, expected) => {
  const figure = word(text, 80, 140);
  const digits: [number, number, number, number][] = [
    [80, 40, 90, 60],
    [95, 40, 140, 60],
  ];
  addLostMinus(drawn(...sign.map((box): [number, number, number, number] => [...box]), ...digits), [lineOf(figure)]);
  expect(figure.text).toBe(expected);
});

test('a minus that was read as "_" stays for review', () => {
  const figure = word('_10,3°C', 80, 140);
  addLostMinus(drawn(), [lineOf(figure)]);
  expect(figure).toMatchObject({ text: '-10,3°C', confidence: 60 });
});

test.each([
  ['a dash', 62, 74, '-15,83'],
  ['a dash that touches the figure', 68, 80, '-15,83'],
  ['a speck', 68, 72, '15,83'],
])('%s that is thinner than the pixels of the scan', (_, from, to, expected) => {
  const figure = word('15,83', 80, 140);
  const image = drawn([80, 40, 90, 60], [95, 40, 140, 60]);
  // Between paper at 255 and ink at 0, thin ink begins below 204, so 180 counts. The speck is 4
  // pixels long, where 8 are needed.
  for (const y of [50, 51]) image.data.fill(180, y * image.width + from, y * image.width + to);
  addLostMinus(image, [lineOf(figure)]);
  expect(figure.text).toBe(expected);
});

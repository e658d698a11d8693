/*
 * Turns short texts into recognized lines, runs one of the checks on them and compares which words
 * have become doubtful, or how their text was mended. The checks change the words in place, so the
 * lines are looked at again after the call. Some judge a word by itself, others by its neighbours
 * or its column, and for those the tests set the boxes by hand.
 */
import { expect, test } from 'vitest';
import type { RecognizedLine } from '../words/words.ts';
import { offerBrokenIbans } from './account-numbers.ts';
import { mendAmountMarks } from './amount-marks.ts';
import { offerImpossibleFigures } from './impossible-figures.ts';
import { offerDoubtfulPowers } from './units.ts';

/**
 * Every word gets a box 40 wide and a blank of 10 behind it, however long its text is: the third
 * one runs from 100 to 140. All lines lie at the same height until a test moves them.
 */
function lineOf(text: string, confidence = 90): RecognizedLine {
  const bbox = { x0: 0, y0: 0, x1: 900, y1: 20 };
  const words = text.split(' ').map((word, index) => {
    return { text: word, confidence, bbox: { ...bbox, x0: 50 * index, x1: 50 * index + 40 } };
  });
  return { baseline: bbox, bbox, words };
}

/**
 * Words start at 90 or 96, so one below 70 was lowered by the check. An empty result means that
 * nothing was offered.
 */
const offeredOf = ({ words }: RecognizedLine) =>
  words.flatMap(({ text, confidence }) => (confidence < 70 ? [text] : [])).join(' ');

// One wrong digit, "0582" for "0532", breaks the check sum, and then all groups of the number are
// offered, but not the words around it.
test.each([
  ['Konto DE89 3704 0044 0532 0130 00', ''],
  ['IBAN: DE89 3704 0044 0532 0130 00 BIC COBADEFFXXX', ''],
  ['Konto DE89 3704 0044 0582 0130 00 bis', 'DE89 3704 0044 0582 0130 00'],
  ['Konto DEB9 3704 0044 0532 0130 00', 'DEB9 3704 0044 0532 0130 00'],
  ['Konto DES89 3704 0044 0532 0130 00', 'DES89 3704 0044 0532 0130 00'],
  ['Konto DE89370400440582013000.', 'DE89370400440582013000.'],
  ['IBAN AT61 1904 3002 3457 3207', 'AT61 1904 3002 3457 3207'],
  ['Kunde 4711 2024 2025 2026', ''],
])('of %s is offered: %s', (text, offered) => {
  const line = lineOf(text, 96);
  offerBrokenIbans([line]);
  expect(offeredOf(line)).toBe(offered);
});

// A bracket may close in a later word, as in "(0165 5512)", and "3)" numbers an item. Only
// brackets without a partner are offered.
test.each([
  ['Tel. (0165 5512', '(0165'],
  ['Tel. (0165 5512)', ''],
  ['3) Zucker 12,00]', '12,00]'],
  ['2.8.01.1981 01:5:3 19.% 12:05 1:5', '2.8.01.1981 01:5:3 19.%'],
])('of the torn figures in %s is offered: %s', (text, offered) => {
  const line = lineOf(text);
  offerImpossibleFigures([line]);
  expect(offeredOf(line)).toBe(offered);
});

// The comma behind the second date ends a clause and stays, as do those of the amounts.
test('the marks of a date are points', () => {
  const line = lineOf('01,12,2026 01.12,2026, 12,50 1.202,20');
  mendAmountMarks([line]);
  expect(line.words.map(({ text }) => text).join(' ')).toBe('01.12.2026 01.12.2026, 12,50 1.202,20');
});

// Only an "@" within a figure becomes a zero. An address and a price per piece keep theirs.
test('a zero with a dot in it is read as one and offered', () => {
  const line = lineOf('2.94@,-- 1@4,50€ hof@example.org 3 @ 2,50');
  mendAmountMarks([line]);
  expect(line.words.map(({ text }) => text).join(' ')).toBe('2.940,-- 104,50€ hof@example.org 3 @ 2,50');
  expect(offeredOf(line)).toBe('2.940,-- 104,50€');
});

// What is offered depends on how few differ: one amount without a sign among five is, but two
// among six are not.
test.each([
  ['among amounts with signs, one without is offered', ['-12,00', '+3,50', '498,07', '-1.047,01', '-7,10'], '498,07'],
  ['the same holds for signs behind them', ['12,00-', '3,50+', '498,07', '1.047,01-', '7,10-'], '498,07'],
  ['among amounts, one without its comma is offered', ['12,00', '-3,50', '-72723', '8,10', '1.047,01'], '-72723'],
  ['so is one with a colon in its place', ['12,00', '3:22', '498,07', '8,10', '7,10'], '3:22'],
  ['so is one whose tax code became a digit', ['12,00 B', '3,50B', '11,198', '8,10 A', '7,10 B'], '11,198'],
  ['so is one whose letters are torn', ['12,00', '4.1:3', '498,07', '8,10', '7,10'], '4.1:3'],
  ['whole numbers among others are right', ['120', '350', '1.198', '8,10', '710'], ''],
  ['among the numbers of items, signs and letters are offered', ['1', '2', '<', '4', '5', 'il', '7', '8'], '< il'],
  ['the sign that names their column is right', ['€', '1', '2', '3', '4', '5'], ''],
  [
    'among numbers with letters, one without is offered',
    ['T50-123', 'T50-310', '750-418', 'T12-001', 'T31-9'],
    '750-418',
  ],
  ['among mixed numbers, those without are right', ['T50-123', '4711', '750-418', 'T12-001', '81231'], ''],
  ['among values with a decimal, one without is offered', ['80,6', '1515', '4,8', '12,4', '7,1'], '1515'],
  ['among temperatures with a decimal, one without is offered', ['-2,5', '-20°C', '4,8°C', '12,4', '7,1'], '-20°C'],
  ['whole degrees are right', ['-12°C', '-20°C', '14°C', '12,4', '17°C'], ''],
  ['a power of ten without its raised digit is offered', ['12,5 10% µl', '10 mg'], '10%'],
  ['the units of a few figures are right', ['1', '2', 'kg', 'm', '5'], ''],
  ['a few credits in a column are right', ['12,00', '-3,50', '498,07', '-1.047,01', '-7,10', '-8,00'], ''],
])('%s', (_, texts, offered) => {
  const lines = texts.map((text, row) => {
    const line = lineOf(text);
    // Each text gets a row of its own, 30 below the last, so that they form a column instead of
    // lying on each other.
    for (const { bbox } of line.words) Object.assign(bbox, { y0: 30 * row, y1: 30 * row + 20 });
    return line;
  });
  offerImpossibleFigures(lines);
  expect(lines.map(offeredOf).filter(Boolean).join(' ')).toBe(offered);
});

// The figure starts at 40. A ";" that ends at 36 is 4 pixels away and may be what is left of a
// digit, but at 10 it is too far off.
test.each([
  [';', 36, '8,11'],
  [';', 10, ''],
  ['€', 36, ''],
])('with a "%s" that ends at %i before it, "8,11" may lack a digit', (sign, end, offered) => {
  const line = lineOf('8,11');
  Object.assign(line.words[0].bbox, { x0: 40, x1: 90 });
  line.words.unshift({ text: sign, confidence: 90, bbox: { x0: end - 6, x1: end, y0: 0, y1: 20 } });
  offerImpossibleFigures([line]);
  expect(offeredOf(line)).toBe(offered);
});

test.each([
  ['1.2', '80,6', '77.7'],
  ['77.7', 'Ziffer', '4.1'],
  ['Ab', '77.7', 'Leistungen'],
])('among values with commas, %s %s %s offers only a value in its own cell', (...texts) => {
  const lines = ['12,5 4,8 7,0', texts.join(' ')].map((text, row) => {
    const line = lineOf(text);
    // A distance in pixels: steps of 100 leave blanks of 60, as between cells, and steps of 50
    // leave 10, as between the words of a phrase.
    const isApart = texts[2] === '77.7' ? 100 : 50;
    for (const [index, { bbox }] of line.words.entries())
      Object.assign(bbox, { x0: isApart * index, x1: isApart * index + 40, y0: 30 * row, y1: 30 * row + 20 });
    return line;
  });
  offerImpossibleFigures(lines);
  expect(lines.map(offeredOf).join('')).toBe(texts[2] === '77.7' ? '77.7' : '');
});

// The three "m?" keep their confidence here. Only the power that looks certain is lowered.
test('where raised digits are unclear, one that was made out is offered, too', () => {
  const line = lineOf('m? m? m³ m? Heim');
  offerDoubtfulPowers([line]);
  expect(offeredOf(line)).toBe('m³');
});

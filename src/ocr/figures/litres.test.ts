/*
 * Checks when a stroke behind a figure is taken for the "l" of litres, first within one word, then
 * as a word of its own. Ink and text are given separately, so the same stroke can turn out
 * differently beside other words. In the results, "?" marks a confidence below 70.
 */
import { expect, test } from 'vitest';
import { drawn, lineOf, word } from '../words/drawn-words-fixture.ts';
import { readLitres } from './litres.ts';

type Box = Parameters<typeof drawn>[number];

/** A digit, and what may be a litre: as in most typefaces, with feet, and a "1" with its flag. */
const DIGIT: Box = [80, 40, 90, 60];
const plain = (x: number): Box[] => [[x, 40, x + 3, 60]];
const withFeet = (x: number): Box[] => [...plain(x + 2), [x, 58, x + 7, 60]];
/**
 * The flag juts out 2 to the left of the stem, so the ink begins before x.
 */
const inBold = (x: number): Box[] => [
  [x, 40, x + 6, 60],
  [x - 2, 43, x, 47],
];
const withFlag = (x: number): Box[] => [...plain(x + 4), [x, 42, x + 7, 46]];
/** A line between two words is longer. */
const stroke = (x: number): Box[] => [[x, 40, x + 2, 66]];

const readings = (words: readonly { text: string; confidence: number }[]) =>
  words.map(({ text, confidence }) => text + (confidence < 70 ? '?' : '')).join(' ');

// The gap behind the digit, which ends at 90, matters: with feet, 98 gives "5 l" and 97 stays
// "51". The telephone number and the date have the ink of the first row and stay whole.
test.each([
  ['"5 l"', '51', plain(98), '5? l?'],
  ['"5 l" with feet', '51', withFeet(98), '5? l?'],
  ['"51"', '51', withFlag(98), '51'],
  ['"51" of plain strokes', '51', plain(94), '51'],
  ['"51" with feet', '51', withFeet(97), '51'],
  ['"51" in bold type', '51', inBold(99), '51'],
  ['"51)"', '51)', plain(102), '51)'],
  ['a telephone number', '0161', plain(98), '0161'],
  ['bottles of 0,7 l', 'Fl.0,71', plain(98), 'Fl.0,7? l?'],
  ['a date', '15.12.1961', plain(98), '15.12.1961'],
])('%s that was read as one word', (_, text, boxes, expected) => {
  const line = lineOf(word(text, 80, 106));
  readLitres(drawn(DIGIT, ...boxes), [line]);
  // Read from the line, as one word may have become two.
  expect(readings(line.words)).toBe(expected);
});

// Most rows share one plain stroke, so the neighbours decide: "§", "Nr." or "BGB" keep the "I".
test.each([
  ['5 I,', plain(100), '5 l,'],
  ['5 | je', plain(100), '5 l je'],
  ['5 | 04109', stroke(100), '5 | 04109'],
  ['5 1 je', plain(100), '5 l? je'],
  ['5 1 je', withFeet(100), '5 l? je'],
  ['5 1 3', withFlag(100), '5 1 3'],
  ['§ 5 I', plain(100), '§ 5 I'],
  ['Nr. 5 I gilt', plain(100), 'Nr. 5 I gilt'],
  ['5 I BGB', plain(100), '5 I BGB'],
  ['5 I der', plain(100), '5 l? der'],
  ['the 5 I was', plain(100), 'the 5 I was'],
])('%s', (text, boxes, expected) => {
  const texts = text.split(' ');
  const at = texts.indexOf('5');
  // Puts "5" at 80 to 90, over the drawn digit, and the next word at 100, where the stroke is.
  const words = texts.map((one, index) => word(one, 80 + 20 * (index - at), 90 + 20 * (index - at)));
  const line = lineOf(...words);
  readLitres(drawn(DIGIT, ...boxes), [line]);
  expect(readings(line.words)).toBe(expected);
});

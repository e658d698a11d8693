/*
 * Sets words as the engine might read them against a drawn picture, and checks which are dropped,
 * parted or trimmed for the rulings in it. The filters return new lines, while partEdgeRulings
 * changes the word itself. What is a scribble is decided from text and confidence alone, without a
 * picture.
 */
import { expect, test } from 'vitest';
import { drawn, lineOf, word } from './drawn-words-fixture.ts';
import { mayBeSentence, partEdgeRulings, withoutFlatWords, withoutRulings, withoutScribbles } from './not-text.ts';

const textOf = (lines: { words: { text: string }[] }[]) => lines.flatMap(({ words }) => words.map(({ text }) => text));

test('the line of a table is no word, but a bar between two words is', () => {
  const line = lineOf(word('Tel.', 10, 50), word('|', 60, 64), word('Fax', 80, 120), word('|', 139, 140));
  // With words 20 pixels high, a ruling must be higher than 1.6 × 20 = 32. The bar at 61 has 26
  // and stays. The second "|" has no ink in its own box: the ruling at 131 is found with the wider
  // margin of 10, which starts at 129.
  const image = drawn([10, 40, 50, 60], [61, 38, 63, 64], [80, 40, 120, 60], [131, 0, 133, 120]);
  expect(textOf(withoutRulings(image, [line]))).toEqual(['Tel.', '|', 'Fax']);
});

test('the line of a cell within a word parts it, and letters as low as a line are none', () => {
  const joined = {
    ...word('72|m', 10, 90),
    symbols: [...'72|m'].map((text, index) => ({
      text,
      bbox: { x0: 10 + 20 * index, y0: 40, x1: 28 + 20 * index, y1: 60 },
    })),
  };
  // Of the heights 3 and 20 the common one is 20, so 3 lies below the limit of 0.3 × 20 = 6.
  const flat = { ...word('FAB', 120, 200), bbox: { x0: 120, y0: 70, x1: 200, y1: 73 } };
  const image = drawn([10, 40, 28, 60], [30, 40, 48, 60], [58, 0, 60, 120], [70, 40, 88, 60], [120, 70, 200, 73]);
  expect(textOf(withoutRulings(image, withoutFlatWords([lineOf(joined, flat)])))).toEqual(['72', 'm']);
});

test.each([
  ['[0156', [[12, 0, 14, 120]], '0156'],
  ['36,50]', [[118, 0, 120, 120]], '36,50'],
  [
    '(0156)',
    [
      [12, 38, 14, 64],
      [118, 38, 120, 64],
    ],
    '(0156)',
  ],
] as [string, Parameters<typeof drawn>, string][])(
  '%s beside the line of its cell, or in brackets',
  (text, boxes, expected) => {
    const size = 110 / text.length;
    const symbols = [...text].map((sign, index) => ({
      text: sign,
      bbox: { x0: Math.round(10 + size * index), y0: 40, x1: Math.round(10 + size * (index + 1)) - 2, y1: 60 },
    }));
    const read = { ...word(text, 10, 121), symbols };
    // The word is changed in place, so the check looks at the same object. The round brackets are
    // 26 high, too low for a ruling.
    partEdgeRulings(drawn([40, 40, 90, 60], ...boxes), [lineOf(read)]);
    expect(read.text).toBe(expected);
  },
);

test('a line that was read with very low certainty is left out, unless it is a figure or a sign', () => {
  // Certainty is weighted by length: the second line has (17 + 22 + 2) / 4, about 10, and its
  // single digits are below 90, so they don't save it. The "9" at 94 keeps its unit.
  const lines = [
    lineOf(word('EERE', 0, 9, 34)),
    lineOf(word('2', 0, 9, 17), word('TE', 0, 9, 11), word('4', 0, 9, 2)),
    lineOf(word('8,72', 0, 9, 40)),
    lineOf(word('-', 0, 9, 20)),
    lineOf(word('9', 0, 9, 94), word('µg/l', 0, 9, 17)),
    lineOf(word('Vermieterin', 0, 9, 25), word('kündigt heute', 0, 9)),
  ];
  expect(textOf(withoutScribbles(lines))).toEqual(['8,72', '-', '9', 'µg/l', 'Vermieterin', 'kündigt heute']);
});

test('of the lines left out, one of several words may be a sentence, which is worth a notice', () => {
  const blurred = ['Wer', 'hear', 'men', 'werten'].map((text) => word(text, 0, 9, 35));
  const clear = ['Der', 'Vertrag', 'wird', 'nicht'].map((text) => word(text, 0, 9, 95));
  // As unsure as a scribble, but just "TE" has two letters, and a sentence needs four such words.
  const specks = ['E', 'i', 'TE', 'l'].map((text) => word(text, 0, 9, 20));
  expect([blurred, clear, specks].map((words) => mayBeSentence(lineOf(...words)))).toEqual([true, false, false]);
});

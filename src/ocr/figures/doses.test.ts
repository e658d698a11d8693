/*
 * Draws the shapes of fractions from rectangles, gives mendDoses words as they might be read, and
 * checks the text and confidence it leaves in them. Doses are reached in two ways, both tested
 * here: below at least two names of times, or as four dose-like words in a row without names. The
 * last table checks namesOfTimes alone, which needs no picture.
 */
import { expect, test } from 'vitest';
import { drawn } from '../words/drawn-words-fixture.ts';
import { mendDoses, namesOfTimes } from './doses.ts';

const LINE = { y0: 40, y1: 60 };
/** The small digits of a fraction 24 pixels wide, the lower one with the foot of a 2 or a 4, and a "1". */
const SHAPES = {
  half: [
    [0, 40, 4, 50],
    [14, 50, 24, 60],
  ],
  quarter: [
    [0, 40, 4, 50],
    [14, 50, 24, 57],
    [20, 57, 22, 60],
  ],
  /** Its upper digit is a 3. */
  threeQuarters: [
    [3, 43, 9, 50],
    [0, 40, 9, 43],
    [14, 50, 24, 57],
    [20, 57, 22, 60],
  ],
  oneAndHalf: [
    [0, 40, 6, 60],
    [9, 40, 13, 50],
    [23, 50, 33, 60],
  ],
  one: [[6, 40, 12, 60]],
  // The ring above, the bar and what is seen of the ring below.
  percent: [
    [0, 40, 8, 42],
    [0, 48, 8, 50],
    [0, 40, 2, 50],
    [6, 40, 8, 50],
    [14, 50, 24, 60],
  ],
} satisfies Record<string, [number, number, number, number][]>;

const columnsOf = (...names: string[]) =>
  names.map((text, index) => ({
    text,
    confidence: 95,
    bbox: { x0: 60 + 70 * index, x1: 110 + 70 * index, y0: 10, y1: 30 },
  }));

// "125" keeps its text but is no plausible dose, so it becomes doubtful; "64%" has two digits
// before the sign and passes as a percentage without a look at its shape.
test.each([
  ['%', 'half', 'morgens', '½', true],
  ['1%', 'oneAndHalf', 'morgens', '1½', true],
  ['Ya', 'quarter', 'morgens', '¼', true],
  ['%', 'quarter', 'morgens', '¼', true],
  ['Ys', 'threeQuarters', 'nachts', '¾', true],
  ['%', 'one', 'morgens', '1', true],
  ['125', 'one', 'morgens', '125', true],
  ['2', 'one', 'morgens', '2', false],
  ['5%', 'percent', 'morgens', '5%', false],
  ['64%', 'half', 'morgens', '64%', false],
  ['1/2', 'half', 'morgens', '1/2', false],
  ['1%', 'oneAndHalf', 'Zins', '1%', false],
] as const)('%s with the shape of %s below "%s" is %s', (read, shape, name, expected, isOffered) => {
  const image = drawn(
    ...SHAPES[shape].map(([x0, y0, x1, y1]) => [60 + x0, y0, 60 + x1, y1] as [number, number, number, number]),
  );
  const dose = { text: read, confidence: 95, bbox: { x0: 60, x1: 94, ...LINE } };
  // A lone name makes no column, so "abends" stands beside it; "Zins" and "Rabatt" are no times,
  // and the dose below them is left alone.
  const lines = [columnsOf(name, name === 'Zins' ? 'Rabatt' : 'abends'), [dose]].map((words) => {
    const { y0, y1 } = words[0].bbox;
    const bbox = { x0: 0, x1: 300, y0, y1 };
    return { bbox, baseline: { ...bbox, y0: y1 }, words };
  });
  mendDoses(image, lines, []);
  expect(dose.text).toBe(expected);
  expect(dose.confidence < 70).toBe(isOffered);
});

test('words in a sentence name no columns, and a box to tick is no dose', () => {
  const word = (text: string, x0: number, y0: number) => ({
    ...{ text, confidence: 95 },
    bbox: { x0, x1: x0 + 12 * text.length, y0, y1: y0 + 20 },
  });
  const linesOf = (words: ReturnType<typeof word>[]) =>
    words.map((own) => ({ bbox: own.bbox, baseline: { ...own.bbox, y0: own.bbox.y1 }, words: [own] }));
  // Gaps of 6 pixels are less than 0.8 of the height, 16, so "und" rules out both names. Below a
  // column, "€" would become doubtful.
  const sentence = linesOf([word('morgens', 60, 10), word('und', 150, 10), word('abends', 192, 10), word('€', 60, 40)]);
  mendDoses(drawn(), sentence, []);
  expect(sentence[3].words[0].confidence).toBe(95);
  const sides = [60, 78].map((x): [number, number, number, number] => [x, 40, x + 2, 60]);
  const box = drawn(...sides, [60, 40, 80, 42], [60, 58, 80, 60]);
  const table = linesOf([word('morgens', 60, 10), word('abends', 200, 10)]);
  // The frame is 20 by 20, as high as the names and wide enough for a fraction, so only its shape
  // can rule it out. Its count is 400 less the hole of 16 by 16: 144.
  mendDoses(box, table, [{ x1: 60, y1: 40, x2: 80, y2: 60, count: 144 }]);
  expect(table).toHaveLength(2);
});

test.each([
  [
    ['2', '%', '0', '1'],
    ['2', '½', '0', '1'],
  ],
  [
    ['2%', '3%', '1%', '0%'],
    ['2%', '3%', '1%', '0%'],
  ],
  [
    ['%', '%', '%', '%'],
    ['%', '%', '%', '%'],
  ],
])('%s beside each other are %s', (read, expected) => {
  const words = read.map((text, index) => ({
    ...{ text, confidence: 95 },
    bbox: { x0: 60 * index, x1: 60 * index + 24, ...LINE },
  }));
  // Each word gets the shape of a half, even the digits, so what changes depends on the texts
  // alone: "2%" is no dose by itself, and a row of "%" has no digit.
  const image = drawn(
    ...words.flatMap(({ bbox: { x0 } }) =>
      SHAPES.half.map(([left, y0, right, y1]) => [x0 + left, y0, x0 + right, y1] as [number, number, number, number]),
    ),
  );
  const bbox = { x0: 0, x1: 300, ...LINE };
  mendDoses(image, [{ bbox, baseline: { ...bbox, y0: LINE.y1 }, words }], []);
  expect(words.map(({ text }) => text)).toEqual(expected);
});

test.each([
  ['zur Nacht', ['früh', 'abends', 'zur', 'Nacht'], 200],
  ['the short names', ['|Mo', 'Mi', 'Ab', 'zN'], 60],
  ['days', ['Mo', 'Di', 'Mi', 'Do'], undefined],
])('the columns of a list of medicines are found by %s', (_, names, left) => {
  // The third name starts at 60 + 2 * 70 = 200: the box of "Nacht" is widened to begin with "zur".
  const found = namesOfTimes(columnsOf(...names)).map(({ x0 }) => x0);
  if (left === undefined) expect(found).toEqual([]);
  else expect(found).toContain(left);
});

/*
 * Checks how figures from worn print are read again, joined, offered for review or given back
 * their dots. Signs are drawn as plain black boxes, so the picture tells places and sizes, while
 * the texts come from the lines and from a scripted engine. The functions change the lines they
 * are given, and the tests read the outcome from the same objects. A word's box therefore has to
 * fit the ink drawn for it, unless the case is about ink outside the box.
 */
import { expect, test } from 'vitest';
import type { OcrWorker } from '../ocr-worker.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from '../words/words.ts';
import { checkFigures } from './figures.ts';
import { offerImpossibleFigures } from './impossible-figures.ts';
import { addLostDots } from './lost-dots.ts';
import { readFiguresAgain } from './second-reading.ts';
import { joinSplitAmounts } from './split-amounts.ts';

type Piece = [x: number, y: number, width: number, height: number];

/** Black boxes on white paper. */
function picture(pieces: readonly Piece[]) {
  // One byte a pixel, row after row: 255 is paper, 0 is ink. Nothing is clipped, so a piece that
  // passes the right edge would go on in the next row.
  const image = { width: 400, height: 100, data: new Uint8Array(400 * 100).fill(255) };
  for (const [x, y, width, height] of pieces)
    for (let row = y; row < y + height; row++) image.data.fill(0, row * 400 + x, row * 400 + x + width);
  return image;
}

const boxOf = (x0: number, x1: number, y0 = 30, y1 = 62): PixelBox => ({ x0, y0, x1, y1 });

/**
 * Needs at least one word, and the words from left to right, as the line's box runs from the first
 * to the last. Its rows stay 30 to 62, also where the words are given others.
 */
function lineOf(...words: [text: string, confidence: number, bbox: PixelBox][]): RecognizedLine {
  const bbox = boxOf(words[0][2].x0, words[words.length - 1][2].x1);
  return { baseline: bbox, bbox, words: words.map(([text, confidence, box]) => ({ text, confidence, bbox: box })) };
}

/** An engine that gives these readings one after the other, each for all of the picture. */
function readingWorker(...texts: string[]): OcrWorker {
  // Each call takes the next text off the list, whatever part of the picture is asked for, so the
  // order of the texts is the order of the readings. Once the list is empty, the text is
  // undefined.
  const recognize = async () => {
    const line = lineOf([texts.shift()!, 95, boxOf(20, 60)]);
    return { blocks: [{ paragraphs: [{ lines: [line] }] }] };
  };
  return { languages: ['deu'], recognize };
}

const digit = (x: number): Piece => [x, 30, 18, 30];
/**
 * It begins within the digit's rows, 30 to 59, and ends six rows below them, at 65. The tests draw
 * points with it, too.
 */
const comma = (x: number): Piece => [x, 54, 6, 12];

// A different reading replaces the first when it comes twice, and is then doubtful. If the third
// reading agrees with the first, the amount stays at 95; if all three differ, the first text stays
// but is doubtful.
test.each([
  ['another amount, twice', ['85,85', '85,85'], '85,85', DOUBTFUL],
  ['another amount, and then the first again', ['85,85', '89,89'], '89,89', 95],
  ['each time another one', ['85,85', '86,85'], '89,89', DOUBTFUL],
  ['the same amount', ['89,89'], '89,89', 95],
  ['a digit more, twice', ['189,89', '189,89'], '189,89', DOUBTFUL],
])('an amount is read a second time: %s', async (_, readings, text, confidence) => {
  const image = picture([digit(50), digit(72), comma(95), digit(106), digit(128)]);
  const line = lineOf(['89,89', 95, boxOf(50, 146)]);
  await readFiguresAgain(readingWorker(...readings), image, [line], []);
  expect(line.words).toMatchObject([{ text, confidence }]);
});

// The third reading repeats the first. Even so, a letter seen in place of a digit makes the number
// doubtful, and "683S16" replaces "683516"; "lo151", which is longer than "0151", changes nothing.
test.each([
  ['683516', '683S16', '683S16', DOUBTFUL],
  ['795223', 'Z95223', 'Z95223', DOUBTFUL],
  ['57165G', '57I65G', '57165G', DOUBTFUL],
  ['0151', 'lo151', '0151', 90],
  ['12.05.2025', '12.05.2025', '12.05.2025', 90],
])('the number %s that is read as %s the second time is %s', async (read, again, text, confidence) => {
  const line = lineOf([read, 90, boxOf(50, 146)]);
  await readFiguresAgain(
    readingWorker(again, read),
    picture([digit(50), digit(72), digit(106), digit(128)]),
    [line],
    [],
  );
  expect(line.words).toMatchObject([{ text, confidence }]);
});

// The two readings differ in the separator, and the neighbours decide: beside "8,10" it becomes
// "9,17", beside "8.10" it stays "9.17". A date keeps its points beside either.
test.each([
  ['8,10', '9.17', '9,17', '9,17'],
  ['8.10', '9.17', '9,17', '9.17'],
  ['8,10', '28.07.2025', '28,07.2025', '28.07.2025'],
])('beside %s, %s that is read as %s the second time is %s', async (other, read, again, text) => {
  const image = picture([digit(50), comma(72), digit(82), digit(104)]);
  const line = lineOf([read, 90, boxOf(50, 122)], [other, 99, boxOf(300, 360)], [other, 99, boxOf(300, 360)]);
  await readFiguresAgain(readingWorker(again), image, [line], []);
  expect(line.words[0].text).toBe(text);
});

// The digits before the comma are 24 apart. From 74 to 124 is about two such steps, so the comma
// fills a place of its own and the parts are joined; to 142 it is nearly three, which is the blank
// of a list. A comma at 0 is not drawn.
test.each([
  ['in type of equal widths', '39,', '90', 104, 124, ['39,90']],
  ['in a list', '39,', '90', 104, 142, ['39,', '90']],
  ['that was not read', '39', '90', 104, 124, ['39,90']],
  ['of the first word', '39', '90', 70, 124, ['39', '90']],
  ['that is not there', '39', '90', 0, 124, ['39', '90']],
  ['that was read as a quotation mark', '39‚', '90', 104, 124, ['39,90']],
  ['in letters of one piece', '39,', '90', 104, 142, ['39,90'], 180],
] as [string, string, string, number, number, string[], number?][])(
  'a blank behind a comma %s',
  (_, one, other, commaAt, next, texts, end = one === '39' ? 92 : commaAt + 6) => {
    const image = picture([digit(50), digit(74), ...(commaAt ? [comma(commaAt)] : []), digit(next), digit(next + 24)]);
    const line = lineOf([one, 90, boxOf(50, end)], [other, 92, boxOf(next, next + 42)]);
    joinSplitAmounts(image, [line]);
    expect(line.words.map(({ text }) => text)).toEqual(texts);
  },
);

// The gap between the words runs from 84 to 99, and the point at 88 lies in it. Without that point
// the blank stays, and behind "0800" it stays in spite of the point.
test.each([
  ['32', 88, '32.829'],
  ['32', 0, '32 829'],
  ['0800', 88, '0800 829'],
])('behind %s, a point at %i makes one number of it: %s', (one, pointAt, text) => {
  const digits = [50, 72, 99, 121, 143].map((x): Piece => [x, 30, 12, 30]);
  const image = picture([...digits, ...(pointAt ? [comma(pointAt)] : [])]);
  const line = lineOf([one, 90, boxOf(50, 84)], ['829', 92, boxOf(99, 155)]);
  joinSplitAmounts(image, [line]);
  expect(line.words.map((word) => word.text).join(' ')).toBe(text);
});

// The mark at 145 is the point behind the month. The one at 88 lies between the words, and the
// date gets one point there, whether or not the second word was read with it.
test.each([
  [88, '05.2017', '13.05.2017'],
  [88, '.05.2017', '13.05.2017'],
  [0, '05.2017', '13 05.2017'],
])('with a point at %i, "13" and "%s" are the date %s', (pointAt, rest, text) => {
  const digits = [50, 72, 99, 121, 160, 182, 204, 226].map((x): Piece => [x, 30, 12, 30]);
  const image = picture([...digits, comma(145), ...(pointAt ? [comma(pointAt)] : [])]);
  const line = lineOf(['13', 90, boxOf(50, 84)], [rest, 92, boxOf(99, 238)]);
  joinSplitAmounts(image, [line]);
  expect(line.words.map((word) => word.text).join(' ')).toBe(text);
});

test('cents whose digits touch are two', () => {
  // The digit at 124 is 18 wide and ends where the one at 142 begins, so both make one piece of
  // ink that still has to count as two figures.
  const image = picture([digit(50), digit(74), comma(104), digit(124), digit(142)]);
  const line = lineOf(['39', 90, boxOf(50, 92)], ['90', 92, boxOf(124, 160)]);
  joinSplitAmounts(image, [line]);
  expect(line.words.map(({ text }) => text)).toEqual(['39,90']);
});

test('cents apart from their comma belong to it where amounts stand below each other', () => {
  const image = picture([digit(50), digit(74), comma(104), digit(135), digit(159)]);
  const line = lineOf(['39,', 90, boxOf(50, 110)], ['90', 92, boxOf(135, 177)]);
  // Three amounts that end at 177, as the cents do. They exist as boxes without ink, and the last
  // one lies below the picture's 100 rows.
  const column = [1, 2, 3].map((row) => lineOf(['12,50', 90, boxOf(100, 177, 40 * row, 40 * row + 32)]));
  joinSplitAmounts(image, [line, ...column]);
  expect(line.words.map(({ text }) => text)).toEqual(['39,90']);
});

// The numbers are where the first word's box ends and the second one's begins. The point is drawn
// from 74 to 80, so an end of 78 takes it into the first word, and 68 leaves it out.
test.each<[string, [string, number], [string, number], string[]]>([
  ['with a point on either side', ['1.', 78], ['.715,28', 80], ['1.715,28']],
  ['with a point of the first part', ['1.', 78], ['715,28', 92], ['1.715,28']],
  ['with a point of the second part', ['1', 68], ['„715,28', 80], ['1.715,28']],
  ['a number of a list', ['1.', 78], ['715,28', 104], ['1.', '715,28']],
  ['the next column', ['1', 68], ['.715,28', 110], ['1', '.715,28']],
])('thousands in a line of their own: %s', (_, [head, end], [rest, start], texts) => {
  // The hundreds never start left of 92, as a box that begins at 80 has room for the point before
  // them. At 104 or 110 the digits move along with the box, and the parts stay separate.
  const hundreds = [0, 24, 48].map((x) => digit(Math.max(start, 92) + x));
  const last = Math.max(start, 92) + 72;
  const image = picture([digit(50), comma(74), ...hundreds, comma(last), digit(last + 12), digit(last + 36)]);
  const lines = [lineOf([head, 90, boxOf(50, end)]), lineOf([rest, 90, boxOf(start, last + 54)])];
  joinSplitAmounts(image, lines);
  // Flattened over both lines, so it doesn't matter which of them holds the joined number.
  expect(lines.flatMap(({ words }) => words.map(({ text }) => text))).toEqual(texts);
});

// November has thirty days, so "31.11.2026," can't be a day, while "12.45.1234" is kept although
// there is no month 45.
test('figures that no amount and no day can be are offered for review', () => {
  const offered = ['1.5,12', "471/73951'", '.715,28', '81.12.2026', '31.11.2026,', '13:11,', '23,11', 'i4.i1.', '20'];
  const kept = ['01.11.', '02.11.', '03.11.', '04.11.', '05.11.', '715,28', '.05', '31.12.2026', '12.45.1234'];
  const lines = [...kept, ...offered].map((text, row) => lineOf([text, 96, boxOf(50, 146, 40 * row, 40 * row + 32)]));
  offerImpossibleFigures([...lines, lineOf(['14:30', 96, boxOf(250, 346)])]);
  // The words start at 96, so anything below 70 was lowered by the check. Comparing with the whole
  // list also proves that none of the kept ones was offered.
  const doubtful = lines.flatMap(({ words }) => words.filter(({ confidence }) => confidence < 70));
  expect(doubtful.map(({ text }) => text)).toEqual(offered);
});

// The picture is blank and the engine reads nothing, so the separators of the rows above and below
// have to decide: "38.403" gets a comma among shares with commas, and keeps its point among
// amounts with points.
test.each([
  ['shares of a fund', ['3,412', '11,276', '38.403', '7,815'], '38,403'],
  ['amounts without cents', ['3.412', '11.276', '38.403', '7.815'], '38.403'],
  ['percentages', ['7,92%', '57.15%', '3,10%', '8,20%'], '57,15%'],
])('%s are written alike', async (_, texts, expected) => {
  const boxes = texts.map((__, row) => boxOf(50, 120, 60 * row, 60 * row + 30));
  const lines = texts.map((text, row) => lineOf([text, 95, boxes[row]]));
  await checkFigures(readingWorker(''), picture([]), lines);
  expect(lines.flatMap(({ words }) => words.map(({ text }) => text))).toContain(expected);
});

test('a thin dash between two figures stays', async () => {
  // Two rows high, between the digits that end at 100 and begin at 140. The engine's reading
  // leaves it out.
  const dash: Piece = [118, 46, 9, 2];
  const image = picture([digit(50), comma(72), digit(82), dash, digit(140), comma(162), digit(172)]);
  const line = lineOf(['3.4-6.7', 60, boxOf(50, 190)]);
  await checkFigures(readingWorker('3,46,7'), image, [line]);
  // The dots in the pattern stand for any sign, so a point or a comma passes in either figure; the
  // dash is what must remain.
  expect(line.words[0].text).toMatch(/^3.4-6.7$/);
});

// Both cases share one picture, with a mark from 72 to 78 between the first two digits. The engine
// returns the expected text, so it confirms "22a" and puts the comma into "2,6h".
test.each([
  ['22a', '22a'],
  ['26h', '2,6h'],
])('with a mark like a comma in it, %s is %s', async (read, text) => {
  const image = picture([digit(50), comma(72), digit(82), digit(106)]);
  const line = lineOf([read, 95, boxOf(50, 124)]);
  await checkFigures(readingWorker(text), image, [line]);
  expect(line.words[0].text).toBe(text);
});

test.each([
  [
    'two dots',
    [
      [76, 30, 4, 5],
      [86, 30, 4, 5],
    ],
    'Wöhrle',
    DOUBTFUL,
  ],
  ['dots that run into one', [[76, 30, 14, 5]], 'Wöhrle', DOUBTFUL],
  ['a speck', [[80, 30, 5, 5]], 'Wohrle', 95],
] as [string, Piece[], string, number][])('%s above a letter', (_, dots, text, confidence) => {
  // Every second letter is low and starts at row 40, the others at 30. The "o" covers 74 to 92, so
  // dots in rows 30 to 34 stand above it with five blank rows between.
  const letters = Array.from(
    { length: 6 },
    (__, index): Piece => [50 + 24 * index, index % 2 ? 40 : 30, 18, index % 2 ? 20 : 30],
  );
  const line = lineOf(['Wohrle', 95, boxOf(50, 190)]);
  // The boxes are two pixels wider than the letters on either side and don't overlap, so each dot
  // falls to one letter.
  line.words[0].symbols = [...'Wohrle'].map((sign, index) => ({
    text: sign,
    bbox: boxOf(48 + 24 * index, 70 + 24 * index),
  }));
  addLostDots(picture([...letters, ...dots]), [line]);
  expect(line.words).toMatchObject([{ text, confidence }]);
});

import { expect, test } from 'vitest';
import { blurredFigures, insertLine, readLightLetters, readPassedOver } from './passed-over.ts';

const [width, height] = [600, 200];

/** A row of letters as dark or light as `ink`, with the ground showing inside them. */
function rowOfLetters(ground: number, ink: number) {
  // The letters are hollow so that the ground stays the larger part: ink fills about 30 percent of
  // the row. hasLightLetters needs this, as it compares the mean gray with the median, which has
  // to be the ground.
  const data = new Uint8Array(width * height).fill(ground);
  for (let letter = 0; letter < 12; letter++) {
    const x = 60 + letter * 40;
    for (let y = 80; y < 120; y++) data.fill(ink, y * width + x, y * width + x + 26);
    for (let y = 84; y < 116; y++) data.fill(ground, y * width + x + 4, y * width + x + 22);
  }
  return { data, width, height };
}

test.each([
  ['light letters on an X-ray are read', 30, 220, true],
  ['dark letters in the shadow on a photo stay as they were read', 80, 10, false],
])('%s', async (_, ground, ink, isRead) => {
  // The answer is empty, so the lines would look the same either way, and the flag has to tell
  // whether a row was read.
  let asked = false;
  const recognize = async () => {
    asked = true;
    return { blocks: [] };
  };
  await readLightLetters({ languages: ['deu'], recognize }, rowOfLetters(ground, ink), [], 300 / 72);
  expect(asked).toBe(isRead);
});

const lettersAt = (y1: number) =>
  Array.from({ length: 5 }, (_, at) => ({ x1: 60 + 30 * at, y1, x2: 80 + 30 * at, y2: y1 + 30, count: 300 }));

// The first word is sure at 95, but paper at height 57 parts its rows of letters, so both are
// read. The second is 85 high, more than 1.7 × 30 = 51, and 50 is below the 80 from which on a
// word is believed.
test.each([
  ['two rows that the engine took for one', 95, 100, [20, 65], ['55554', 'Datum']],
  ['an unsure word as high as its cell', 50, 100, [40], ['289,87']],
  ['but no sure one', 95, 100, [40], ['pe']],
])('%s: what is read again', async (_, confidence, y1, rows, expected) => {
  const bbox = { x0: 55, y0: 15, x1: 205, y1 };
  const lines = [{ baseline: bbox, bbox, words: [{ text: 'pe', confidence, bbox }] }];
  const texts = [...expected].reverse();
  // The box is in pixels of the cut picture. readRow leaves 6 at the sides and 0.3 × 30 = 9 above,
  // so a row from 60 to 200 has its letters at 6 to 146.
  const recognize = async () => {
    const box = { x0: 6, y0: 9, x1: 146, y1: 39 };
    const words = [{ text: texts.pop()!, confidence: 95, bbox: box }];
    return { blocks: [{ paragraphs: [{ lines: [{ baseline: box, bbox: box, words }] }] }] };
  };
  await readPassedOver({ languages: ['deu'], recognize }, rowOfLetters(255, 255), lines, rows.flatMap(lettersAt));
  expect(lines.flatMap(({ words }) => words.map(({ text }) => text))).toEqual(expected);
});

test.each([
  ['sure headline', 95, [84, 102], 125],
  ['unsure headline', 51, [102], 125],
  ['unsure total with some paper below', 78, [82, 106], 130],
])('a %s is not read again for the small pieces inside its bold letters', async (_, confidence, rows, y1) => {
  const bbox = { x0: 55, y0: 75, x1: 550, y1 };
  const word = { text: 'Geschlossen', confidence, bbox };
  // Pieces 12 high inside letters of 40. Halfway between the rows at 84 and 102, height 99 crosses
  // two strokes of 4 pixels in each of 12 letters: 96 of 495 are dark, more than a tenth, so it
  // isn't paper.
  const pieces = rows.flatMap((y1) => lettersAt(y1).map((piece) => ({ ...piece, y2: y1 + 12 })));
  // Any attempt to read again fails the test.
  const recognize = () => Promise.reject(new Error('read again'));
  const lines = [{ baseline: bbox, bbox, words: [word] }];
  await readPassedOver({ languages: ['deu'], recognize }, rowOfLetters(255, 0), lines, pieces);
  expect(lines[0].words).toEqual([word]);
});

test('a number whose digits run into each other is one in a row of words, but no box to tick', () => {
  const bbox = { x0: 400, y0: 100, x1: 480, y1: 126 };
  const lines = [{ baseline: bbox, bbox, words: [{ text: '196,09', confidence: 96, bbox }] }];
  const piece = (x1: number, y1: number, wide: number) => ({ x1, y1, x2: x1 + wide, y2: y1 + 25, count: 400 });
  const number = piece(300, 101, 45);
  // The number is 45 / 25 = 1.8 times as wide as high, above 1.1, and about as high as the word.
  // The square has 1.0, and the last piece has no word in its row.
  expect(blurredFigures([number, piece(200, 101, 25), piece(300, 300, 45)], lines)).toEqual([number]);
});

test.each([
  ['the end of a line', 700, 104, ['Left one', 'Left two', 'Right one word', 'Right two']],
  ['a line between two others', 500, 130, ['Left one', 'Left two', 'Right one', 'word', 'Right two']],
  ['the last line', 500, 250, ['Left one', 'Left two', 'Right one', 'Right two', 'word']],
])('%s of the right column stays in it', (_, x0, y0, expected) => {
  const lineOf = (text: string, left: number, top: number, width = 190) => {
    const bbox = { x0: left, y0: top, x1: left + width, y1: top + 20 };
    return { bbox, baseline: { ...bbox, y0: bbox.y1 }, words: [{ text, confidence: 95, bbox }] };
  };
  const lines = [
    lineOf('Left one', 100, 100),
    lineOf('Left two', 100, 260),
    lineOf('Right one', 500, 104),
    lineOf('Right two', 500, 164),
  ];
  // At 700 the gap to "Right one" is 10 and to "Left one" 410, beyond the widest of 10 + 20, so
  // the word joins the right one. At 130 it goes before the next lower line of its column, at 250
  // behind the last.
  insertLine(lines, lineOf('word', x0, y0, 60));
  expect(lines.map(({ words }) => words.map(({ text }) => text).join(' '))).toEqual(expected);
});

import { expect, test } from 'vitest';
import { readLightLetters, readPassedOver } from './passed-over.ts';

const [width, height] = [600, 200];

/** A row of letters as dark or light as `ink`, with the ground showing inside them. */
function rowOfLetters(ground: number, ink: number) {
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
  let asked = false;
  const recognize = async () => {
    asked = true;
    return { blocks: [] };
  };
  await readLightLetters({ languages: ['deu'], recognize }, rowOfLetters(ground, ink), [], 300 / 72);
  expect(asked).toBe(isRead);
});

test('where the engine took two rows for one, both are read again', async () => {
  const lettersAt = (y1: number) =>
    Array.from({ length: 5 }, (_, at) => ({ x1: 60 + 30 * at, y1, x2: 80 + 30 * at, y2: y1 + 30, count: 300 }));
  const bbox = { x0: 55, y0: 15, x1: 205, y1: 100 };
  const lines = [{ baseline: bbox, bbox, words: [{ text: 'Datum', confidence: 95, bbox }] }];
  const texts = ['Datum', '55554'];
  const recognize = async () => {
    const box = { x0: 6, y0: 9, x1: 146, y1: 39 };
    const words = [{ text: texts.pop()!, confidence: 95, bbox: box }];
    return { blocks: [{ paragraphs: [{ lines: [{ baseline: box, bbox: box, words }] }] }] };
  };
  const letters = [...lettersAt(20), ...lettersAt(65)];
  await readPassedOver({ languages: ['deu'], recognize }, rowOfLetters(255, 0), lines, letters);
  expect(lines.flatMap(({ words }) => words.map(({ text }) => text))).toEqual(['55554', 'Datum']);
});

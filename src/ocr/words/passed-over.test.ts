import { expect, test } from 'vitest';
import { readLightLetters } from './passed-over.ts';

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

/*
 * Checks how a raised digit is settled from a drawn picture and a worker that gives prepared
 * readings. The digit counts if two of three agree: both new readings and what the engine had read
 * at first.
 */
import { expect, test } from 'vitest';
import type { OcrWorker } from '../ocr-worker.ts';
import { readPowersOfTen } from './powers-of-ten.ts';

/** "10³/µl" as boxes: two digits, a raised one, and the letters of the unit. */
const image = { width: 240, height: 80, data: new Uint8Array(240 * 80).fill(255) };
// Each is x, y, width and height. The zero ends at 60 and the raised digit at 40, so it stands 20
// higher, where more than 6 are needed.
for (const [x, y, width, height] of [
  [20, 30, 8, 30],
  [36, 30, 18, 30],
  [58, 22, 12, 18],
  [76, 28, 4, 34],
  [86, 38, 16, 30],
  [108, 28, 5, 32],
])
  for (let row = y; row < y + height; row++) image.data.fill(0, row * 240 + x, row * 240 + x + width);

// "106/ul" holds a "6" already, so one more outvotes the "8". With "3", "6" and "%" none agree,
// and the word is offered unchanged.
test.each([
  ['10%/pl,', ['3', '3'], '10³/µl,', false],
  ['106/ul', ['6', '8'], '10⁶/µl', false],
  ['10%nl', ['3', '6'], '10%nl', true],
  ['1000', ['3', '3'], '1000', false],
])('%s with a raised digit that is read as %j', async (read, readings, text, isOffered) => {
  const bbox = { x0: 18, x1: 115, y0: 28, y1: 68 };
  const recognize = async () => {
    const words = [{ text: readings.shift()!, confidence: 90, bbox: { ...bbox, x0: 20, x1: 40 } }];
    return { blocks: [{ paragraphs: [{ lines: [{ baseline: bbox, bbox, words }] }] }] };
  };
  const word = { text: read, confidence: 90, bbox };
  const worker: OcrWorker = { languages: ['deu'], recognize };
  await readPowersOfTen(worker, image, [{ baseline: bbox, bbox, words: [word] }]);
  expect([word.text, word.confidence < 70]).toEqual([text, isOffered]);
});

// The ink is 100 wide and 20 high, too broad for a first digit. So the worker must not be asked,
// and its rejection would fail the test.
test('A figure whose blurred digits are one piece of ink stays as it is', async () => {
  const bbox = { x0: 20, x1: 120, y0: 20, y1: 40 };
  const blurred = { width: 240, height: 80, data: new Uint8Array(240 * 80).fill(255) };
  for (let row = 20; row < 40; row++) blurred.data.fill(0, row * 240 + 20, row * 240 + 120);
  const word = { text: '1011', confidence: 90, bbox };
  const recognize = () => Promise.reject(new Error('Nothing to read'));
  await readPowersOfTen({ languages: ['deu'], recognize }, blurred, [{ baseline: bbox, bbox, words: [word] }]);
  expect(word).toEqual({ text: '1011', confidence: 90, bbox });
});

/*
 * Draws a row with one long word and two short ones, and has `readShortWords` add the short ones
 * from answers written down beforehand. The first answer gives the text, the second settles how
 * sure it is, and they are used up in that order.
 */
import { expect, test } from 'vitest';
import { drawn, lineOf, word } from './drawn-words-fixture.ts';
import { readShortWords } from './short-words.ts';

/**
 * The 16 pixels between the first two are more than 0.45 of their height of 20, so they become
 * separate words.
 */
const [seven, hours, point, dash] = [
  [200, 40, 212, 60],
  [228, 40, 240, 60],
  [243, 56, 247, 60],
  [250, 50, 262, 53],
] as [number, number, number, number][];
const image = drawn([20, 40, 100, 60], seven, hours, point, dash);
const letters = [seven, hours].map(([x1, y1, x2, y2]) => ({ x1, y1, x2, y2, count: 200 }));

/** Gives one text for each picture of both words. Their halves of it hold a word each. */
function readerOf(...readings: [string, string][]) {
  const recognize = async (file: Uint8Array) => {
    // The first entry of the file.
    const width = new DataView(file.buffer).getUint32(18, true);
    const words = readings.shift()!.map((text, half) => {
      const bbox = { x0: half ? width * 0.6 : width * 0.15, x1: half ? width * 0.8 : width * 0.3, y0: 5, y1: 40 };
      return { text, confidence: 90, bbox };
    });
    return { blocks: [{ paragraphs: [{ lines: [lineOf(...words)] }] }] };
  };
  return { languages: ['deu'], recognize };
}

// "7" against "1" keeps the first reading with less confidence, while "%" has no letter or digit
// and is dropped.
test.each([
  ['alike', ['7', 'h.-'], ['7', 'h.-'], ['7', 'h.-'], []],
  ['as another digit', ['7', 'h.-'], ['1', 'h.-'], ['7', 'h.-'], ['7']],
  ['as nothing that can be told', ['%', 'h.-'], ['7', 'h.-'], ['h.-'], []],
])('Short words of a cell that two pictures give %s', async (_, first, second, expected, offered) => {
  // The row needs a word of like height that was read already, or the short ones wouldn't count as
  // text.
  const lines = [lineOf(word('Wartung', 20, 100))];
  await readShortWords(readerOf(first as [string, string], second as [string, string]), image, lines, letters);
  const added = lines.flatMap(({ words }) => words).slice(1);
  expect(added.map(({ text }) => text)).toEqual(expected);
  expect(added.filter(({ confidence }) => confidence < 70).map(({ text }) => text)).toEqual(offered);
  // With its marks, which are no letters.
  expect(added.at(-1)!.bbox.x1).toBe(dash[2]);
});

/*
 * Draws words as plain blocks, one for each letter, so that `mendSectionSigns` has only their size
 * and place to go by. The recognized text tells which blocks may be signs, and their tails in the
 * picture decide whether "§" is written.
 */
import { expect, test } from 'vitest';
import { mendSectionSigns } from './section-signs.ts';

const HEIGHT = 30;

/** Each letter of the words as a block that reaches `tails` pixels below the line; `lower` ones stand there. */
function read(words: readonly [text: string, tails: readonly number[]][], isLower = false) {
  const image = { width: 600, height: 100, data: new Uint8Array(600 * 100).fill(240) };
  let x = 20;
  const readings = words.map(([text, tails]) => {
    const x0 = x;
    for (const tail of tails) {
      // A tail makes the block longer, or with `isLower` moves it down at its full height of 30.
      for (let y = isLower ? 30 + tail : 30; y < 30 + HEIGHT + tail; y++)
        image.data.fill(10, y * image.width + x, y * image.width + x + 18);
      x += 22;
    }
    const bbox = { x0, x1: x - 4, y0: 30, y1: 30 + HEIGHT + Math.max(...tails) };
    x += 10;
    return { text, confidence: 96, bbox };
  });
  const bbox = { x0: 20, x1: x, y0: 30, y1: 70 };
  mendSectionSigns(image, [{ baseline: bbox, bbox, words: readings }]);
  return readings.map(({ text }) => text).join(' ');
}

// A tail of 6 makes a sign 36 high beside a figure of 30, where more than 31.1 is needed; a tail
// of 1 is too short. "$500" fits neither pattern, so its picture isn't looked at.
test.each<[string, [string, number[]][]]>([
  [
    '§ 3',
    [
      ['8', [6]],
      ['3', [0]],
    ],
  ],
  [
    '§§ 35, 38',
    [
      ['88', [6, 6]],
      ['35,', [0, 0]],
      ['38', [0, 0]],
    ],
  ],
  [
    '(§ 12',
    [
      ['(8', [6, 6]],
      ['12', [0, 0]],
    ],
  ],
  ['§7', [['87', [6, 0]]]],
  [
    '8 3',
    [
      ['8', [0]],
      ['3', [0]],
    ],
  ],
  [
    '88 12',
    [
      ['88', [0, 1]],
      ['12', [0, 0]],
    ],
  ],
  ['87', [['87', [0, 0]]]],
  ['88', [['88', [0, 0]]]],
  ['$500', [['$500', [6, 0, 0, 0]]]],
])('what reaches below the line before a number is a section sign: %s', (expected, words) => {
  expect(read(words)).toBe(expected);
});

test('on a curved sheet the first figure of a number stands lower', () => {
  expect(read([['874', [6, 4, 0]]], true)).toBe('874');
});

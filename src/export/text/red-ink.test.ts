/*
 * Paints small pictures of coloured strokes on white paper, some in a shadow, and checks which of
 * them `isRedPrint` calls red.
 */
import { expect, test } from 'vitest';
import { isRedPrint } from './red-ink.ts';

type Colour = readonly [number, number, number];

/** Strokes on paper that gets darker to the right. */
function printed(inks: readonly Colour[], shadow = 0) {
  const [width, height] = [60, 20];
  const data = new Uint8ClampedArray(4 * width * height).fill(255);
  for (let pixel = 0; pixel < width * height; pixel++) {
    const [x, y] = [pixel % width, Math.floor(pixel / width)];
    // Strokes two pixels wide in every six, 15 of 20 rows high, cover a quarter of the picture.
    // The median that `isRedPrint` takes for paper therefore falls on paper.
    const isInk = x % 6 < 2 && y > 2 && y < 18;
    const ink = isInk ? inks[Math.floor(x / 6) % inks.length] : [255, 255, 255];
    data.set(
      ink.map((level) => level * (1 - (shadow * x) / width)),
      4 * pixel,
    );
  }
  return { data, width, height };
}

const [BLACK, RED]: Colour[] = [
  [20, 20, 20],
  [200, 30, 30],
];

// Black under a stamp alternates both inks stroke by stroke: about half of the ink is black, above
// the limit of 35 %. Orange and blue fail because green and blue are too far apart.
test.each<[string, boolean, Colour[], number?]>([
  ['red', true, [RED]],
  ['red in a shadow', true, [RED], 0.4],
  ['pale red of small print', true, [[190, 110, 105]]],
  ['black', false, [BLACK]],
  ['black in a shadow', false, [BLACK], 0.4],
  ['black under a red stamp', false, [BLACK, RED]],
  ['orange', false, [[240, 140, 20]]],
  ['blue', false, [[30, 50, 190]]],
])('%s print on a scan: %s', (_, isRed, inks, shadow) => {
  expect(isRedPrint(printed(inks, shadow), [0, 0, 60, 20])).toBe(isRed);
});

/*
 * Draws pages from plain rectangles of colour and checks single pixels of what clearStampedText
 * gives back. Each test finishes its page before it makes the gray from it, as both go in and must
 * show the same. Where no stamp crosses letters, that gray has to come back unchanged.
 */
import { expect, test } from 'vitest';
import { toReadableGray } from './picture-file.ts';
import { clearStampedText } from './stamped-text.ts';

const [WIDTH, HEIGHT] = [600, 300];
/** Pixels per point. */
const SCALE = 300 / 72;

type Colour = readonly [red: number, green: number, blue: number];
/**
 * Balanced by this paper, the lights of BLUE are about 52, 90 and 204, far more than the 50 apart
 * that count as coloured.
 */
const [PAPER, INK, BLUE] = [
  [245, 240, 225],
  [30, 30, 32],
  [50, 85, 180],
] as const;

/** Strokes like letters on the left, and the frame of a stamp around the right end of the paper. */
function stampedPage(stamp: Colour, left: number) {
  const data = new Uint8ClampedArray(WIDTH * HEIGHT * 4).fill(255);
  const fill = (x0: number, y0: number, x1: number, y1: number, colour: Colour) => {
    for (let y = y0; y < y1; y++) for (let x = x0; x < x1; x++) data.set(colour, 4 * (y * WIDTH + x));
  };
  fill(0, 0, WIDTH, HEIGHT, PAPER);
  fill(left, 100, 580, 110, stamp);
  fill(left, 200, 580, 210, stamp);
  fill(left, 100, left + 10, 210, stamp);
  for (let x = 100; x < 300; x += 25) fill(x, 135, x + 8, 175, INK);
  return { data, width: WIDTH, height: HEIGHT };
}

test('a coloured line through black letters is taken out, and the rest of the stamp stays', () => {
  const page = stampedPage(BLUE, 210);
  // The line lies over the edge of a letter, where the black shows through.
  for (let y = 135; y < 175; y++) for (let x = 200; x < 212; x++) page.data.set(INK, 4 * (y * WIDTH + x));
  const gray = toReadableGray(page);
  const { data } = clearStampedText(page, gray, SCALE).image;
  const at = (x: number, y: number) => data[y * WIDTH + x];
  expect(gray.data[150 * WIDTH + 216]).toBeLessThan(120);
  expect(at(216, 150)).toBeGreaterThan(200);
  expect([at(205, 150), at(105, 150)].every((level) => level < 60)).toBe(true);
  // The letters end at 175, and their margin, 0.15 of a height of 40, at 181: the stamp at 190
  // keeps its gray.
  expect([at(400, 105), at(215, 190)]).toEqual([gray.data[105 * WIDTH + 400], gray.data[190 * WIDTH + 215]]);
});

test.each([
  ['a stamp beside the text', BLUE, 350],
  ['a gray frame', [120, 120, 120], 210],
] as const)('%s changes nothing', (_, stamp, left) => {
  const page = stampedPage(stamp, left);
  const gray = toReadableGray(page);
  // Nothing black is near the blue frame, and the lights of the gray one are only about 11 apart.
  expect(clearStampedText(page, gray, SCALE)).toEqual({ image: gray, bare: gray, covered: [] });
});

test('the colours that a compressed picture smears along black letters on yellow paper are no stamp', () => {
  const [yellow, lighter, darker] = [
    [250, 235, 150],
    [170, 170, 160],
    [170, 160, 45],
  ] as const;
  const data = new Uint8ClampedArray(WIDTH * HEIGHT * 4).fill(255);
  for (let y = 0; y < HEIGHT; y++) {
    for (let x = 0; x < WIDTH; x++) {
      // Both smears have lights almost 100 apart. In the mean with the ink and paper around them
      // that falls to about 29 and 11, below the 35 needed.
      const at = y >= 135 && y < 175 && x >= 100 && x < 300 ? x % 25 : 25;
      data.set(at < 2 ? lighter : at < 8 ? INK : at < 10 ? darker : yellow, 4 * (y * WIDTH + x));
    }
  }
  const page = { data, width: WIDTH, height: HEIGHT };
  const gray = toReadableGray(page);
  expect(clearStampedText(page, gray, SCALE).image).toBe(gray);
});

test('a digit alone in its cell under a letter of the stamp is still to be read', () => {
  const page = stampedPage(BLUE, 210);
  for (let y = 135; y < 175; y++)
    for (let x = 400; x < 450; x++) page.data.set(x < 408 ? INK : y < 160 ? BLUE : PAPER, 4 * (y * WIDTH + x));
  const { bare, covered } = clearStampedText(page, toReadableGray(page), SCALE);
  expect(bare.data[145 * WIDTH + 440]).toBeGreaterThan(200);
  // Head and foot are level with the strokes at 135 and 175, so it counts although the nearest of
  // them ends at 283.
  const found = covered.find(({ x0, x1 }) => x0 > 390 && x1 < 420);
  expect([found!.y0, found!.y1].map((y) => Math.round(y / 10))).toEqual([14, 18]);
});

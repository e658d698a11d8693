/*
 * Draws synthetic gray pages and checks which dark areas `invertDarkAreas` turns light. Only light
 * letters on an even dark band may change; dark letters and shadows must come back pixel for
 * pixel. Comparing with the input afterwards works because the function writes to a copy.
 */
import { expect, test } from 'vitest';
import { invertDarkAreas } from './dark-areas.ts';

const WIDTH = 400;

/** A band over white paper with strokes like letters in it, and the same strokes in black below. */
function pageWithBand(ground: number, ink: number) {
  const data = new Uint8Array(WIDTH * 300).fill(240);
  const fill = (x: number, y: number, width: number, height: number, gray: number) => {
    for (let row = y; row < y + height; row++) data.fill(gray, row * WIDTH + x, row * WIDTH + x + width);
  };
  fill(30, 50, 340, 80, ground);
  for (let x = 60; x < 340; x += 20) {
    fill(x, 75, 5, 30, ink);
    fill(x, 160, 5, 30, 0);
  }
  return { data, width: WIDTH, height: 300 };
}

test('light letters on a dark band become dark on paper, and nothing else changes', () => {
  const page = pageWithBand(60, 250);
  const { data } = invertDarkAreas(page);
  const at = (x: number, y: number) => data[y * WIDTH + x];
  expect(at(62, 90)).toBeLessThan(20);
  // The last two points lie in the band but outside its whole 8-pixel squares (x 32 to 368, y 56
  // to 128), so they become paper only if the area grows to its real edge.
  expect([at(70, 90), at(31, 51), at(368, 128)]).toEqual([240, 240, 240]);
  expect(data.subarray(131 * WIDTH)).toEqual(page.data.subarray(131 * WIDTH));
});

test('dark letters on a shaded band stay as they are', () => {
  // 150 is below the limit of 170 for dark, so the band is examined; it stays because its strokes
  // are darker.
  const page = pageWithBand(150, 10);
  expect(invertDarkAreas(page).data).toEqual(page.data);
});

test('a photo that grows dark towards its edge stays as it is', () => {
  // Ground equals paper here, so only the strokes remain.
  const page = pageWithBand(240, 20);
  const { data } = page;
  for (let at = 0; at < data.length; at++) data[at] = Math.round(data[at] * (0.35 + (0.65 * (at % WIDTH)) / WIDTH));
  expect(invertDarkAreas(page).data.every((gray, at) => gray === data[at])).toBe(true);
});

test('a shadow that falls slantwise over the sheet stays as it is', () => {
  const page = pageWithBand(240, 20);
  const { data } = page;
  for (let at = 0; at < data.length; at++) {
    // The edge runs from x = 330 in the top row to about 91 in the last.
    const fromEdge = (at % WIDTH) - 330 + Math.floor(at / WIDTH) * 0.8;
    data[at] = Math.round(data[at] * Math.min(1, Math.max(0.45, 0.45 + fromEdge / 70)));
  }
  expect(invertDarkAreas(page).data.every((gray, at) => gray === data[at])).toBe(true);
});

test('a list that reaches into a long shadow stays as it is', () => {
  const [width, height] = [400, 1600];
  const data = new Uint8Array(width * height);
  for (let at = 0; at < data.length; at++) {
    const [x, y] = [at % width, Math.floor(at / width)];
    // Paper counts as dark from about x + y = 350, while the strokes reach 500.
    const light = Math.max(0.42, 1 - (x + y) / 1200);
    const isInk = x + y < 500 && x % 10 < 3 && y % 40 > 20;
    data[at] = (isInk ? 20 : 240) * light;
  }
  expect(invertDarkAreas({ data, width, height }).data.every((gray, at) => gray === data[at])).toBe(true);
});

test('a lit sheet on a dark table, with a shadow across it, stays as it is', () => {
  const page = pageWithBand(240, 20);
  const { data } = page;
  for (let at = 0; at < data.length; at++) {
    const [x, y] = [at % WIDTH, Math.floor(at / WIDTH)];
    if (x < 24 || x > 376 || y < 24 || y > 276) data[at] = 70;
    else if (y > 140 && y < 290) data[at] = Math.round(data[at] * 0.3);
  }
  expect(invertDarkAreas(page).data.every((gray, at) => gray === data[at])).toBe(true);
});

/*
 * Builds a picture with paper on the left and a strip of ink on the right, and checks what
 * paperNoise gives each ground as the strip's share and darkness change.
 */
import { expect, test } from 'vitest';
import { paperNoise } from './paper-noise.ts';

/** Rough paper, whose right part has another ground; below its letters that is all ink. */
function measured(share: number, ink = 100) {
  const [width, height] = [400, 200];
  const from = width * (1 - share);
  const grayAt = (at: number) => (at % width < from ? 240 : 160);
  const ground = { width: width / 2, height: height / 2, data: new Uint8Array((width * height) / 4) };
  for (let at = 0; at < ground.data.length; at++) ground.data[at] = 2 * (at % ground.width) < from ? 240 : 160;
  const data = Uint8Array.from({ length: width * height }, (_, at) => {
    const isLetter = grayAt(at) === 160;
    // Specks of 0 to 10 grays, the same in every run. The darkest pixel is 160 - 150 - 10 = 0, so
    // none wraps round.
    return grayAt(at) - (isLetter ? ink : 0) - ((at * 7) % 11);
  });
  const noise = paperNoise({ data, width, height }, ground);
  return [noise[240], noise[160]];
}

test('ground that only shows between blurred letters counts as the paper around it, a shadow by itself', () => {
  const [paper, letters] = measured(0.02);
  expect(paper).toBeLessThan(20);
  expect(letters).toBe(paper);
  // A middle of 105 and a light end of 100 give 105 + 1.8 * 5 = 114, under the limit of 130.
  expect(measured(0.3)[1]).toBeGreaterThan(100);
});

test('ground that is ink for the most part is no paper, as in a narrow table', () => {
  expect(measured(0.3, 150)[1]).toBeLessThan(20);
});

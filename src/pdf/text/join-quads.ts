/** The quads of single pieces of text as those of their lines. */

import type { Quad } from '../geometry/quad.ts';

/** Whether `next` goes on in the same line, no further from the end than the text is high. */
function continues([x1, y1, , , x3, y3, endX, endY]: Quad, next: Quad): boolean {
  const [upX, upY] = [x1 - x3, y1 - y3];
  const height = Math.hypot(upX, upY);
  const isSameSize = Math.hypot(next[0] - next[4] - upX, next[1] - next[5] - upY) < 0.02 * height;
  const [gapX, gapY] = [next[4] - endX, next[5] - endY];
  const isAhead = (next[6] - endX) * upY - (next[7] - endY) * upX > 0;
  return (
    isSameSize && isAhead && Math.hypot(gapX, gapY) < height && Math.abs(gapX * upX + gapY * upY) < 0.02 * height ** 2
  );
}

/** They come in the order of the text. */
export function joinQuads(quads: readonly Quad[]): Quad[] {
  const lines: Quad[] = [];
  for (const quad of quads) {
    const line = lines.at(-1);
    if (line && continues(line, quad)) for (const index of [2, 3, 6, 7]) line[index] = quad[index];
    else lines.push([...quad]);
  }
  return lines;
}

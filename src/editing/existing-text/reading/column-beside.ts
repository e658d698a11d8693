/** Where running text stands in a column beside the lines, they stay out of it, also on the height of a gap in it. */

import type { OldLine } from './line-letters.ts';
import type { Surroundings } from './surroundings.ts';

/** In text sizes: labels, dates and amounts are shorter. */
export const RUNNING_TEXT = 12;
const FEWEST_LINES = 4;
/** In text sizes: what stands further above and below belongs to other parts of the page. */
const TALLEST_GAP = 15;

/** Its left edge. */
export function columnBeside({ texts }: Surroundings, lines: readonly OldLine[]): number | undefined {
  const [{ y: top, size }, { y: bottom }] = [lines[0], lines[lines.length - 1]];
  const right = Math.max(...lines.map((line) => line.right));
  const running = texts.filter(({ x1, x2 }) => x1 > right && x2 - x1 > RUNNING_TEXT * size);
  const starts = running
    .map(({ x1 }) => x1)
    .sort((a, b) => a - b)
    .filter((start) => {
      const column = running.filter(({ x1 }) => Math.abs(x1 - start) < 0.1 * size).map(({ y }) => y);
      const [lowest, highest] = [Math.min(...column), Math.max(...column)];
      const gap = Math.min(...column.filter((y) => y >= bottom)) - Math.max(...column.filter((y) => y <= top));
      const isAcross = ({ x1, x2, y }: Surroundings['texts'][0]) =>
        x1 < start - size && x2 > start + size && y > lowest && y < highest;
      const isBeside = lowest < bottom && highest > top && gap < TALLEST_GAP * size;
      return column.length >= FEWEST_LINES && isBeside && !texts.some(isAcross);
    });
  return starts[0];
}

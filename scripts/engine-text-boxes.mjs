/**
 * Patch of the engine's worker for text boxes that are changed on the page. Its editor is put where the text begins, for which
 * the engine takes the lowest line: a box of three lines would stand two lines further down, each time anew.
 */

import { find, pattern } from './engine-patterns.mjs';

export function withFirstLines(worker) {
  const [lowest, x, , item, y] = find(
    worker,
    pattern('ID=Math.min(ID,ID.transform[4]);ID=Math.min(ID,ID.transform[5]);'),
  );
  // Back along the line and up across it, for text may run in any direction.
  const first = `{
      const [a, b, , , left, base] = ${item}.transform;
      if (${x} === Infinity) [${x}, ${y}] = [left, base];
      const [dx, dy, square] = [left - ${x}, base - ${y}, a * a + b * b || 1];
      const back = Math.min(0, dx * a + dy * b) / square;
      const up = Math.max(0, dy * a - dx * b) / square;
      ${x} += back * a - up * b;
      ${y} += back * b + up * a;
    }`;
  return worker.replace(lowest, () => first);
}

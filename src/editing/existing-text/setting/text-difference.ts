/** Which characters of a new text are still the old ones. Compares by words, so that chance letters don't count. */

const TOKEN = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]|[\p{L}\p{M}]+|\p{N}+|./gsu;

/** Tokens times tokens; a larger change counts as new text throughout. */
const MOST_STEPS = 4_000_000;

/** For each UTF-16 position of `after` the position in `before` that it continues, or -1. */
export function samePositions(before: string, after: string): Int32Array {
  const same = new Int32Array(after.length).fill(-1);
  const [old, now] = [before, after].map((text) => [...text.matchAll(TOKEN)]);
  let [oldEnd, newEnd] = [0, 0];
  /** Changed words keep the letters that they begin and end with, when these are most of them. */
  const refine = (oldTo: number, newTo: number) => {
    const shorter = Math.min(oldTo - oldEnd, newTo - newEnd);
    let [head, tail] = [0, 0];
    while (head < shorter && before[oldEnd + head] === after[newEnd + head]) head++;
    while (head + tail < shorter && before[oldTo - 1 - tail] === after[newTo - 1 - tail]) tail++;
    if (2 * (head + tail) < shorter) return;
    for (let step = 0; step < head; step++) same[newEnd + step] = oldEnd + step;
    for (let step = 1; step <= tail; step++) same[newTo - step] = oldTo - step;
  };
  for (const [from, to] of commonTokens(old.map(String), now.map(String))) {
    const [oldStart, newStart, { length }] = [old[from].index, now[to].index, old[from][0]];
    refine(oldStart, newStart);
    for (let step = 0; step < length; step++) same[newStart + step] = oldStart + step;
    [oldEnd, newEnd] = [oldStart + length, newStart + length];
  }
  refine(before.length, after.length);
  return same;
}

/** Pairs of indices, in order. A word counts for more than the blanks around it. */
function commonTokens(old: readonly string[], now: readonly string[]): [number, number][] {
  let [head, tail] = [0, 0];
  const shorter = Math.min(old.length, now.length);
  // The break that ends both texts belongs together whatever stands before it.
  while (head < shorter - 1 && old[head] === now[head]) head++;
  while (head + tail < shorter && old[old.length - 1 - tail] === now[now.length - 1 - tail]) tail++;
  const [rows, columns] = [old.length - head - tail, now.length - head - tail];
  const pairs = Array.from({ length: head }, (_, index): [number, number] => [index, index]);
  if (rows * columns <= MOST_STEPS) {
    const best = new Uint32Array((rows + 1) * (columns + 1));
    const at = (row: number, column: number) => row * (columns + 1) + column;
    const worth = (row: number, column: number) => {
      const token = old[head + row];
      return token === now[head + column] ? best[at(row + 1, column + 1)] + (token.trim() ? 4 + token.length : 1) : 0;
    };
    for (let row = rows - 1; row >= 0; row--) {
      for (let column = columns - 1; column >= 0; column--) {
        best[at(row, column)] = Math.max(worth(row, column), best[at(row + 1, column)], best[at(row, column + 1)]);
      }
    }
    for (let row = 0, column = 0; row < rows && column < columns; ) {
      const here = best[at(row, column)];
      if (here > 0 && worth(row, column) === here) pairs.push([head + row++, head + column++]);
      else if (best[at(row + 1, column)] === here) row++;
      else column++;
    }
  }
  for (let step = tail; step > 0; step--) pairs.push([old.length - step, now.length - step]);
  return pairs;
}

/** Which entries of a long list are near its visible part: only those are made. */

/** The top edge of every entry, and at the end the height of them all. */
export function rowOffsets(heights: readonly number[]): number[] {
  const offsets = [0];
  for (const height of heights) offsets.push(offsets.at(-1)! + height);
  return offsets;
}

/** The entry that holds a height, the nearest one outside of the list. */
function entryAt(offsets: readonly number[], y: number): number {
  let low = 0;
  let high = offsets.length - 2;
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (offsets[middle] <= y) low = middle;
    else high = middle - 1;
  }
  return Math.max(low, 0);
}

/** First entry and the one after the last that reach into `top` to `bottom`. */
export function rowRange(offsets: readonly number[], top: number, bottom: number): [number, number] {
  if (offsets.length < 2) return [0, 0];
  return [entryAt(offsets, top), entryAt(offsets, bottom) + 1];
}

/** Pages as the program's sentences name them. */

export function pageCountText(count: number): string {
  return count === 1 ? 'eine Seite' : `${count} Seiten`;
}

/** A notice or a file name takes no more numbers, in letters. */
const LONGEST_LIST = 80;

/** "Seite 3", "Seiten 1-3, 5"; of a great many only the count. */
export function describePageList(pageIndices: readonly number[]): string {
  const runs: [first: number, last: number][] = [];
  for (const index of pageIndices.toSorted((a, b) => a - b)) {
    const run = runs.at(-1);
    if (run?.[1] === index) run[1] = index + 1;
    else runs.push([index + 1, index + 1]);
  }
  const numbers = runs.map(([first, last]) => (first === last ? first : `${first}-${last}`)).join(', ');
  if (numbers.length > LONGEST_LIST) return pageCountText(pageIndices.length);
  return `${pageIndices.length === 1 ? 'Seite' : 'Seiten'} ${numbers}`;
}

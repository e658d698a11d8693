/** Rows of samples that are stored as differences to their neighbours, which packs better. */

import { breathe, isPauseDue } from '../pause.ts';

function paeth(left: number, above: number, corner: number): number {
  const toLeft = Math.abs(above - corner);
  const toAbove = Math.abs(left - corner);
  const toCorner = Math.abs(left + above - 2 * corner);
  if (toLeft <= toAbove && toLeft <= toCorner) return left;
  return toAbove <= toCorner ? above : corner;
}

/** What a filter expects of a sample, by the filter's number. */
const EXPECTED: ((left: number, above: number, corner: number) => number)[] = [
  () => 0,
  (left) => left,
  (_, above) => above,
  (left, above) => (left + above) >> 1,
  paeth,
];

/**
 * `width` and `step`, the distance to the neighbour, in bytes. The last row may be shorter, as text seldom fills it.
 * Undefined when a row names an unknown filter.
 */
export function undoRowFilters(data: Uint8Array, width: number, step: number): Uint8Array | undefined {
  const rows = new Uint8Array(data.length - Math.ceil(data.length / (width + 1)));
  for (let from = 0, to = 0; to < rows.length; ) {
    const expected = EXPECTED[data[from++]];
    if (!expected) return undefined;
    for (let column = 0; column < width && to < rows.length; column++, to++) {
      const left = column < step ? 0 : rows[to - step];
      const corner = column < step ? 0 : (rows[to - width - step] ?? 0);
      rows[to] = data[from++] + expected(left, rows[to - width] ?? 0, corner);
    }
  }
  return rows;
}

/** Takes for each row the filter that leaves the smallest differences. */
export async function applyRowFilters(rows: Uint8Array, width: number, step: number): Promise<Uint8Array> {
  const height = Math.floor(rows.length / width);
  const data = new Uint8Array(height * (width + 1));
  const tries = EXPECTED.map(() => new Uint8Array(width));
  for (let row = 0; row < height; row++) {
    if (isPauseDue()) await breathe();
    const start = row * width;
    const sums = EXPECTED.map((expected, filter) => {
      const differences = tries[filter];
      let sum = 0;
      for (let column = 0; column < width; column++) {
        const at = start + column;
        const left = column < step ? 0 : rows[at - step];
        const corner = column < step ? 0 : (rows[at - width - step] ?? 0);
        differences[column] = rows[at] - expected(left, rows[at - width] ?? 0, corner);
        sum += differences[column] < 128 ? differences[column] : 256 - differences[column];
      }
      return sum;
    });
    const best = sums.indexOf(Math.min(...sums));
    data[row * (width + 1)] = best;
    data.set(tries[best], row * (width + 1) + 1);
  }
  return data;
}

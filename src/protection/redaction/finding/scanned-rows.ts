/** Recognition often reads a table column by column: a name in two cells then stands on two lines far apart. */

import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';

/** Of the text size: how far apart the baselines of neighbours in a row are on a slanted sheet. */
const SAME_ROW = 0.5;

/** The indexes of the words as the eye reads them, row by row across all columns. */
export function rowOrder(items: readonly Pick<PageTextItem, 'str' | 'transform'>[]): number[] {
  const words = items.flatMap(({ str, transform: [a, b, c, d, x, y] }, index) => {
    const length = Math.hypot(a, b) || 1;
    const place = { from: (x * a + y * b) / length, up: (y * a - x * b) / length, size: Math.hypot(c, d) };
    return str.trim() ? [{ index, ...place }] : [];
  });
  const rows: { top: number; up: number; indexes: number[] }[] = [];
  for (const { index, up, size } of words.sort((one, other) => one.from - other.from)) {
    const row = rows.find((other) => Math.abs(other.up - up) < SAME_ROW * size);
    if (row) {
      row.indexes.push(index);
      row.up = up;
    } else rows.push({ top: up, up, indexes: [index] });
  }
  return rows.sort((one, other) => other.top - one.top).flatMap(({ indexes }) => indexes);
}

/** Parts the items of a page where the cells of a table without borders do, which can stand as close as words. */

import type { TextRun } from '../../pdf/content/text-runs.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { drawnRows, type Seam, tablesOfRows } from '../../pdf/text/tables/drawn-rows.ts';
import { letterStops } from '../../pdf/text/text-item-quad.ts';

/** In points. */
const OFF_PLACE = 0.5;

/** Dots belong to the text from which they lead to the next cell, and a sign such as "€" to the number before it. */
const BELONGS_BEFORE = /^\s*(?:[.…·_]{2}|(?:€|%|EUR|CHF)\s*$)/;

/** Before the blank that is nearest to a seam. */
function cutAt(item: PageTextItem, [from, to]: Seam): [PageTextItem, PageTextItem] | undefined {
  const [, , , , x, y] = item.transform;
  const stops = letterStops(item);
  const middle = ((from + to) / 2 - x) / item.width;
  const blanks = [...item.str.matchAll(/(?<=\S)\s+(?=\S)/g)].map(({ 0: { length }, index }) => ({ index, length }));
  const offOf = ({ index, length }: (typeof blanks)[number]) =>
    Math.abs((stops[index] + stops[index + length]) / 2 - middle);
  const [blank] = blanks.sort((a, b) => offOf(a) - offOf(b));
  if (!blank || BELONGS_BEFORE.test(item.str.slice(blank.index))) return undefined;
  const rest = { ...item, letterStops: undefined, letterEnds: undefined, wordReach: undefined };
  return [
    { ...rest, str: item.str.slice(0, blank.index), width: from - x },
    {
      ...rest,
      str: item.str.slice(blank.index + blank.length),
      transform: [...item.transform.slice(0, 4), to, y],
      width: x + item.width - to,
    },
  ];
}

export interface CellItems {
  items: PageTextItem[];
  /** Those that begin a cell, however close they stand to the one before. */
  starts: Set<PageTextItem>;
}

/** Gives a function that parts items where the cells of a table do. */
export function closeCells(runs: readonly TextRun[]): (items: readonly PageTextItem[]) => CellItems {
  const rows = tablesOfRows(drawnRows(runs)).flat();
  return (items) => {
    const starts = new Set<PageTextItem>();
    const parted = items.flatMap((item) => {
      const row = rows.find(({ y, size }) => Math.abs(item.transform[5] - y) < 0.3 * size);
      const parts = [item];
      for (const seam of row?.seams ?? []) {
        const last = parts[parts.length - 1];
        const [left, right] = [last.transform[4], last.transform[4] + last.width];
        if (Math.abs(left - seam[1]) < OFF_PLACE && !BELONGS_BEFORE.test(last.str)) starts.add(last);
        const cut = seam[0] > left && seam[1] < right ? cutAt(last, seam) : undefined;
        if (!cut) continue;
        if (starts.delete(last)) starts.add(cut[0]);
        parts.splice(-1, 1, ...cut);
        starts.add(cut[1]);
      }
      return parts;
    });
    return { items: parted, starts };
  };
}

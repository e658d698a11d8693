/** Two pages printed beside each other on one sheet are read one after the other, whatever stands on them. */

import type { Box } from '../../pdf/geometry/rect.ts';
import type { MarkableItem } from '../../pdf/text/raised-marks.ts';
import type { Rulings } from '../../pdf/text/tables/rulings.ts';

/** As shares of the sheet's width: how much stays free on each side of its middle, and how equal their margins are. */
const FREE = 0.02;
const SAME_MARGIN = 0.015;
/** Fewer texts make no page. */
const FEWEST_TEXTS = 4;

interface Sheet {
  items: readonly MarkableItem[];
  rulings?: Rulings;
  strokes?: readonly Box[];
}

/** Both pages, or `undefined` for a sheet that holds one. */
export function pagesOnSheet<Page extends Sheet>(page: Page): [Page, Page] | undefined {
  const { rulings } = page;
  if (!rulings || rulings.width <= rulings.height) return;
  const { width, horizontal, vertical } = rulings;
  const middle = width / 2;
  const written = page.items.filter(({ str }) => str.trim());
  const isLevel = ({ transform: [a, b] }: MarkableItem) => a > 0 && Math.abs(b) < 0.001;
  const isLeft = ({ transform }: MarkableItem) => transform[4] < middle;
  const left = written.filter(isLeft);
  const right = written.filter((item) => !isLeft(item));
  if (Math.min(left.length, right.length) < FEWEST_TEXTS || !written.every(isLevel)) return;
  // A table reaches over the middle row by row.
  if (written.slice(0, left.length).some((item) => !isLeft(item))) return;
  const startOf = (items: readonly MarkableItem[]) => Math.min(...items.map(({ transform }) => transform[4]));
  const end = Math.max(...left.map((item) => item.transform[4] + item.width));
  const start = startOf(right);
  if (end > middle - FREE * width || start < middle + FREE * width) return;
  if (Math.abs(start - middle - startOf(left)) > SAME_MARGIN * width) return;
  if (horizontal.some(({ from, to }) => from < middle - 1 && to > middle + 1)) return;
  const half = (isOn: (x: number) => boolean): Page => ({
    ...page,
    items: page.items.filter(({ transform }) => isOn(transform[4])),
    strokes: page.strokes?.filter(({ x1 }) => isOn(x1)),
    rulings: {
      ...rulings,
      horizontal: horizontal.filter(({ from }) => isOn(from + 1)),
      vertical: vertical.filter(({ at }) => isOn(at)),
    },
  });
  return [half((x) => x < middle), half((x) => x >= middle)];
}

import type { PageTextItem } from './page-text-items.ts';
import { letterStops } from './text-item-quad.ts';

/** Some letters of a text item as an item of their own, `end` exclusive. */
export function partOfItem<Item extends PageTextItem>(item: Item, start: number, end: number): Item {
  const [a, b, c, d, x, y] = item.transform;
  const scale = Math.hypot(a, b) || 1;
  const stops = letterStops(item);
  const [from, to] = [stops[start], stops[end]];
  const before = (from * item.width) / scale;
  return {
    ...item,
    str: item.str.slice(start, end),
    transform: [a, b, c, d, x + a * before, y + b * before],
    width: (to - from) * item.width,
    letterStops: stops.slice(start, end + 1).map((stop) => (stop - from) / (to - from || 1)),
  };
}

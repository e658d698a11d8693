/** Browsers and some Office programs draw the bullets of lists as small shapes, which no text tells of. */

import type { Box } from '../geometry/rect.ts';
import type { PageTextItem } from './page-text-items.ts';

const itemSize = ({ transform, height }: PageTextItem) => Math.hypot(transform[2], transform[3]) || height || 10;

/** The places of bullets from fonts that don't tell their letters. A sign without its like above or below is an icon. */
export function iconBullets(icons: readonly PageTextItem[]): Box[] {
  const isBelow = (a: PageTextItem, b: PageTextItem) =>
    Math.abs(a.transform[4] - b.transform[4]) < 1 && Math.abs(a.transform[5] - b.transform[5]) > 0.5 * itemSize(a);
  const isRepeated = (icon: PageTextItem) =>
    icons.some((other) => other.str === icon.str && other.fontName === icon.fontName && isBelow(icon, other));
  return icons.filter(isRepeated).map((icon) => {
    const [x1, y] = icon.transform.slice(4);
    const size = itemSize(icon);
    // The text behind it may begin right there, with a blank.
    return { x1, x2: x1 + Math.min(icon.width, 0.6 * size) - 0.15 * size, y1: y + 0.2 * size, y2: y + 0.5 * size };
  });
}

/** Whether a shape stands before a text like a bullet; in text sizes. */
function isBefore({ x1, y1, x2, y2 }: Box, item: PageTextItem): boolean {
  const size = itemSize(item);
  const [, b, , , x, y] = item.transform;
  const [gap, height, middle] = [(x - x2) / size, (x2 - x1) / size, ((y1 + y2) / 2 - y) / size];
  return Math.abs(b) < 0.01 && gap > 0.1 && gap < 3 && height > 0.12 && height < 0.65 && middle > 0.1 && middle < 0.6;
}

/** By the text that each stands in front of, unless other text stands before the shape. */
export function findDrawnBullets<Item extends PageTextItem>(
  items: readonly Item[],
  shapes: readonly Box[],
): Map<Item, Box> {
  const bullets = new Map<Item, Box>();
  for (const shape of shapes) {
    const [item] = items.filter((other) => isBefore(shape, other)).sort((a, b) => a.transform[4] - b.transform[4]);
    const isFirst = (found: Item) =>
      !items.some(({ transform: [, , , , x, y], width }) => {
        const isBeside = Math.abs(y - found.transform[5]) < 0.3 * itemSize(found);
        return isBeside && x < shape.x1 && x + width > shape.x1 - 3 * itemSize(found);
      });
    if (item && isFirst(item)) bullets.set(item, shape);
  }
  return bullets;
}

export function withDrawnBullets<Item extends PageTextItem>(items: readonly Item[], shapes: readonly Box[]): Item[] {
  const bullets = findDrawnBullets(items, shapes);
  return items.flatMap((item) => {
    const shape = bullets.get(item);
    if (!shape) return item;
    const transform = item.transform.with(4, shape.x1);
    return [{ ...item, str: '•', transform, width: shape.x2 - shape.x1, letterStops: undefined }, item];
  });
}

/** Some programs write the words beside boxes to tick after all other text of the page. */

import { areLevel, baselineOf, startOf } from '../../pdf/text/entry-labels.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { textSize } from '../../pdf/text/text-item-quad.ts';
import type { TickBox } from '../../pdf/text/tick-signs.ts';

/** In text sizes, from the box to its words. */
const NEAREST = 2;

function isBehindBox(item: PageTextItem, { x2, y1, y2 }: TickBox): boolean {
  const size = textSize(item);
  const gap = startOf(item) - x2;
  const middle = baselineOf(item) + 0.35 * size;
  return gap > -0.2 * size && gap < NEAREST * size && Math.abs((y1 + y2) / 2 - middle) < 0.5 * size;
}

/** Such words, in the row or the line where they are seen. */
export function withCaptionsInPlace<Item extends PageTextItem>(
  own: readonly Item[],
  boxes: readonly TickBox[],
): Item[] {
  const isCaption = (item: Item) => !item.str.trim() || boxes.some((box) => isBehindBox(item, box));
  const count = own.findLastIndex((item) => !isCaption(item)) + 1;
  const captions = own.slice(count).filter(({ str }) => str.trim());
  const placed = own.slice(0, count);
  const end = own[count - 1];
  const isAboveEnd = (item: Item) => baselineOf(item) > baselineOf(end) && !areLevel(item, end);
  if (!end || !captions.some(isAboveEnd)) return [...own];
  for (const caption of captions) {
    const isBelow = (item: Item) =>
      item.str.trim() && baselineOf(item) < baselineOf(caption) && !areLevel(item, caption);
    const next = placed.findIndex(isBelow);
    const at = next < 0 ? placed.length : next;
    const last = placed.slice(0, at).findLastIndex(({ str }) => str.trim());
    const before = placed[last];
    if (before && areLevel(before, caption)) {
      placed.splice(
        last,
        1,
        { ...before, hasEOL: false },
        { ...caption, str: ` ${caption.str}`, hasEOL: before.hasEOL },
      );
    } else placed.splice(at, 0, { ...caption, hasEOL: true });
  }
  return placed;
}

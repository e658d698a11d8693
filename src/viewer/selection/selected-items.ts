/** Which letters of the page's text items are selected. */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { SelectedText } from './selection-quads.ts';

/** The characters `start` to `end` (exclusive) of an item. */
export interface ItemPart {
  item: PageTextItem;
  start: number;
  end: number;
}

/** Each text item has one such element in the text layer, in the same order; the empty ones have none. */
const ITEM_ELEMENTS = 'span[dir]';

/** Without parts that hold nothing but blanks. Undefined when the text layer doesn't fit the items. */
export function selectedItems(texts: readonly SelectedText[], items: readonly PageTextItem[]): ItemPart[] | undefined {
  const elements = [...(texts[0]?.node.parentElement?.closest('.textLayer')?.querySelectorAll(ITEM_ELEMENTS) ?? [])];
  const itemOf = new Map(items.filter(({ str }) => str).map((item, index) => [elements[index], item]));
  const parts: ItemPart[] = [];
  for (const { node, from, to } of texts) {
    const element = node.parentElement?.closest(ITEM_ELEMENTS);
    const item = element && itemOf.get(element);
    if (!item || item.str !== element.textContent) return undefined;
    const before = new Range();
    before.setStart(element, 0);
    before.setEnd(node, from);
    const start = before.toString().length;
    const end = start + to - from;
    if (item.str.slice(start, end).trim()) parts.push({ item, start, end });
  }
  return parts;
}

/** Counts the items of lists in an OpenDocument text. A list may go on after other text, at each of its levels. */

import { attribute, isNamed } from '../package/office-package.ts';

export interface ListPlace {
  style: string;
  /** From 0 for the outermost list. */
  depth: number;
  /** The numbers reached, by depth. All lists that go on after each other share them. */
  numbers: number[];
}

export const listItems = (list: Element): Element[] =>
  Array.from(list.children).filter((item) => isNamed(item, 'text:list-item') || isNamed(item, 'text:list-header'));

/** What holds in a list that stands in an item at `outer`. */
export function innerPlace(list: Element, { style, depth, numbers }: ListPlace): ListPlace {
  return { style: attribute(list, 'text:style-name') ?? style, depth: depth + 1, numbers };
}

/** Where the items of a list inside an item count. A list with a style of its own is another one than that before it. */
export function placeAround(list: Element, around: ListPlace): ListPlace {
  const own = attribute(list, 'text:style-name');
  const isOther = own !== undefined && own !== around.style && attribute(list, 'text:continue-numbering') !== 'true';
  if (isOther) around.numbers.length = Math.min(around.numbers.length, around.depth + 1);
  return around;
}

/** Counts on, and gives the item's number. */
export function countItem(
  item: Element,
  { depth, numbers }: ListPlace,
  levels: readonly ({ start: number } | undefined)[] = [],
): number {
  // Where a list begins with an inner one, the outer levels count as begun.
  for (let at = 0; at < depth; at++) numbers[at] ??= levels[at]?.start ?? 1;
  const first = levels[depth]?.start ?? 1;
  const reached = numbers[depth] ?? first - 1;
  if (isNamed(item, 'text:list-header')) return reached + 1;
  const given = Number(attribute(item, 'text:start-value') ?? Number.NaN);
  const hasText = Array.from(item.children).some((part) => !isNamed(part, 'text:list'));
  // An item that only holds a list belongs to the one before.
  if (!hasText && numbers[depth] !== undefined) return reached;
  numbers[depth] = given >= 0 ? given : reached + 1;
  numbers.length = depth + 1;
  return numbers[depth];
}

export class ListCounts {
  private readonly byId = new Map<string, number[]>();
  private last: { style: string; numbers: number[] } | undefined;

  /** The place around a list that stands in no other. */
  outermost(list: Element): ListPlace {
    const style = attribute(list, 'text:style-name') ?? '';
    const goesOn = attribute(list, 'text:continue-numbering') === 'true' && this.last?.style === style;
    const numbers =
      this.byId.get(attribute(list, 'text:continue-list') ?? '') ?? (goesOn ? this.last?.numbers : undefined) ?? [];
    this.last = { style, numbers };
    const id = list.getAttribute('xml:id');
    if (id) this.byId.set(id, numbers);
    return { style, depth: -1, numbers };
  }
}

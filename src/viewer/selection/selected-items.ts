/** Which letters of the page's text items are selected. */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';

/** A part of a text in the page's text layer. */
export interface SelectedText {
  node: Text;
  from: number;
  to: number;
}

/** Without elements, as these go with their page: so it can wait for an edit, and be stored. */
export interface SelectedLetters {
  /** The text item's place among those of the page that aren't empty. */
  item: number;
  /** All of its text, to know it by. */
  text: string;
  start: number;
  /** Exclusive. */
  end: number;
}

export interface ItemPart extends Pick<SelectedLetters, 'start' | 'end'> {
  item: PageTextItem;
}

/** Each text item has one such element in the text layer, in the same order; the empty ones have none. */
const ITEM_ELEMENTS = 'span[dir]';

const elementsOf = (text: Text | undefined) => [
  ...(text?.parentElement?.closest('.textLayer')?.querySelectorAll(ITEM_ELEMENTS) ?? []),
];

/** A hit of the search is an element of its own within the item's. */
function lengthBefore(element: Element, node: Node, offset: number): number {
  const before = new Range();
  before.setStart(element, 0);
  before.setEnd(node, offset);
  return before.toString().length;
}

/** Undefined when a text doesn't belong to an item. All of them come from one page. */
export function lettersIn(texts: readonly SelectedText[]): SelectedLetters[] | undefined {
  const places = new Map(elementsOf(texts[0]?.node).map((element, index) => [element, index]));
  const letters: SelectedLetters[] = [];
  for (const { node, from, to } of texts) {
    const element = node.parentElement?.closest(ITEM_ELEMENTS);
    const item = element ? places.get(element) : undefined;
    if (item === undefined) return undefined;
    const start = lengthBefore(element!, node, from);
    letters.push({ item, text: element!.textContent!, start, end: start + to - from });
  }
  return letters;
}

/** A place in the text as one in its item, and the way back for other places in that. */
export function textPlace(node: Text, offset: number) {
  const [letter] = lettersIn([{ node, from: offset, to: offset }]) ?? [];
  if (!letter) return undefined;
  const element = node.parentElement!.closest(ITEM_ELEMENTS)!;
  const at = (wanted: number): [Text, number] => {
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
    let left = wanted;
    for (let text = texts.nextNode() as Text; ; text = texts.nextNode() as Text) {
      if (left <= text.length) return [text, left];
      left -= text.length;
    }
  };
  return { letter, at };
}

/** Undefined when the letters are no longer those of the items. */
export function markedItems(
  letters: readonly SelectedLetters[],
  items: readonly PageTextItem[],
): ItemPart[] | undefined {
  const filled = items.filter(({ str }) => str);
  if (letters.some(({ item, text }) => filled[item]?.str !== text)) return undefined;
  return letters.map(({ item, start, end }) => ({ item: filled[item], start, end }));
}

/** The same without parts that hold nothing but blanks. */
export const selectedItems = (letters: readonly SelectedLetters[], items: readonly PageTextItem[]) =>
  markedItems(letters, items)?.filter(({ item, start, end }) => item.str.slice(start, end).trim());

/** Whether it is known where the letters stand. Not of vertical or mirrored text, whose boxes lie otherwise. */
export const hasLetterPlaces = ({ item: { letterStops, dir, transform } }: ItemPart) =>
  !!letterStops && dir !== 'ttb' && transform[0] * transform[3] > transform[1] * transform[2];

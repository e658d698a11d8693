/** Lines such as "Name: ________ Datum: ______" come in one text: what was entered there takes the place of its gap. */

import { areLevel, endOf, startOf } from './entry-labels.ts';
import type { PageTextItem } from './page-text-items.ts';
import { letterStops } from './text-item-quad.ts';

/**
 * Three dots stay text, four are a gap. `matchAll` throws without the `g` flag.
 */
const GAP = /_{3,}|\.{4,}|…{2,}|\s{4,}/g;

interface Filled<Item> {
  own: Item[];
  /** The lines of entries that stand in no such gap. */
  rest: Item[][];
}

/** All is measured as the page is seen. */
export function fillGaps<Item extends PageTextItem>(own: readonly Item[], lines: readonly Item[][]): Filled<Item> {
  // By text, then by the index at which a gap starts in its unchanged string.
  const texts = new Map<Item, Map<number, { end: number; text: string }>>();
  // The filter also fills `texts`, so it has to run before `withTexts` reads them.
  const rest = lines.filter((line) => {
    const [from, to] = [startOf(line[0]), endOf(line[line.length - 1])];
    const item = own.find((text) => areLevel(text, line[0]) && startOf(text) < to && endOf(text) > from);
    const stops = item ? letterStops(item) : [];
    // Stops count as shares of the text's width. Without an item there are no gaps, so this is not
    // called then.
    const placeOf = (at: number) => startOf(item!) + stops[at] * item!.width;
    const gaps = [...(item?.str.matchAll(GAP) ?? [])].map(({ 0: gap, index }) => {
      const end = index + gap.length;
      // A line from 100 to 160 and a gap from 90 to 150 share 150 - 100 = 50; the result is
      // negative where they stand apart.
      return { start: index, end, shared: Math.min(to, placeOf(end)) - Math.max(from, placeOf(index)) };
    });
    const [gap] = gaps.sort((one, other) => other.shared - one.shared);
    if (!item || !gap || gap.shared <= 0) return true;
    const filled = texts.get(item) ?? new Map<number, { end: number; text: string }>();
    // A further line in the same gap is added behind the earlier ones.
    const before = filled.get(gap.start)?.text ?? '';
    filled.set(gap.start, { end: gap.end, text: `${before} ${line.map(({ str }) => str).join('')}` });
    texts.set(item, filled);
    return false;
  });
  const withTexts = (item: Item): Item => {
    // The last gap comes first: replacing it leaves the indices of those before it valid.
    const filled = [...(texts.get(item) ?? [])].sort(([one], [other]) => other - one);
    if (filled.length === 0) return item;
    const str = filled.reduce(
      (all, [start, { end, text }]) => `${all.slice(0, start)} ${text.trim()} ${all.slice(end)}`,
      item.str,
    );
    // The old stops belong to the letters of the old string.
    return { ...item, str: str.replace(/ {2,}/g, ' '), letterStops: undefined };
  };
  return { own: own.map(withTexts), rest };
}

/** A first letter as high as several lines is the beginning of the word beside its top, though it stands lower. */

import type { PageTextItem } from './page-text-items.ts';

const INITIAL = /^\s*["'„“”‚‘»«]?\p{Lu}\s*$/u;
const REST_OF_WORD = /^\p{Ll}/u;

/** How many times larger than its text. */
const LEAST_RATIO = 1.7;

const scaleOf = ({ transform: [a, b] }: PageTextItem) => Math.hypot(a, b);
const sizeOf = ({ transform: [, , c, d] }: PageTextItem) => Math.hypot(c, d);

interface Initial {
  index: number;
  /** The rest of its word, which begins the highest line. */
  rest: number;
  /** What begins the other lines beside it. */
  lower: number[];
}

function initialAt(items: readonly PageTextItem[], index: number): Initial | undefined {
  const initial = items[index];
  const [length, size] = [scaleOf(initial), sizeOf(initial)];
  if (!length || !size) return undefined;
  const [a, b, , , x, y] = initial.transform;
  const beside: { at: number; gap: number; rise: number; text: number }[] = [];
  items.forEach((item, at) => {
    const text = sizeOf(item);
    if (!item.str.trim() || !text || text * LEAST_RATIO > size) return;
    const [ownA, ownB, , , ownX, ownY] = item.transform;
    if (a * ownA + b * ownB < 0.999 * length * scaleOf(item)) return;
    const gap = (a * (ownX - x) + b * (ownY - y)) / length - initial.width;
    const rise = (a * (ownY - y) - b * (ownX - x)) / length;
    if (gap > -0.15 * size && gap < 0.45 * size && rise > -0.3 * text && rise < 0.85 * size)
      beside.push({ at, gap, rise, text });
  });
  const [first, ...others] = beside.sort((one, other) => other.rise - one.rise);
  if (!first || first.rise < 0.8 * first.text || !REST_OF_WORD.test(items[first.at].str)) return undefined;
  const lower = others.filter(({ gap, rise }) => first.rise - rise > 0.8 * first.text && gap < first.gap + first.text);
  return lower.length > 0 ? { index, rest: first.at, lower: lower.map(({ at }) => at) } : undefined;
}

function findInitials(items: readonly PageTextItem[]): Initial[] {
  return items.flatMap(({ str }, index) => (INITIAL.test(str) ? (initialAt(items, index) ?? []) : []));
}

/** From `x, y` on, ending where it did. */
function startAt<Item extends PageTextItem>(item: Item, from: Item): Item {
  const [a, b, c, d, x, y] = item.transform;
  const back = (a * (x - from.transform[4]) + b * (y - from.transform[5])) / scaleOf(item);
  const unit = back / scaleOf(item);
  return { ...item, transform: [a, b, c, d, x - a * unit, y - b * unit], width: item.width + back };
}

/** They get the size and the baseline of their word, and the lines beside them begin where the others do. */
export function withInitialsInLine<Item extends PageTextItem>(items: readonly Item[]): Item[] {
  const initials = findInitials(items);
  const changed = [...items];
  for (const { index, rest, lower } of initials) {
    const start = startAt(items[rest], items[index]);
    changed[index] = { ...start, str: items[index].str.trim(), width: start.width - items[rest].width };
    for (const at of lower) changed[at] = startAt(items[at], items[index]);
  }
  return changed;
}

/** For text that is read in the order in which it was written. */
export function withInitialsInPlace<Item extends PageTextItem>(items: readonly Item[]): Item[] {
  const initials = findInitials(items);
  const before = new Map(initials.map(({ index, rest }) => [rest, index]));
  // The engine may end a line by an item of its own.
  const moved = new Set(initials.flatMap(({ index }) => (items[index + 1]?.str === '' ? [index, index + 1] : [index])));
  return items.flatMap((item, at) => {
    if (moved.has(at)) return [];
    const initial = items[before.get(at) ?? -1];
    return initial ? [{ ...initial, str: initial.str.trim(), hasEOL: false }, item] : [item];
  });
}

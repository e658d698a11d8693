/** What stands below and above the sign of a sum or an integral, written behind it: "∑_(i=1)^n". */

import type { MarkableItem } from '../../../pdf/text/raised-marks.ts';
import { itemSize } from '../seen-page.ts';
import { asOne, baselineOf, endOf, startOf, textInLine } from './one-line.ts';

/**
 * The sign has to be the whole trimmed text of its item; one that shares an item with other
 * letters is not matched.
 */
const SIGN = /^[∑∏∫∮⋃⋂]$/u;
/** In sizes of the sign. */
const LARGEST_LIMIT = 0.85;
const SMALLEST_DISTANCE = 0.7;
const LARGEST_SHIFT = 0.35;
const FARTHEST_BEHIND = 0.6;
/** In text sizes. */
const SMALLEST_RATIO = 0.7;

interface Limit<Item> {
  items: Item[];
  baseline: number;
}

/** Whether they stand in the middle above or below the sign, or right behind it. */
function belongsTo<Item extends MarkableItem>({ items }: Limit<Item>, sign: Item): boolean {
  // A limit can consist of several items, so its outermost edges count.
  const [left, right] = [Math.min(...items.map(startOf)), Math.max(...items.map(endOf))];
  const size = itemSize(sign);
  // The sums of both edges differ by twice the distance between the centres, hence the factor 2. A
  // sign of size 10 from 100 to 110 and a limit from 102 to 112 give 4, which is below 7.
  const isCentred = Math.abs(left + right - startOf(sign) - endOf(sign)) < 2 * LARGEST_SHIFT * size;
  return isCentred || (left > startOf(sign) && left - endOf(sign) < FARTHEST_BEHIND * size);
}

/** The small texts before or behind the sign in the content, row by row. */
function limitsFrom<Item extends MarkableItem>(items: readonly Item[], at: number, step: 1 | -1): Limit<Item>[] {
  const limits: Limit<Item>[] = [];
  const size = LARGEST_LIMIT * itemSize(items[at]);
  // Walks away from the sign; past either end of the list the item is undefined, which ends the
  // loop.
  for (let index = at + step; items[index]; index += step) {
    const item = items[index];
    if (!item.str.trim()) continue;
    // While there is no row yet, the item is compared with itself, so that its size relative to
    // the sign decides alone.
    const [last] = limits.at(-1)?.items ?? [item];
    if (itemSize(item) > size || Math.abs(itemSize(item) - itemSize(last)) > 0.1 * size) break;
    const row = limits.at(-1);
    if (row && Math.abs(row.baseline - baselineOf(item)) < 0.3 * itemSize(item)) {
      // Walking backwards meets the end of a row first, so its items are put in front to keep the
      // order of the content.
      if (step > 0) row.items.push(item);
      else row.items.unshift(item);
    } else if (limits.length === 2) break;
    else limits.push({ items: [item], baseline: baselineOf(item) });
  }
  return limits;
}

function limitsOf<Item extends MarkableItem>(items: readonly Item[], at: number): Limit<Item>[] | undefined {
  const sign = items[at];
  // Before the sign, the nearest row alone can be a limit.
  const before = limitsFrom(items, at, -1).slice(0, 1);
  const limits = [...before, ...limitsFrom(items, at, 1)].filter((limit) => belongsTo(limit, sign)).slice(0, 2);
  // Sorts in place: the caller relies on getting the lower limit first. With fewer than two limits
  // `upper` is undefined, and so is the result.
  const [lower, upper] = limits.sort((a, b) => a.baseline - b.baseline);
  return upper && upper.baseline - lower.baseline > SMALLEST_DISTANCE * itemSize(sign) ? limits : undefined;
}

/** The same list when there is no such sign. */
export function withLimitsInLine<Item extends MarkableItem>(items: Item[]): Item[] {
  let found = items;
  for (const sign of items) {
    if (!SIGN.test(sign.str.trim())) continue;
    // Earlier joins have shortened `found`, so the index in `items` would be wrong here.
    const at = found.indexOf(sign);
    const limits = limitsOf(found, at);
    if (!limits) continue;
    const [lower, upper] = limits;
    const inside = new Set([sign, ...limits.flatMap(({ items: held }) => held)]);
    const indexes = Array.from(found.keys()).filter((index) => inside.has(found[index]));
    // The whole range is replaced below, with the blank items inside it.
    const [from, to] = [indexes[0], indexes[indexes.length - 1] + 1];
    // The text stands half-way between them.
    const middle = (lower.baseline + upper.baseline) / 2;
    // Limits of 7 points belong to text of 10 points.
    const size = itemSize(lower.items[0]) / SMALLEST_RATIO;
    const isBase = (item: Item) =>
      item.str.trim() && itemSize(item) > 0.8 * size && Math.abs(baselineOf(item) - middle) < 0.3 * size;
    // The nearest full-sized text on the middle line, at most three items away, lends its matrix
    // and baseline; what follows goes before what precedes.
    const base = found.slice(to, to + 3).find(isBase) ?? found.slice(Math.max(0, from - 3), from).findLast(isBase);
    const transform = (base ?? sign).transform.with(4, Math.min(...[...inside].map(startOf))).with(5, middle);
    if (base) transform[5] = baselineOf(base);
    else transform.splice(0, 4, size, 0, 0, size);
    const [first, last] = [lower, upper].map(({ items: held }) => asOne(textInLine(held)));
    const joined = {
      ...found[to - 1],
      str: `${sign.str.trim()}_${first}^${last} `,
      transform,
      width: Math.max(...[...inside].map(endOf)) - transform[4],
      letterStops: undefined,
    };
    found = [...found.slice(0, from), joined, ...found.slice(to)];
  }
  return found;
}

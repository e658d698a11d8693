/** The blanks and line ends around a formula that became text of one line. */

import type { MarkableItem } from '../../../pdf/text/raised-marks.ts';
import { itemSize } from '../seen-page.ts';
import { baselineOf, endOf, NARROWEST_BLANK, startOf } from './one-line.ts';

/** In text sizes. */
const [FURTHEST_BACK, WIDEST_GAP] = [0.7, 2.5];
/** They need a blank before what is summed up. */
const LIMITED = /^[∑∏∫∮⋃⋂]_/u;

/** "2½" and "½x" would run together. */
export function withBlanks<Item extends MarkableItem>(items: readonly Item[], known: ReadonlySet<Item>): Item[] {
  return items.map((item, index) => {
    const str = item.str.trim();
    if (known.has(item) || !str) return item;
    const last = items.findLast((other, at) => at < index && other.str)?.str ?? '';
    const next = items.find((other, at) => at > index && other.str)?.str ?? '';
    const before = /[\p{L}\p{N}]$/u.test(last) ? ' ' : '';
    const isNext = LIMITED.test(str) ? /^\S/ : /^[\p{L}\p{N}]/u;
    return { ...item, str: `${before}${str}${isNext.test(next) ? ' ' : ''}` };
  });
}

/** None are needed where a line begins or ends. */
export function withoutOuterBlanks<Item extends MarkableItem>(
  items: readonly Item[],
  known: ReadonlySet<Item>,
): Item[] {
  const isText = ({ str, hasEOL }: Item) => str || hasEOL;
  return items.map((item, index) => {
    if (known.has(item)) return item;
    const last = items.findLast((other, at) => at < index && isText(other));
    const isFirst = !last || last.hasEOL;
    const next = items.find((other, at) => at > index && isText(other));
    const isLast = item.hasEOL || !next || (next.hasEOL && !next.str);
    const str = isFirst ? item.str.trimStart() : item.str;
    return { ...item, str: isLast ? str.trimEnd() : str };
  });
}

/** The engine saw lines end where a formula only climbed or fell. */
export function withoutLineEnds<Item extends MarkableItem>(items: readonly Item[]): Item[] {
  const result = [...items];
  let last = -1;
  for (const [index, item] of items.entries()) {
    if (!item.str.trim()) continue;
    const before = items[last];
    const gap = before && (startOf(item) - endOf(before)) / itemSize(before);
    const isLevel = before && Math.abs(baselineOf(item) - baselineOf(before)) < 0.1 * itemSize(before);
    if (isLevel && gap > -FURTHEST_BACK && gap < WIDEST_GAP) {
      for (let at = last; at < index; at++) if (items[at].hasEOL) result[at] = { ...items[at], hasEOL: false };
      const hasBlank = /\s/.test(
        items.slice(last + 1, index).reduce((text, { str }) => text + str, before.str.slice(-1)),
      );
      if (gap > NARROWEST_BLANK && !hasBlank && !/^\s/.test(item.str)) {
        result[last] = { ...result[last], str: `${before.str} ` };
      }
    }
    last = index;
  }
  return result;
}

/**
 * Text recognition often lays each word over its picture together with the blank behind it, in a font whose letters are
 * all half as wide as they are high. What the engine takes for the word then ends by a letter before its print does, and
 * the blanks between words look as wide as those between columns.
 */

import type { PageTextItem } from './page-text-items.ts';

/** The text size along the line, in which the word was fitted to its picture. */
const scaleOf = ({ transform: [a, b] }: PageTextItem) => Math.hypot(a, b);

const isFitted = (item: PageTextItem) =>
  Math.abs(scaleOf(item) - Math.hypot(item.transform[2], item.transform[3])) > 0.002 * scaleOf(item);

const isHalfWide = (item: PageTextItem) => Math.abs(item.width / item.str.length / scaleOf(item) - 0.5) < 0.005;

/** Gives the width of the blank that belongs to an item's last word, 0 for all ordinary text. */
export function wordBlanks(items: readonly PageTextItem[]): (item: PageTextItem) => number {
  // The digits of many fonts are half as wide as high, and a corrected amount may hold nothing else in its font; only
  // such a font's letters are, too.
  const ordinary = new Set<string>();
  const fitted = new Set<string>();
  for (const item of items) {
    // Between words there are gaps as well.
    if (!item.transform || !/^\S+$/.test(item.str ?? '')) continue;
    if (!isHalfWide(item)) ordinary.add(item.fontName);
    else if (isFitted(item) && /\p{L}/u.test(item.str)) fitted.add(item.fontName);
  }
  return (item) => (fitted.has(item.fontName) && !ordinary.has(item.fontName) ? 0.5 * scaleOf(item) : 0);
}

/** Footnote marks, powers and indexes belong into their line, though they are smaller and stand above or below it. */

import type { PageTextItem } from './page-text-items.ts';
import { textSize } from './text-item-quad.ts';

export interface MarkableItem extends PageTextItem {
  /** Of a footnote mark or the like, whose transform is that of its line; in points, upwards. */
  mark?: { size: number; rise: number };
}

const LONGEST_MARK = 16;

/** Some programs lower the "2" of "CO2" by half the size of its text. */
const INDEX = /^\d{1,2}$/;
const LOWEST_INDEX = -0.55;

/** Along and across the direction of `base`, from its end, in its text size. */
function placeBehind(base: PageTextItem, item: PageTextItem): { gap: number; rise: number; isParallel: boolean } {
  const [a, b, , , x, y] = base.transform;
  const [length, size] = [Math.hypot(a, b), textSize(base)];
  const [ownA, ownB, , , ownX, ownY] = item.transform;
  const [dx, dy] = [ownX - x, ownY - y];
  return {
    gap: ((a * dx + b * dy) / length - base.width) / size,
    rise: (a * dy - b * dx) / length / size,
    isParallel: a * ownA + b * ownB > 0.999 * length * Math.hypot(ownA, ownB),
  };
}

function asMarkOf<Item extends MarkableItem>(base: Item, item: Item): Item | undefined {
  const [size, ownSize] = [textSize(base), textSize(item)];
  if (item.str.length > LONGEST_MARK || ownSize > 0.88 * size || ownSize < 0.4 * size) return undefined;
  const { gap, rise, isParallel } = placeBehind(base, item);
  const lowest = INDEX.test(item.str) && Math.abs(gap) < 0.1 ? LOWEST_INDEX : -0.35;
  if (!isParallel || gap < -0.45 || gap > 0.4 || rise < lowest || rise > 0.6) return undefined;
  const [a, b, c, d] = base.transform;
  const shift = (rise * size) / Math.hypot(a, b);
  const transform = [a, b, c, d, item.transform[4] + b * shift, item.transform[5] - a * shift];
  return { ...item, transform, mark: { size: ownSize, rise: rise * size } };
}

/** A mark gets the baseline and size of the text before it, and keeps its own in `mark`. */
export function withMarksInLine<Item extends MarkableItem>(items: readonly Item[]): Item[] {
  let before: Item | undefined;
  return items.map((item) => {
    before = (before && asMarkOf(before, item)) ?? item;
    return before;
  });
}

/**
 * The engine ends a line where an index stands below a power, as that goes back to the letter before both. `items` have
 * their marks in line.
 */
export function withEndsBehindMarks<Item extends MarkableItem & { hasEOL?: boolean }>(items: readonly Item[]): Item[] {
  return items.map((item, index) =>
    item.hasEOL && item.mark && items[index + 1]?.mark ? { ...item, hasEOL: false } : item,
  );
}

/** Whether two small texts stand one above the other, as the parts of a fraction do. */
function areStacked(one: PageTextItem, other: PageTextItem): boolean {
  const { gap, rise, isParallel } = placeBehind(one, other);
  const [width, size] = [Math.min(one.width, other.width), textSize(one)];
  return isParallel && Math.abs(rise) > 0.5 && -gap * size > 0.5 * width && textSize(other) < 1.1 * size;
}

/** The same for a page whose formulas aren't known: parts of fractions stay where they are. */
export function withLoneMarksInLine(items: readonly PageTextItem[]): MarkableItem[] {
  const written = items.filter(({ str }) => str.trim());
  const stacked = new Set(
    written.slice(1).flatMap((item, index) => (areStacked(written[index], item) ? [written[index], item] : [])),
  );
  return withMarksInLine(items).map((item, index) => (stacked.has(items[index]) ? items[index] : item));
}

const RAISED_SIGNS: Record<string, string> = { 1: '¹', 2: '²', 3: '³', '+': '⁺', '-': '⁻', '\u2212': '⁻' };
const raisedSign = (sign: string) => RAISED_SIGNS[sign] ?? String.fromCharCode(0x2070 + Number(sign));
const loweredSign = (sign: string) => String.fromCharCode(0x2080 + Number(sign));

/** Longer ones are numbers beside a larger word or sign. */
const LONGEST_RAISED_NUMBER = 5;

/** Those of powers; others are marks of notes or ends of words. */
const RAISED_LETTERS: Record<string, string> = { n: 'ⁿ', x: 'ˣ', k: 'ᵏ', m: 'ᵐ', t: 'ᵗ', i: 'ⁱ' };
const POWER_BASE = /(?:^|\P{L})\p{L}$|\)$/u;

const SIGN = /^[+\u2212-]\s?$/;

/** TeX takes the sign of a power from another font than its number, and so each is an item of its own. */
function isSignOfPower(sign: MarkableItem | undefined, number: MarkableItem | undefined): boolean {
  if (!sign?.mark || !number?.mark || !SIGN.test(sign.str) || !/^\s?\d/.test(number.str)) return false;
  return Math.abs(sign.mark.rise - number.mark.rise) < 0.1 * textSize(sign);
}

/** As plain text a raised 3 behind "7" would read as 73, so that it is written as "³". `items` have their marks in line. */
export function withRaisedNumbers<Item extends MarkableItem>(items: readonly Item[]): Item[] {
  return items.map((item, index) => {
    const { str, mark } = item;
    const above = items[index - 1];
    const isSigned = isSignOfPower(above, item);
    if (!mark || str.trim().length > LONGEST_RAISED_NUMBER || !(isSigned || /^\S/.test(str))) return item;
    if (!isSigned && !/[\p{L}\p{N}\p{P}]$/u.test(above?.str ?? '')) return item;
    const rise = mark.rise / textSize(item);
    if (rise > 0.2 && RAISED_LETTERS[str.trim()] && POWER_BASE.test(above.str))
      return { ...item, str: str.replace(/\p{L}/u, (letter) => RAISED_LETTERS[letter]) };
    if (rise > 0.2 && isSignOfPower(item, items[index + 1])) return { ...item, str: raisedSign(str.trim()) };
    if (rise > 0.2) return { ...item, str: str.replace(/[+\u2212-](?=\d)|\d/g, raisedSign) };
    return rise < -0.1 ? { ...item, str: str.replace(/\d/g, loweredSign) } : item;
  });
}

/** The raised number that a footnote begins with touches its text: "1" and "1990 wurde" would read as "11990". */
export function withNotesApart<Item extends MarkableItem>(items: readonly Item[]): Item[] {
  return items.map((item, index) => {
    const next = items[index + 1];
    if (item.mark || !next || !/^\d{1,3}$/.test(item.str) || !/^\S/.test(next.str)) return item;
    const { gap, rise, isParallel } = placeBehind(item, next);
    const isRaised = isParallel && rise < -0.2 && rise > -0.8 && gap > -0.2 && gap < 0.5;
    return isRaised && textSize(item) < 0.88 * textSize(next) ? { ...item, str: `${item.str} ` } : item;
  });
}

/**
 * Spreadsheets can set the minus of an amount at the left edge of its cell, far from its digits: "-      100,00 €", or with
 * the currency "-€      100,00". Read as a text of its own, it would leave the amount positive.
 */

import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import { letterStops } from '../../../pdf/text/text-item-quad.ts';
import { crossesVerticalRuling } from '../../../pdf/text/text-lines.ts';
import { itemSize } from '../seen-page.ts';

const MINUS = /^\s*[-\u2212](?:€|EUR|CHF|[$£])?\s*$/;
const AMOUNT = /^\s*\d[\d.'’]*(?:[.,]\d+)?(?:\s*(?:€|EUR|%))?\s*$/;
const UNIT = /^\s*(?:€|EUR|%)\s*$/;
/** At the left edge too, with the minus of negative amounts. */
const CURRENCY = /^\s*[-\u2212]?(?:€|EUR|CHF|[$£])\s*$/;
/** Instead of 0,00. */
const NOTHING = /^\s*-\s*$/;
/** In text sizes. */
const [NEAR, NEXT_CELL, SAME_EDGE, NAME_BEFORE, HEADER_DISTANCE] = [0.36, 0.15, 0.12, 0.33, 3.5];

interface Placed<Item> {
  item: Item;
  left: number;
  right: number;
  baseline: number;
  size: number;
}

/** An amount with its currency, by the items of its row. */
interface Amount<Item> {
  digits: Placed<Item>;
  right: number;
  /** What stands in the row before it, from left to right. */
  before: Placed<Item>[];
}

function rowsOf<Item extends PageTextItem>(items: readonly Item[]): Placed<Item>[][] {
  const placed = items
    .filter(({ str, transform: [a, b] }) => /\S/.test(str) && a > 0 && Math.abs(b) < 0.01 * a)
    .map((item): Placed<Item> => {
      const [, , , , left, baseline] = item.transform;
      return { item, left, right: left + item.width, baseline, size: itemSize(item) };
    })
    .sort((one, other) => other.baseline - one.baseline);
  const rows: Placed<Item>[][] = [];
  for (const one of placed) {
    const row = rows.at(-1);
    if (row && row[0].baseline - one.baseline < 0.25 * one.size) row.push(one);
    else rows.push([one]);
  }
  return rows.map((row) => row.sort((one, other) => one.left - other.left));
}

const amountsOf = <Item extends PageTextItem>(row: readonly Placed<Item>[]): Amount<Item>[] =>
  row.flatMap((digits, index) => {
    if (!AMOUNT.test(digits.item.str)) return [];
    const [before, next] = [row[index - 1], row[index + 1]];
    // With a currency before it, the one behind it is that of the next cell.
    const hasOwn = before && CURRENCY.test(before.item.str);
    const hasUnit = !hasOwn && next && UNIT.test(next.item.str) && next.left - digits.right < digits.size;
    return { digits, right: hasUnit ? next.right : digits.right, before: row.slice(0, index) };
  });

/**
 * Whether all between the minus and the right edge of its amount is one column. A dash that stands for nothing has a column
 * of its own, with a name or with other values.
 */
function areOneColumn<Item extends PageTextItem>(
  minus: Placed<Item>,
  { digits, right }: Amount<Item>,
  rows: readonly Placed<Item>[][],
  amounts: readonly Amount<Item>[],
): boolean {
  const { left, size } = minus;
  const isMinus = (one: Placed<Item> | undefined) =>
    one !== undefined && MINUS.test(one.item.str) && Math.abs(one.left - left) < NEAR * size;
  const isInside = (one: Placed<Item>) => one.right > left && one.left < right;
  const isValue = (one: Placed<Item>) => isInside(one) && !CURRENCY.test(one.item.str);
  const others = amounts.filter((one) => Math.abs(one.right - right) < SAME_EDGE * size);
  const plain = others.filter(({ before }) => !isMinus(before.at(-1)));
  if (plain.some(({ before, digits: own }) => before.some(isValue) || own.left < left - SAME_EDGE * size)) return false;
  const top = Math.max(digits.baseline, ...others.map((one) => one.digits.baseline));
  const above = rows.findLast(([one]) => one.baseline > top + 0.5 * size);
  const header = above && above[0].baseline - top < HEADER_DISTANCE * size ? above : [];
  const [name, ...further] = header.filter(isInside);
  // A single text is the title.
  if (!name) return plain.length > 0 && header.length < 2;
  const isParted = further.some((one, index) => one.left - [name, ...further][index].right > NEAR * size);
  const isNextCell = name.left > minus.right && name.left - minus.right < size;
  if (isParted || isNextCell || name.left < left - NAME_BEFORE * size) return false;
  const nameBefore = header.findLast((one) => one.right < left);
  const isFilled = ({ before }: Amount<Item>) =>
    before.some((one) => !MINUS.test(one.item.str) && one.left < left && one.right > nameBefore!.left);
  if (nameBefore && !others.some(isFilled)) return false;
  return plain.length > 0 || Math.abs(name.left - left) < NAME_BEFORE * size;
}

/** What is left of an item whose last sign is the minus of the next cell, which reading has taken along. */
interface Cut<Item> {
  start: Item;
  minus: Item;
}

const CELL_AND_MINUS = /^(.*[-\d€%])(\s+)([-\u2212]|[-\u2212]?(?:€|EUR|CHF|[$£]))\s*$/;
const HAS_CENTS = /[.,]\d\d(?:\s*(?:€|EUR|%))?$/;

/** A minus behind its own amount stands nearer; whole numbers, such as those of accounts, have none behind them. */
function cutAtMinus<Item extends PageTextItem>(item: Item): Cut<Item> | undefined {
  const [, text, blanks, mark] = CELL_AND_MINUS.exec(item.str) ?? [];
  if (!text) return undefined;
  const stops = letterStops(item);
  const sign = text.length + blanks.length;
  const end = item.letterEnds?.[text.length - 1] ?? stops[text.length];
  const least = HAS_CENTS.test(text) ? NEAR : NEXT_CELL;
  if ((stops[sign] - end) * item.width < least * itemSize(item)) return undefined;
  const part = (from: number, to: number, edge: number): Item => {
    const share = edge - stops[from];
    const [a, b, c, d, x, y] = item.transform;
    return {
      ...item,
      str: item.str.slice(from, to),
      transform: [a, b, c, d, x + stops[from] * item.width, y],
      width: share * item.width,
      letterStops: [...stops.slice(from, to), edge].map((stop) => (stop - stops[from]) / share),
      letterEnds: undefined,
    };
  };
  return { start: part(0, text.length, end), minus: part(sign, sign + mark.length, stops[sign + mark.length]) };
}

const BLANK = 0.25;

/** With the minus right before its digits. */
function withSign<Item extends PageTextItem>(item: Item, minus: Item): Item {
  const [a, b, c, d, x, y] = item.transform;
  const sign = minus.str.trim().replace('\u2212', '-');
  const blank = sign === '-' ? '' : ' ';
  const before = minus.width + blank.length * BLANK * itemSize(item);
  const width = item.width + before;
  const signStops = Array.from(sign + blank, (_, at) => (at / sign.length) * (minus.width / width));
  const moved = (stop: number) => (before + stop * item.width) / width;
  return {
    ...item,
    str: sign + blank + item.str,
    transform: [a, b, c, d, x - before, y],
    width,
    letterStops: [...signStops, ...letterStops(item).map(moved)],
    letterEnds: item.letterEnds && [...signStops.slice(1), moved(0), ...item.letterEnds.map(moved)],
  };
}

/** Measured as the page is seen. */
export function withAccountMinus<Item extends PageTextItem>(items: readonly Item[], barriers?: Barriers): Item[] {
  if (!items.some(({ str }) => MINUS.test(str) || CELL_AND_MINUS.test(str))) return [...items];
  const cuts = new Map(items.map((item) => [item, cutAtMinus(item)]));
  const rows = rowsOf(
    items.flatMap((item) => {
      const cut = cuts.get(item);
      return cut ? [cut.start, cut.minus] : [item];
    }),
  );
  const ofOtherCell = new Set([...cuts.values()].map((cut) => cut?.minus));
  /** By the digits that they belong to. */
  const signs = new Map<Item, Item>();
  const amounts = rows.flatMap(amountsOf);
  for (const amount of amounts) {
    const { digits, before } = amount;
    const minus = before.at(-1);
    if (!minus || !MINUS.test(minus.item.str)) continue;
    if (digits.left - minus.right < NEAR * digits.size && !ofOtherCell.has(minus.item)) continue;
    if (crossesVerticalRuling(barriers, minus.right, digits.left, digits.baseline, digits.size)) continue;
    if (areOneColumn(minus, amount, rows, amounts)) signs.set(digits.item, minus.item);
  }
  // The positive amounts of such a column have their currency at the same place. Close to the cell before, it
  // would be taken for the currency of that.
  const isTaken = amounts.some(({ before }) => {
    const [cell, own] = before.slice(-2);
    return own && CURRENCY.test(own.item.str) && !MINUS.test(own.item.str) && own.left - cell.right < own.size;
  });
  const places = amounts.filter(
    ({ digits, before }) => isTaken && signs.has(digits.item) && CURRENCY.test(before.at(-1)!.item.str),
  );
  for (const { digits, right, before } of amounts) {
    const own = before.at(-1);
    if (!own || !CURRENCY.test(own.item.str) || MINUS.test(own.item.str)) continue;
    const isNear = (one: number, other: number) => Math.abs(one - other) < SAME_EDGE * digits.size;
    if (places.some((place) => isNear(place.right, right) && isNear(place.before.at(-1)!.right, own.right)))
      signs.set(digits.item, own.item);
  }
  // So have the dashes that stand for none.
  for (const [own, dash] of rows.flatMap((row) => row.map((one, at) => [row[at - 1], one] as const))) {
    if (!own || !NOTHING.test(dash.item.str) || !CURRENCY.test(own.item.str) || signs.has(dash.item)) continue;
    const isAtPlace = places.some(({ before }) => Math.abs(before.at(-1)!.right - own.right) < SAME_EDGE * dash.size);
    if (isAtPlace) signs.set(dash.item, own.item);
  }
  const moved = new Set(signs.values());
  return items.flatMap((item) => {
    if (moved.has(item)) return [];
    const cut = cuts.get(item);
    const minus = signs.get(cut?.start ?? item);
    if (cut && moved.has(cut.minus)) return [minus ? withSign(cut.start, minus) : cut.start];
    if (cut && minus && CURRENCY.test(minus.str)) return [withSign(cut.start, minus), cut.minus];
    return [minus ? withSign(item, minus) : item];
  });
}

/**
 * What was entered into a form is written after all its own text. As plain text, each entry has to follow its label, or
 * nobody knows what "Ja" or "1.200" answers.
 */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { itemSize } from '../layout/seen-page.ts';

/** In text sizes. */
const OFF_LEVEL = 0.7;
const FARTHEST_ABOVE = 2.5;
const WIDEST_PITCH = 1.6;
const SAME_EDGE = 0.5;
const WIDEST_BLANK = 1;
const NARROWEST_BLANK = 0.15;

const startOf = ({ transform }: PageTextItem) => transform[4];
const endOf = ({ transform, width }: PageTextItem) => transform[4] + width;
const baselineOf = ({ transform }: PageTextItem) => transform[5];

const isTurned = ({ transform }: PageTextItem) => Math.abs(transform[1]) > 0.01;

/** The entries' lines, with the blanks between their words. */
function linesOf<Item extends PageTextItem>(items: readonly Item[]): Item[][] {
  const lines: Item[][] = [];
  let last: Item | undefined;
  let blanks: Item[] = [];
  for (const item of items) {
    if (!item.str.trim()) {
      if (item.str) blanks.push(item);
      continue;
    }
    const size = itemSize(item);
    const isBeside = (before: Item) =>
      Math.abs(baselineOf(item) - baselineOf(before)) < 0.1 * size &&
      startOf(item) > startOf(before) &&
      startOf(item) - endOf(before) < size;
    if (last && (isTurned(item) ? isTurned(last) && !last.hasEOL : isBeside(last))) {
      const isApart = blanks.length === 0 && !isTurned(item) && startOf(item) - endOf(last) > NARROWEST_BLANK * size;
      lines[lines.length - 1].push(...blanks, isApart ? { ...item, str: ` ${item.str}` } : item);
    } else lines.push([item]);
    last = item;
    blanks = [];
  }
  return lines;
}

interface Place<Item> {
  item: Item;
  /** Captions of lines to write on stand below what is written there. */
  isCaption: boolean;
}

const areLevel = (one: PageTextItem, other: PageTextItem) =>
  Math.abs(baselineOf(one) - baselineOf(other)) < OFF_LEVEL * itemSize(other);

/** A label can be written in several texts, of which an entry may stand below the first letter only. */
function endOfLabel<Item extends PageTextItem>(part: Item, own: readonly Item[]): Item {
  let end = part;
  for (const item of own.slice(own.indexOf(part) + 1)) {
    if (end.hasEOL) break;
    if (!item.str.trim()) {
      if (item.hasEOL) break;
      continue;
    }
    const gap = startOf(item) - endOf(end);
    if (!areLevel(item, end) || Math.abs(gap) > WIDEST_BLANK * itemSize(end)) break;
    end = item;
  }
  return end;
}

/** Before the first of several captions beside each other, so that none stands before the entry of the next. */
function startOfCaptions<Item extends PageTextItem>(part: Item, own: readonly Item[]): Item {
  let start = part;
  for (const item of own.slice(0, own.indexOf(part)).reverse()) {
    if (item.hasEOL || (item.str.trim() && !areLevel(item, start))) break;
    if (item.str.trim()) start = item;
  }
  return start;
}

/** The label to the left of an entry, else the nearest one above or below it. */
function labelOf<Item extends PageTextItem>(entry: Item, own: readonly Item[]): Place<Item> | undefined {
  const size = itemSize(entry);
  const texts = own.filter((item) => item.str.trim() && !isTurned(item));
  const heightOf = (item: Item) => (baselineOf(item) - baselineOf(entry)) / size;
  const left = texts.filter(
    (item) => Math.abs(heightOf(item)) < OFF_LEVEL && startOf(item) < startOf(entry) + SAME_EDGE * size,
  );
  if (left.length > 0) {
    return { item: left.reduce((last, item) => (endOf(item) >= endOf(last) ? item : last)), isCaption: false };
  }
  const [nearest] = texts
    .filter((item) => startOf(item) < endOf(entry) && endOf(item) > startOf(entry))
    .sort((one, other) => Math.abs(heightOf(one)) - Math.abs(heightOf(other)));
  if (!nearest || Math.abs(heightOf(nearest)) > FARTHEST_ABOVE) return undefined;
  const isCaption = heightOf(nearest) < 0;
  return { item: isCaption ? startOfCaptions(nearest, own) : endOfLabel(nearest, own), isCaption };
}

/** The lines of entries behind a label, or before their caption, in the order in which they are seen. */
function inOrder<Item extends PageTextItem>(lines: readonly Item[][], label: Item, isCaption: boolean): Item[] {
  const sorted = lines.toSorted(([one], [other]) =>
    areLevel(one, other) ? startOf(one) - startOf(other) : baselineOf(other) - baselineOf(one),
  );
  return sorted.flatMap((line, index) => {
    const [above, next] = [sorted[index - 1], sorted[index + 1]];
    const isBehind = above ? areLevel(above[0], line[0]) : !isCaption;
    const isEnd = next ? !areLevel(line[0], next[0]) : isCaption || !!label.hasEOL;
    return line.map((part, at) => ({
      ...part,
      str: at === 0 && isBehind ? ` ${part.str}` : part.str,
      hasEOL: at === line.length - 1 && isEnd,
    }));
  });
}

/** Measured as the page is seen. The first `ownCount` items are the page's own. */
export function withEntriesInPlace<Item extends PageTextItem>(items: readonly Item[], ownCount: number): Item[] {
  const own = items
    .slice(0, ownCount)
    .map((item, index) => (index === ownCount - 1 ? { ...item, hasEOL: true } : item));
  const entries = new Map<Item, { lines: Item[][]; isCaption: boolean }>();
  const rest: Item[] = [];
  let above: { first: Item; place: Place<Item> } | undefined;
  for (const line of linesOf(items.slice(ownCount))) {
    const [first] = line;
    const size = itemSize(first);
    const pitch = above ? (baselineOf(above.first) - baselineOf(first)) / size : 0;
    const goesOn = above && pitch > 0 && pitch < WIDEST_PITCH && Math.abs(startOf(above.first) - startOf(first)) < 1;
    const label = isTurned(first) ? undefined : labelOf(first, own);
    const place = goesOn && !(label && areLevel(label.item, first)) ? above?.place : label;
    if (!place) {
      rest.push(...line.map((item, index) => ({ ...item, hasEOL: index === line.length - 1 })));
      continue;
    }
    const found = entries.get(place.item) ?? { lines: [], isCaption: place.isCaption };
    found.lines.push(line);
    entries.set(place.item, found);
    above = { first, place };
  }
  if (entries.size === 0) return [...items];
  return [...own, ...rest].flatMap((item, index) => {
    const found = entries.get(item);
    if (!found) return item;
    const texts = inOrder(found.lines, item, found.isCaption);
    const last = texts[texts.length - 1];
    if (!last.hasEOL && /^\S/.test(own[index + 1]?.str ?? '')) last.str += ' ';
    return found.isCaption ? [...texts, item] : [{ ...item, hasEOL: false }, ...texts];
  });
}

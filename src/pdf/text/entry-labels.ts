/**
 * Which text of a page an entry of a form belongs to: the label beside or above it, the caption below it, or the names
 * of a table's columns. All is measured as the page is seen.
 */

import type { PageTextItem } from './page-text-items.ts';
import { textSize } from './text-item-quad.ts';

/** In text sizes. */
const OFF_LEVEL = 0.7;
const FARTHEST_LABEL = 4;
const FARTHEST_CAPTION = 2.5;
const WIDEST_PITCH = 1.6;
/** Of lines and rows to fill in, which have no labels of their own. */
const WIDEST_ROW = 3.5;
/** From text beside an entry that has a small label of its own above it. */
const WIDEST_GAP = 3;
/** Of the text around it. */
const SMALL_LABEL = 0.9;
const SAME_EDGE = 0.5;
const WIDEST_BLANK = 1;
const NARROWEST_BLANK = 0.15;

export const startOf = ({ transform }: PageTextItem) => transform[4];
export const endOf = ({ transform, width }: PageTextItem) => transform[4] + width;
export const baselineOf = ({ transform }: PageTextItem) => transform[5];

const isTurned = ({ transform }: PageTextItem) => Math.abs(transform[1]) > 0.01;

/** The entries' lines, with the blanks between their words. */
export function entryLines<Item extends PageTextItem>(items: readonly Item[]): Item[][] {
  const lines: Item[][] = [];
  let last: Item | undefined;
  let blanks: Item[] = [];
  for (const item of items) {
    if (!item.str.trim()) {
      if (item.str) blanks.push(item);
      continue;
    }
    const size = textSize(item);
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

export interface EntryPlace<Item> {
  item: Item;
  /** Captions of lines to write on stand below what is written there, the names of columns above their rows. */
  kind: 'label' | 'caption' | 'names';
}

export const areLevel = (one: PageTextItem, other: PageTextItem) =>
  Math.abs(baselineOf(one) - baselineOf(other)) < OFF_LEVEL * textSize(other);

/** A label can be written in several texts, of which an entry may stand below the first letter only. */
export function endOfLabel<Item extends PageTextItem>(part: Item, own: readonly Item[]): Item {
  let end = part;
  for (const item of own.slice(own.indexOf(part) + 1)) {
    if (end.hasEOL) break;
    if (!item.str.trim()) {
      if (item.hasEOL) break;
      continue;
    }
    const gap = startOf(item) - endOf(end);
    if (!areLevel(item, end) || Math.abs(gap) > WIDEST_BLANK * textSize(end)) break;
    end = item;
  }
  return end;
}

function textBeside<Item extends PageTextItem>(entry: Item, texts: readonly Item[]): Item | undefined {
  const furthest = startOf(entry) + SAME_EDGE * textSize(entry);
  return texts
    .filter((item) => areLevel(item, entry) && startOf(item) < furthest)
    .reduce<Item | undefined>((last, item) => (last && endOf(last) > endOf(item) ? last : item), undefined);
}

/** The label to the left of an entry, else the nearest one above or below it. */
export function labelOf<Item extends PageTextItem>(entry: Item, own: readonly Item[]): EntryPlace<Item> | undefined {
  const size = textSize(entry);
  const texts = own.filter((item) => item.str.trim() && !isTurned(item));
  const heightOf = (item: Item) => (baselineOf(item) - baselineOf(entry)) / size;
  const [nearest] = texts
    .filter((item) => startOf(item) < endOf(entry) && endOf(item) > startOf(entry))
    .sort((one, other) => Math.abs(heightOf(one)) - Math.abs(heightOf(other)));
  const beside = textBeside(entry, texts);
  const hasOwn =
    beside &&
    nearest &&
    startOf(entry) - endOf(beside) > WIDEST_GAP * size &&
    Math.abs(startOf(nearest) - startOf(entry)) < SAME_EDGE * size &&
    heightOf(nearest) > 0 &&
    heightOf(nearest) < FARTHEST_CAPTION &&
    textSize(nearest) < SMALL_LABEL * Math.min(size, textSize(beside));
  if (beside && !hasOwn) return { item: beside, kind: 'label' };
  if (!nearest || Math.abs(heightOf(nearest)) > FARTHEST_LABEL) return undefined;
  // A long answer begins far below its label, though right below its start.
  const isFar = Math.abs(heightOf(nearest)) > FARTHEST_CAPTION;
  if (isFar && (heightOf(nearest) < 0 || Math.abs(startOf(nearest) - startOf(entry)) > size)) return undefined;
  return heightOf(nearest) < 0 ? { item: nearest, kind: 'caption' } : { item: endOfLabel(nearest, own), kind: 'label' };
}

const shareColumn = (one: PageTextItem, other: PageTextItem) =>
  startOf(one) < endOf(other) && startOf(other) < endOf(one);

/** The last text on the line of names above the first of these rows. */
function endOfNames<Item extends PageTextItem>(row: readonly Item[][], own: readonly Item[]): Item | undefined {
  const places = row.map(([first]) => labelOf(first, own)).filter((place) => place?.kind === 'label');
  const at = Math.max(...places.map((place) => (place ? own.indexOf(place.item) : -1)));
  let end = own[at];
  for (const item of own.slice(at + 1)) {
    if (!end || end.hasEOL || (item.str.trim() && !areLevel(item, end))) break;
    if (item.str.trim()) end = item;
  }
  return end;
}

/** Where a table is filled in, its rows stay rows below the names of its columns. */
function placesInTables<Item extends PageTextItem>(lines: readonly Item[][], own: readonly Item[]) {
  const texts = own.filter((item) => item.str.trim() && !isTurned(item));
  const rows: Item[][][] = [];
  const sorted = lines
    .filter(([first]) => !isTurned(first))
    .toSorted(([one], [other]) => baselineOf(other) - baselineOf(one));
  for (const line of sorted) {
    const row = rows.at(-1);
    if (row && areLevel(row[0][0], line[0])) row.push(line);
    else rows.push([line]);
  }
  const goesOn = (upper: readonly Item[][], lower: readonly Item[][]) => {
    const [[[above]], [[below]]] = [upper, lower];
    const isBetween = (item: Item) => baselineOf(item) < baselineOf(above) && baselineOf(item) > baselineOf(below);
    return (
      baselineOf(above) - baselineOf(below) < WIDEST_ROW * textSize(below) &&
      lower.every(([entry]) => !textBeside(entry, texts)) &&
      lower.some(([entry]) => upper.some(([other]) => shareColumn(entry, other))) &&
      !texts.some((item) => isBetween(item) && [...upper, ...lower].some(([entry]) => shareColumn(entry, item)))
    );
  };
  const places = new Map<Item[], EntryPlace<Item>>();
  for (let from = 0, to = 1; from < rows.length; from = to++) {
    while (rows[to] && goesOn(rows[to - 1], rows[to])) to++;
    const table = rows.slice(from, to);
    const isTable = table.filter(({ length }) => length > 1).length > 1;
    const end = isTable && !textBeside(table[0][0][0], texts) ? endOfNames(table[0], own) : undefined;
    if (end) for (const line of table.flat()) places.set(line, { item: end, kind: 'names' });
  }
  return places;
}

/** Entries beside each other above a row of captions belong to it, also where one stands as near to a title above. */
function captionOfRow<Item extends PageTextItem>(
  entry: Item,
  places: ReadonlyMap<Item[], EntryPlace<Item> | undefined>,
  own: readonly Item[],
): EntryPlace<Item> | undefined {
  for (const [[other], place] of places) {
    if (place?.kind !== 'caption' || !areLevel(entry, other)) continue;
    const item = own.find((text) => text.str.trim() && areLevel(text, place.item) && shareColumn(text, entry));
    if (item) return { item, kind: 'caption' };
  }
  return undefined;
}

/** Whether a label far above an entry already has another one right behind it. */
function isTaken<Item extends PageTextItem>(
  entry: Item,
  { item: label, kind }: EntryPlace<Item>,
  lines: readonly Item[][],
  own: readonly Item[],
): boolean {
  if (kind !== 'label' || baselineOf(label) - baselineOf(entry) < FARTHEST_CAPTION * textSize(entry)) return false;
  const isBehind = (item: Item) => areLevel(item, label) && startOf(item) > startOf(label);
  const next = own.filter((item) => item.str.trim() && isBehind(item)).map(startOf);
  return lines.some(([other]) => isBehind(other) && startOf(other) < Math.min(...next));
}

/** By the lines of the entries; undefined for those that stand by themselves. */
export function findEntryPlaces<Item extends PageTextItem>(
  lines: readonly Item[][],
  own: readonly Item[],
): Map<Item[], EntryPlace<Item> | undefined> {
  const inTables = placesInTables(lines, own);
  const findLabel = (first: Item) => {
    const place = isTurned(first) ? undefined : labelOf(first, own);
    return place && isTaken(first, place, lines, own) ? undefined : place;
  };
  const labels = new Map(lines.map((line) => [line, findLabel(line[0])]));
  const places = new Map<Item[], EntryPlace<Item> | undefined>();
  let above: { first: Item; place: EntryPlace<Item> } | undefined;
  for (const line of lines) {
    const [first] = line;
    const pitch = above ? (baselineOf(above.first) - baselineOf(first)) / textSize(first) : 0;
    const nearest = labels.get(line);
    const isAbove = nearest?.kind === 'label' && !areLevel(nearest.item, first);
    const label = (isAbove && captionOfRow(first, labels, own)) || nearest;
    const goesOn =
      above &&
      pitch > 0 &&
      pitch < (label ? WIDEST_PITCH : WIDEST_ROW) &&
      Math.abs(startOf(above.first) - startOf(first)) < 1;
    const place = inTables.get(line) ?? (goesOn && !(label && areLevel(label.item, first)) ? above?.place : label);
    places.set(line, place);
    if (place) above = { first, place };
  }
  return places;
}

/** In text sizes: "€" and other words that end what the entry says stand no further behind it. */
const NEAREST_REST = 1;

function textBehind<Item extends PageTextItem>(entry: Item, own: readonly Item[]): Item | undefined {
  const gapTo = (item: Item) => (startOf(item) - endOf(entry)) / textSize(entry);
  return own.find(
    (item) => item.str.trim() && areLevel(item, entry) && Math.abs(gapTo(item)) < NEAREST_REST && !isTurned(item),
  );
}

/**
 * Fields have their text a little above or below that of the line they stand in. It gets the height of that line and
 * follows its label, as if it had been written there, and so do further lines of the same entry: what is written after
 * all labels looks like a column of its own. The first `ownCount` items are the page's own.
 */
export function withLevelEntries<Item extends PageTextItem>(items: readonly Item[], ownCount: number): Item[] {
  const own = items.slice(0, ownCount);
  const entries = items.slice(ownCount).map((item) => [item]);
  const places = findEntryPlaces(
    entries.filter(([{ str }]) => str.trim()),
    own,
  );
  const inOrder = new Map(own.map((item) => [item, [item]]));
  const rest: Item[] = [];
  let above: { item: Item; rise: number; order: Item[] } | undefined;
  const placeOf = (item: Item, place: EntryPlace<Item> | undefined) => {
    const pitch = above ? (baselineOf(above.item) - baselineOf(item)) / textSize(item) : 0;
    if (above && pitch > 0 && pitch < WIDEST_PITCH && Math.abs(startOf(above.item) - startOf(item)) < 1) return above;
    if (place?.kind === 'names') return { rise: 0, order: rest };
    const beside = place && areLevel(place.item, item) ? place.item : textBehind(item, own);
    if (!beside) return { rise: 0, order: rest };
    return { rise: baselineOf(beside) - baselineOf(item), order: inOrder.get(beside) ?? rest };
  };
  for (const entry of entries) {
    const [item] = entry;
    if (!item.str.trim() || isTurned(item)) {
      (above?.order ?? rest).push(item);
      continue;
    }
    const { rise, order } = placeOf(item, places.get(entry));
    above = { item, rise, order };
    const transform = item.transform.with(5, baselineOf(item) + rise);
    order.push(order === rest ? item : { ...item, transform, isAnswer: true });
  }
  return [...[...inOrder.values()].flat(), ...rest];
}

/** Most boxes to tick stand before their words. Others answer what stands before them. */
export function isNearerToTextBefore(box: PageTextItem, own: readonly PageTextItem[]): boolean {
  const inLine = own.filter((item) => item.str.trim() && areLevel(item, box));
  const before = inLine.filter((item) => startOf(item) < startOf(box)).map((item) => startOf(box) - endOf(item));
  const behind = inLine.filter((item) => startOf(item) >= startOf(box)).map((item) => startOf(item) - endOf(box));
  return before.length > 0 && Math.min(...before) < Math.min(...behind);
}

/**
 * What was entered into a form is written after all its own text. As plain text, each entry has to follow its label, or
 * nobody knows what "Ja" or "1.200" answers.
 */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { itemSize } from '../layout/seen-page.ts';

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
  /** Captions of lines to write on stand below what is written there, the names of columns above their rows. */
  kind: 'label' | 'caption' | 'names';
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

function textBeside<Item extends PageTextItem>(entry: Item, texts: readonly Item[]): Item | undefined {
  const furthest = startOf(entry) + SAME_EDGE * itemSize(entry);
  return texts
    .filter((item) => areLevel(item, entry) && startOf(item) < furthest)
    .reduce<Item | undefined>((last, item) => (last && endOf(last) > endOf(item) ? last : item), undefined);
}

/** The label to the left of an entry, else the nearest one above or below it. */
function labelOf<Item extends PageTextItem>(entry: Item, own: readonly Item[]): Place<Item> | undefined {
  const size = itemSize(entry);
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
    itemSize(nearest) < SMALL_LABEL * Math.min(size, itemSize(beside));
  if (beside && !hasOwn) return { item: beside, kind: 'label' };
  if (!nearest || Math.abs(heightOf(nearest)) > FARTHEST_LABEL) return undefined;
  // A long answer begins far below its label, though right below its start.
  const isFar = Math.abs(heightOf(nearest)) > FARTHEST_CAPTION;
  if (isFar && (heightOf(nearest) < 0 || Math.abs(startOf(nearest) - startOf(entry)) > size)) return undefined;
  return heightOf(nearest) < 0
    ? { item: startOfCaptions(nearest, own), kind: 'caption' }
    : { item: endOfLabel(nearest, own), kind: 'label' };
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
      baselineOf(above) - baselineOf(below) < WIDEST_ROW * itemSize(below) &&
      lower.every(([entry]) => !textBeside(entry, texts)) &&
      lower.some(([entry]) => upper.some(([other]) => shareColumn(entry, other))) &&
      !texts.some((item) => isBetween(item) && [...upper, ...lower].some(([entry]) => shareColumn(entry, item)))
    );
  };
  const places = new Map<Item[], Place<Item>>();
  for (let from = 0, to = 1; from < rows.length; from = to++) {
    while (rows[to] && goesOn(rows[to - 1], rows[to])) to++;
    const table = rows.slice(from, to);
    const isTable = table.filter(({ length }) => length > 1).length > 1;
    const end = isTable && !textBeside(table[0][0][0], texts) ? endOfNames(table[0], own) : undefined;
    if (end) for (const line of table.flat()) places.set(line, { item: end, kind: 'names' });
  }
  return places;
}

/** The lines of entries behind a label, or before their caption, in the order in which they are seen. */
function inOrder<Item extends PageTextItem>(lines: readonly Item[][], { item: label, kind }: Place<Item>): Item[] {
  const sorted = lines.toSorted(([one], [other]) =>
    areLevel(one, other) ? startOf(one) - startOf(other) : baselineOf(other) - baselineOf(one),
  );
  return sorted.flatMap((line, index) => {
    const [above, next] = [sorted[index - 1], sorted[index + 1]];
    const isBehind = above ? areLevel(above[0], line[0]) : kind === 'label';
    const isEnd = next ? !areLevel(line[0], next[0]) : kind === 'caption' || !!label.hasEOL;
    return line.map((part, at) => ({
      ...part,
      str: at === 0 && isBehind ? ` ${part.str}` : part.str,
      hasEOL: at === line.length - 1 && isEnd,
    }));
  });
}

/** Entries beside each other above a row of captions belong to it, also where one stands as near to a title above. */
function captionOfRow<Item extends PageTextItem>(
  entry: Item,
  places: ReadonlyMap<Item[], Place<Item> | undefined>,
  own: readonly Item[],
): Place<Item> | undefined {
  for (const [[other], place] of places) {
    if (place?.kind !== 'caption' || !areLevel(entry, other)) continue;
    if (own.some((item) => item.str.trim() && areLevel(item, place.item) && shareColumn(item, entry))) return place;
  }
  return undefined;
}

/** Whether a label far above an entry already has another one right behind it. */
function isTaken<Item extends PageTextItem>(
  entry: Item,
  { item: label, kind }: Place<Item>,
  lines: readonly Item[][],
  own: readonly Item[],
): boolean {
  if (kind !== 'label' || baselineOf(label) - baselineOf(entry) < FARTHEST_CAPTION * itemSize(entry)) return false;
  const isBehind = (item: Item) => areLevel(item, label) && startOf(item) > startOf(label);
  const next = own.filter((item) => item.str.trim() && isBehind(item)).map(startOf);
  return lines.some(([other]) => isBehind(other) && startOf(other) < Math.min(...next));
}

/** Measured as the page is seen. The first `ownCount` items are the page's own. */
export function withEntriesInPlace<Item extends PageTextItem>(items: readonly Item[], ownCount: number): Item[] {
  const own = items
    .slice(0, ownCount)
    .map((item, index) => (index === ownCount - 1 ? { ...item, hasEOL: true } : item));
  const entries = new Map<Item, { lines: Item[][]; place: Place<Item> }>();
  const rest: Item[] = [];
  const lines = linesOf(items.slice(ownCount));
  const inTables = placesInTables(lines, own);
  const findLabel = (first: Item) => {
    const place = isTurned(first) ? undefined : labelOf(first, own);
    return place && isTaken(first, place, lines, own) ? undefined : place;
  };
  const labels = new Map(lines.map((line) => [line, findLabel(line[0])]));
  let above: { first: Item; place: Place<Item> } | undefined;
  for (const line of lines) {
    const [first] = line;
    const size = itemSize(first);
    const pitch = above ? (baselineOf(above.first) - baselineOf(first)) / size : 0;
    const nearest = labels.get(line);
    const isAbove = nearest?.kind === 'label' && !areLevel(nearest.item, first);
    const label = (isAbove && captionOfRow(first, labels, own)) || nearest;
    const goesOn =
      above &&
      pitch > 0 &&
      pitch < (label ? WIDEST_PITCH : WIDEST_ROW) &&
      Math.abs(startOf(above.first) - startOf(first)) < 1;
    const place = inTables.get(line) ?? (goesOn && !(label && areLevel(label.item, first)) ? above?.place : label);
    if (!place) {
      rest.push(...line.map((item, index) => ({ ...item, hasEOL: index === line.length - 1 })));
      continue;
    }
    const found = entries.get(place.item) ?? { lines: [], place };
    found.lines.push(line);
    entries.set(place.item, found);
    above = { first, place };
  }
  if (entries.size === 0) return [...items];
  return [...own, ...rest].flatMap((item, index) => {
    const found = entries.get(item);
    if (!found) return item;
    const texts = inOrder(found.lines, found.place);
    const last = texts[texts.length - 1];
    if (!last.hasEOL && /^\S/.test(own[index + 1]?.str ?? '')) last.str += ' ';
    const { kind } = found.place;
    return kind === 'caption' ? [...texts, item] : [{ ...item, hasEOL: kind === 'names' }, ...texts];
  });
}

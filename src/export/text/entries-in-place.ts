/**
 * What was entered into a form is written after all its own text. As plain text, each entry has to follow its label, or
 * nobody knows what "Ja" or "1.200" answers.
 */

import {
  areLevel,
  baselineOf,
  type EntryPlace,
  entryLines,
  findEntryPlaces,
  startOf,
} from '../../pdf/text/entry-labels.ts';
import { fillGaps } from '../../pdf/text/filled-gaps.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';

/** Before the first of several captions beside each other, so that none stands before the entry of the next. */
function startOfCaptions<Item extends PageTextItem>(part: Item, own: readonly Item[]): Item {
  let start = part;
  for (const item of own.slice(0, own.indexOf(part)).reverse()) {
    if (item.hasEOL || (item.str.trim() && !areLevel(item, start))) break;
    if (item.str.trim()) start = item;
  }
  return start;
}

/** The lines of entries behind a label, or before their caption, in the order in which they are seen. */
function inOrder<Item extends PageTextItem>(lines: readonly Item[][], { item: label, kind }: EntryPlace<Item>): Item[] {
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

/** Measured as the page is seen. The first `ownCount` items are the page's own. */
export function withEntriesInPlace<Item extends PageTextItem>(items: readonly Item[], ownCount: number): Item[] {
  const written = entryLines(items.slice(ownCount));
  const { own, rest: lines } = fillGaps(
    items.slice(0, ownCount).map((item, index) => (index === ownCount - 1 ? { ...item, hasEOL: true } : item)),
    written,
  );
  const entries = new Map<Item, { lines: Item[][]; place: EntryPlace<Item> }>();
  const rest: Item[] = [];
  for (const [line, found] of findEntryPlaces(lines, own)) {
    if (!found) {
      rest.push(...line.map((item, index) => ({ ...item, hasEOL: index === line.length - 1 })));
      continue;
    }
    const place = found.kind === 'caption' ? { ...found, item: startOfCaptions(found.item, own) } : found;
    const group = entries.get(place.item) ?? { lines: [], place };
    group.lines.push(line);
    entries.set(place.item, group);
  }
  if (entries.size === 0 && lines.length === written.length) return [...items];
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

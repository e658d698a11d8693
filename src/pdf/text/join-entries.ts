/** For text that is read on: what was entered into a form becomes part of its label. */

import { median } from '../../formats/arithmetic.ts';
import {
  areLevel,
  baselineOf,
  type EntryPlace,
  endOf,
  endOfLabel,
  findEntryPlaces,
  labelOf,
  startOf,
  withLevelEntries,
} from './entry-labels.ts';
import { fillGaps } from './filled-gaps.ts';
import type { PageTextItem } from './page-text-items.ts';
import { textSize } from './text-item-quad.ts';

/** Of the page's text: what is larger names more than one entry. */
const LARGEST_LABEL = 1.2;

const fromTopLeft = (one: PageTextItem, other: PageTextItem) =>
  areLevel(one, other) ? startOf(one) - startOf(other) : baselineOf(other) - baselineOf(one);

/** How much nearer than the other one of two texts stands that is the label for sure. */
const CLEARLY_NEARER = 1.4;

type Places = ReadonlyMap<PageTextItem[], EntryPlace<PageTextItem> | undefined>;

/** Forms have their labels above the entries or captions below them. Halfway between two texts only the others tell which. */
function onUsualSide(places: Places, own: readonly PageTextItem[]): Places {
  const sides = new Map(
    [...places].flatMap(([line, place]) => {
      const [entry] = line;
      if (!place || place.kind === 'names' || areLevel(place.item, entry)) return [];
      const distanceTo = (item: PageTextItem) => Math.abs(baselineOf(item) - baselineOf(entry));
      const isAbove = (item: PageTextItem) => baselineOf(item) > baselineOf(entry);
      const above = labelOf(entry, own.filter(isAbove));
      const below = labelOf(
        entry,
        own.filter((item) => !isAbove(item)),
      );
      const share =
        above && below ? distanceTo(above.item) / distanceTo(below.item) : above ? 0 : Number.POSITIVE_INFINITY;
      return [[line, { above, below, share }] as const];
    }),
  );
  const shares = [...sides.values()].map(({ share }) => share);
  const labels = shares.filter((share) => share < 1 / CLEARLY_NEARER).length;
  const captions = shares.filter((share) => share > CLEARLY_NEARER).length;
  return new Map(
    [...places].map(([line, place]) => {
      const { above, below, share = 0 } = sides.get(line) ?? {};
      const isUnclear = share >= 1 / CLEARLY_NEARER && share <= CLEARLY_NEARER;
      return [line, isUnclear && labels !== captions ? (labels > captions ? above : below) : place];
    }),
  );
}

/** Rows of a table, and entries without a label, stay texts of their own. All is measured as the page is seen. */
export function joinEntries(items: readonly PageTextItem[], entries: readonly PageTextItem[]): PageTextItem[] {
  const written = entries.toSorted(fromTopLeft).map((entry) => [entry]);
  const { own, rest } = fillGaps(items, written);
  const size = median(own.filter(({ str }) => str.trim()).map(textSize)) ?? 0;
  const joined = new Map<PageTextItem, PageTextItem[]>();
  const places = onUsualSide(findEntryPlaces(rest, own), own);
  const apart = [...places].flatMap(([[entry], place]) => {
    const isTitle = place && !areLevel(place.item, entry) && textSize(place.item) >= LARGEST_LABEL * size;
    if (!place || place.kind === 'names' || isTitle) return entry;
    const label = endOfLabel(place.item, own);
    joined.set(label, [...(joined.get(label) ?? []), entry]);
    return [];
  });
  const texts = own.map((item) => {
    const answers = joined.get(item);
    if (!answers) return item;
    const end = Math.max(...[item, ...answers.filter((answer) => areLevel(answer, item))].map(endOf));
    const str = [item.str.trimEnd(), ...answers.map((answer) => answer.str)].join(' ');
    return { ...item, str, width: end - startOf(item) };
  });
  return withLevelEntries([...texts, ...apart], texts.length);
}

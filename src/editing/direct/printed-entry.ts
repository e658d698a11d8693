/** What another program wrote into a place of a flat form: whoever presses there and types goes on with it. */

import { boxContains, isFilled, isRealWord, type WordBox } from '../../forms/detection/word-boxes.ts';
import { openSlot, reachOf, type Slot, slotAt } from '../../forms/slots/find-slots.ts';
import { type PageSlots, readPageSlots } from '../../forms/slots/page-slots.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { turnBox } from '../../pdf/text/page-turn.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { loadPageTextLines, type PageTextLines } from '../existing-text/page-text-lines.ts';

export interface PrintedEntry {
  line: TextLine;
  text: PageTextLines;
  /** The point lies on its letters, not beside them. */
  isOnLetters: boolean;
}

/** How far a point lies before or behind a line of text; endless where it stands in another row. */
function distanceAlong({ origin, dir, width, size }: TextLine, [x, y]: Point): number {
  const along = dir[0] * (x - origin[0]) + dir[1] * (y - origin[1]);
  const up = dir[0] * (y - origin[1]) - dir[1] * (x - origin[0]);
  return up < -0.7 * size || up > 1.5 * size ? Number.POSITIVE_INFINITY : Math.max(0, -along, along - width);
}

const lettersIn = (items: readonly PageTextItem[]) => items.reduce((sum, { str }) => sum + str.trim().length, 0);

/**
 * Whether print of the form says what belongs there: in the place, before it or beneath its line. Names above a column
 * don't count, because the days of a time sheet stand beneath one too.
 */
function isNamed(slot: Slot, { words, turn }: PageSlots): boolean {
  const place = turnBox(slot, turn);
  const { x1, y1, x2, y2 } = place;
  const isBefore = (word: WordBox) => word.x2 <= x1 + 1 && word.baseline > y1 - 3 && word.baseline < y2;
  const isBeneath = (word: WordBox) =>
    slot.kind === 'line' && word.y2 < y1 + 2 && word.y2 > y1 - word.size && word.x1 < x2 && word.x2 > x1;
  // The place in a box with a caption begins right beneath that.
  const isCaption = (word: WordBox) => Math.abs(word.y1 - y2) < 0.1 && word.x1 >= x1 && word.x2 <= x2;
  const print = words.filter(isRealWord);
  return isFilled(print, place) || print.some((word) => isBefore(word) || isBeneath(word) || isCaption(word));
}

/**
 * Null for what the form itself prints: headings and captions stand in cells and on lines too. Entries have a font of
 * their own, in which nothing stands but in places to write. Pages count from 1.
 */
export async function printedEntryAt(record: OpenDocument, page: number, point: Point): Promise<PrintedEntry | null> {
  const text = await loadPageTextLines(record, page);
  const near = text.lines
    .map((line) => ({ line, distance: distanceAlong(line, point) }))
    .filter(({ distance }) => distance < Number.POSITIVE_INFINITY)
    .sort((a, b) => a.distance - b.distance)[0];
  if (!near) return null;
  const font = text.items[near.line.items.at(-1)!].fontName;
  const [entries, print] = [true, false].map((isEntry) =>
    text.items.filter(({ str, fontName }) => str.trim() && (fontName === font) === isEntry),
  );
  if (lettersIn(entries) > lettersIn(print)) return null;
  const places = await readPageSlots(record, page, ({ fontName }) => fontName === font);
  const slot = openSlot(slotAt(places.slots, ...point));
  if (!slot || slot.kind === 'check' || !isNamed(slot, places)) return null;
  const isIn = (place: Slot, { transform }: PageTextItem) => {
    const reach = reachOf(place);
    const { x1, y1, x2, y2 } = place;
    return boxContains({ x1: x1 - reach, y1: y1 - reach, x2: x2 + reach, y2: y2 + reach }, transform[4], transform[5]);
  };
  const isInPlaces = entries.every((item) => places.slots.some((place) => isIn(place, item)));
  const isInside = near.line.items.some((item) => text.items[item].fontName === font && isIn(slot, text.items[item]));
  return isInPlaces && isInside ? { line: near.line, text, isOnLetters: near.distance === 0 } : null;
}

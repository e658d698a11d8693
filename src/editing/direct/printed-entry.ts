/** What another program wrote into a place of a flat form: whoever presses there and types goes on with it. */

import { boxContains } from '../../forms/detection/word-boxes.ts';
import { openSlot, reachOf, slotAt } from '../../forms/slots/find-slots.ts';
import { readPageSlots } from '../../forms/slots/page-slots.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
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

/** Null in running text, which stands in no place to write. Pages count from 1. */
export async function printedEntryAt(record: OpenDocument, page: number, point: Point): Promise<PrintedEntry | null> {
  const text = await loadPageTextLines(record, page);
  const near = text.lines
    .map((line) => ({ line, distance: distanceAlong(line, point) }))
    .filter(({ distance }) => distance < Number.POSITIVE_INFINITY)
    .sort((a, b) => a.distance - b.distance)[0];
  if (!near) return null;
  const starts = near.line.items.map((item) => text.items[item].transform);
  const isOfLine = ([, , , , x, y]: number[]) => starts.some((start) => start[4] === x && start[5] === y);
  const { slots } = await readPageSlots(record, page, ({ transform }) => isOfLine(transform));
  const slot = openSlot(slotAt(slots, ...point));
  if (!slot || slot.kind === 'check') return null;
  const reach = reachOf(slot);
  const place = { x1: slot.x1 - reach, y1: slot.y1 - reach, x2: slot.x2 + reach, y2: slot.y2 + reach };
  const isInside = starts.some((start) => boxContains(place, start[4], start[5]));
  return isInside ? { line: near.line, text, isOnLetters: near.distance === 0 } : null;
}

/** What the program wrote into a place of a flat form: a click there goes on with it. */

import { boxContains, smallest } from '../../forms/detection/word-boxes.ts';
import type { PageSlots } from '../../forms/slots/page-slots.ts';
import { reachOf, type Slot, slotAt } from '../../forms/slots/slot.ts';
import { loadTypingSlots } from '../../forms/slots/typing-slots.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import { getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import type { OwnText } from '../own-text/own-text.ts';
import { isDrawnBy, loadOwnTexts, type PlacedOwnText } from '../own-text/own-text-hits.ts';
import { fittedTextSize } from './draft-measure.ts';
import { placementOfLetterRow } from './letter-row.ts';
import { draftFor, placementOfOwnText, type TextPlacement } from './text-placement.ts';

export interface WrittenEntry extends PlacedOwnText {
  /** The place as it was before. */
  slot: Slot;
}

const placesOfBytes = new WeakMap<Uint8Array, Map<number, Promise<PageSlots>>>();

/** The places of a page as if none of the texts had been written. A filled writing line would else be none. */
export async function loadPlacesBefore(record: OpenDocument, page: number): Promise<PageSlots> {
  const runs = (await loadOwnTexts(record, page)).flatMap((text) => text.runs);
  if (runs.length === 0) return loadTypingSlots(record, page);
  const pages = placesOfBytes.get(record.bytes) ?? new Map<number, Promise<PageSlots>>();
  placesOfBytes.set(record.bytes, pages);
  const known = pages.get(page) ?? loadTypingSlots(record, page, (item) => isDrawnBy(runs, item));
  pages.set(page, known);
  return known;
}

const boxOf = ({ runs }: PlacedOwnText): Box => boundingBox(runs.flatMap(({ origin, end }) => [origin, end]));

function distanceTo({ x1, y1, x2, y2 }: Box, [x, y]: Point): number {
  return Math.hypot(Math.max(x1 - x, 0, x - x2), Math.max(y1 - y, 0, y - y2));
}

/** The nearest entry in the place at a point of the page (counted from 1). Null in places with printed words as well. */
export async function entryAt(record: OpenDocument, page: number, point: Point): Promise<WrittenEntry | null> {
  const texts = (await loadOwnTexts(record, page)).filter(({ runs }) => runs.length > 0);
  if (texts.length === 0) return null;
  const slot = slotAt((await loadPlacesBefore(record, page)).slots, ...point);
  if (!slot || slot.filled || slot.kind === 'check') return null;
  const reach = reachOf(slot);
  const place = { x1: slot.x1 - reach, y1: slot.y1 - reach, x2: slot.x2 + reach, y2: slot.y2 + reach };
  const inside = texts.filter(({ text }) => boxContains(place, text.x, text.y));
  const entry = smallest(inside, (text) => distanceTo(boxOf(text), point));
  return entry ? { ...entry, slot } : null;
}

/**
 * With a letter in a row of boxes it is the whole entry. In the `slot` where the text stands, Tab leads on to the next
 * place.
 */
export async function placementOfEntry(
  documentId: string,
  text: OwnText,
  selectAt?: TextPlacement['selectAt'],
  slot?: Slot,
): Promise<TextPlacement> {
  const record = getDocument(documentId);
  const row = record && (await placementOfLetterRow(record, text, selectAt !== undefined));
  if (row) return row;
  const placement = { ...placementOfOwnText(documentId, text), selectAt };
  const inSlot = slot && { ...placement, cell: slot, slot };
  // One that is too wide for its place stays as it is.
  const fits = inSlot && fittedTextSize(draftFor(inSlot), inSlot) === text.style.size;
  return fits ? inSlot : placement;
}

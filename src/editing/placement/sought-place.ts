/**
 * A scan shows its lines and boxes only as a picture, and looking through that takes a second or more. Until then a new
 * text stands where was pressed; then it goes into its place, also when it has been ended meanwhile.
 */

import type { PageSlots } from '../../forms/slots/page-slots.ts';
import { openSlot, slotAt } from '../../forms/slots/slot.ts';
import { slotTextPosition } from '../../forms/slots/slot-position.ts';
import { loadTypingSlots } from '../../forms/slots/typing-slots.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { toggleCheckMark } from '../own-text/check-mark.ts';
import { textsWritten } from '../text-editors/kept-texts.ts';
import type { TextDraft } from './draft-layout.ts';
import { groupStart, upToNextEntry } from './letter-row.ts';
import {
  draftFor,
  type PlacementRecord,
  placementAt,
  placementForSlot,
  type TextPlacement,
  textPlacementStore,
} from './text-placement.ts';

/** Where typing begins at a point of a scan. */
export function placementOnScan(
  documentId: string,
  page: number,
  point: Point,
  slots: PageSlots | null,
  angle?: number,
): TextPlacement {
  const slot = slots && openSlot(slotAt(slots.slots, ...point));
  if (slot?.kind === 'check') {
    const mark = slotTextPosition(slot, 0);
    return { documentId, page, ...mark, cell: null, angle: slots!.turn, isOnScan: true, tickBox: slot };
  }
  if (slot) return placementForSlot(documentId, page, upToNextEntry(groupStart(slot, slots!.slots), slots!.slots));
  return { ...placementAt(documentId, slots, page, ...point, angle), isOnScan: true };
}

/** By the point that was pressed: once the text is written, its place counts as filled. */
const found = new WeakMap<Point, Promise<TextPlacement>>();

async function findPlace({ documentId, page, angle }: TextPlacement, pressed: Point): Promise<TextPlacement> {
  // The text before may be on its way into the same place.
  await textsWritten(documentId);
  const record = getDocument(documentId);
  const slots = record ? await loadTypingSlots(record, page).catch(() => null) : null;
  return placementOnScan(documentId, page, pressed, slots, angle);
}

/** The text where it belongs, in the size for that. */
export async function inItsPlace({ open, draft }: PlacementRecord): Promise<PlacementRecord> {
  const { pressed } = open;
  if (!pressed) return { open, draft };
  const finding = found.get(pressed) ?? findPlace(open, pressed);
  found.set(pressed, finding);
  return putInto(await finding, draft);
}

function putInto(place: TextPlacement, draft: TextDraft): PlacementRecord {
  const { size, width, align } = draftFor(place);
  return { open: place, draft: { ...draft, size, width, align } };
}

export const isCross = (text: string) => /^x$/i.test(text.trim());

/** An x that was typed into a tick box becomes its mark; null for every other text. */
export function tickTyped({ open, draft }: PlacementRecord): Promise<true | undefined> | null {
  const { documentId, page, tickBox } = open;
  return tickBox && isCross(draft.text) ? toggleCheckMark(documentId, page, tickBox, true) : null;
}

/** Ends when the open text is in its place. */
export async function settlePlacement(): Promise<void> {
  const { open, draft, serial } = textPlacementStore.getState();
  if (!open?.pressed) return;
  const { open: place } = await inItsPlace({ open, draft });
  const now = textPlacementStore.getState();
  // Whoever moved it meanwhile has chosen another place.
  if (now.serial !== serial || !now.open?.pressed) return;
  const settled = putInto(place, now.draft);
  if (tickTyped(settled)) now.set(null);
  else textPlacementStore.setState(settled);
}

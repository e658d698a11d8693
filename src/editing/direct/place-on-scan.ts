/** A scanned form shows its lines and boxes only as a picture: whoever presses there and types on means the place there. */

import type { PageSlots } from '../../forms/slots/page-slots.ts';
import { openSlot, slotAt } from '../../forms/slots/slot.ts';
import { slotTextPosition } from '../../forms/slots/slot-position.ts';
import { isScannedPage, loadTypingSlots } from '../../forms/slots/typing-slots.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { missTypeAhead, typedAhead, whileSought } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import type { PageHit } from '../../viewer/selection/page-hit.ts';
import { getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { toggleCheckMark } from '../own-text/check-mark.ts';
import { groupStart, upToNextEntry } from '../placement/letter-row.ts';
import {
  placementAt,
  placementForSlot,
  placementOfOwnText,
  type TextPlacement,
  textPlacementStore,
} from '../placement/text-placement.ts';
import { openPlacement } from '../text-editors/open-text.ts';
import { pointOfHit, viewOfHit } from './direct-edit-hits.ts';
import { ownTextAt } from './object-hits.ts';
import { caretInOwnText } from './word-at-selection.ts';

/** Where typing begins at a point of the page. */
function placeAt(
  documentId: string,
  page: number,
  point: Point,
  slots: PageSlots | null,
  angle?: number,
): TextPlacement {
  const slot = slots && openSlot(slotAt(slots.slots, ...point));
  if (slot?.kind === 'check') {
    const mark = slotTextPosition(slot, 0);
    return { documentId, page, ...mark, cell: null, angle: slots!.turn, isOnScan: true };
  }
  if (slot) return placementForSlot(documentId, page, upToNextEntry(groupStart(slot, slots!.slots), slots!.slots));
  return { ...placementAt(documentId, slots, page, ...point, angle), isOnScan: true };
}

/**
 * What opens the place that was pressed, once something is typed; null on pages that aren't scans. `shown` and `offset`
 * tell where in the page's text was pressed.
 */
export async function placeOnScan(
  record: OpenDocument,
  hit: PageHit,
  [shown, offset]: readonly [shown: string, offset: number],
): Promise<(() => void) | null> {
  if (!(await isScannedPage(record, hit.page))) return null;
  const view = viewOfHit(record.id, hit);
  const own = await ownTextAt(record, hit, view);
  if (own) {
    const caret = caretInOwnText(own.text, shown, offset);
    return () => openPlacement({ ...placementOfOwnText(record.id, own), selectAt: [caret, caret], isOnScan: true });
  }
  const point = pointOfHit(record.id, hit);
  if (!point) return null;
  // Looking through the picture takes a second or more: as a rule it is done before the hands are back on the keys.
  void loadTypingSlots(record, hit.page).catch(() => null);
  return async () => {
    const { serial } = textPlacementStore.getState();
    const search = loadTypingSlots(getDocument(record.id) ?? record, hit.page).catch(() => null);
    const slots = await whileSought(search);
    // Until then, what is typed and pressed waits. Only another document's place may have opened.
    if (textPlacementStore.getState().serial !== serial) return;
    const slot = slots && slotAt(slots.slots, ...point);
    if (slot?.kind === 'check' && /^x$/i.test(typedAhead().trim())) {
      void toggleCheckMark(record.id, hit.page, slot);
      missTypeAhead();
    } else openPlacement(placeAt(record.id, hit.page, point, slots, view?.pdfPageRotate));
  };
}

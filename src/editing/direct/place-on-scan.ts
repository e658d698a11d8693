/** A scanned form shows its lines and boxes only as a picture: whoever presses there and types on means the place there. */

import { isScannedPage, loadTypingSlots } from '../../forms/slots/typing-slots.ts';
import { delay } from '../../pdf/pause.ts';
import { missTypeAhead, typedAhead } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import type { PageHit } from '../../viewer/selection/page-hit.ts';
import { getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { toggleCheckMark } from '../own-text/check-mark.ts';
import { isCross, placementOnScan } from '../placement/sought-place.ts';
import { placementOfOwnText, textPlacementStore } from '../placement/text-placement.ts';
import { textsWritten } from '../text-editors/kept-texts.ts';
import { openPlacement } from '../text-editors/open-text.ts';
import { pointOfHit, viewOfHit } from './direct-edit-hits.ts';
import { ownTextAt } from './object-hits.ts';
import { caretInOwnText } from './word-at-selection.ts';

/** In milliseconds: a place that is known as fast opens by itself. */
const AT_ONCE = 100;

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
    // The text before may be on its way into the same place.
    const search = textsWritten(record.id)
      .then(() => loadTypingSlots(getDocument(record.id) ?? record, hit.page))
      .catch(() => null);
    const slots = await Promise.race([search, delay(AT_ONCE)]);
    // Another document's place may have opened.
    if (textPlacementStore.getState().serial !== serial) return;
    const place = placementOnScan(record.id, hit.page, point, slots ?? null, view?.pdfPageRotate);
    if (place.tickBox && isCross(typedAhead())) {
      void toggleCheckMark(record.id, hit.page, place.tickBox);
      missTypeAhead();
    } else openPlacement(slots === undefined ? { ...place, pressed: point } : place);
  };
}

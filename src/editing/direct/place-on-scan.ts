/** A scanned form shows its lines and boxes only as a picture: whoever presses there and types on means the place there. */

import { type Slot, tickNear } from '../../forms/slots/slot.ts';
import { isScannedPage, loadTypingSlots } from '../../forms/slots/typing-slots.ts';
import { delay } from '../../pdf/pause.ts';
import { FINGER_TARGET } from '../../ui/taps.ts';
import { missTypeAhead, typedAhead } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { pixelsPerPoint } from '../../viewer/registry.ts';
import type { PageHit } from '../../viewer/selection/page-hit.ts';
import { getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { toggleCheckMark } from '../own-text/check-mark.ts';
import { isCross, placementOnScan } from '../placement/sought-place.ts';
import { placementOfOwnText, textPlacementStore } from '../placement/text-placement.ts';
import { textsWritten } from '../text-editors/kept-texts.ts';
import { answerPress, openPlacement } from '../text-editors/open-text.ts';
import { pointOfHit, viewOfHit } from './direct-edit-hits.ts';
import { isTextOpen } from './hovered-text.ts';
import { ownTextAt } from './object-hits.ts';
import { caretInOwnText } from './word-at-selection.ts';

/** In milliseconds: a place that is known as fast opens by itself. */
const AT_ONCE = 100;

/** The boxes whose marks are on their way. While the picture is looked through, people may press one again. */
const ticking = new Set<string>();

function tick(documentId: string, page: number, box: Slot): void {
  const key = [documentId, page, box.x1, box.y1].join();
  if (ticking.has(key)) return;
  ticking.add(key);
  void toggleCheckMark(documentId, page, box).finally(() => ticking.delete(key));
}

/** A finger hits less well, and no key can follow it before there is a text box. */
export interface FingerPress {
  /** False when it was the first of two taps, which zoom. */
  isAlone: () => Promise<boolean>;
  /** Nothing else has been touched since. */
  isLast: () => boolean;
}

/** What became of a press. */
export interface ScanPress {
  isTicked: boolean;
  /** What is typed decides by itself what it means. */
  isTyped: boolean;
}

async function answerOnScan(documentId: string, hit: PageHit, press: ScanPress, finger?: FingerPress): Promise<void> {
  const [record, view] = [getDocument(documentId), viewOfHit(documentId, hit)];
  const point = pointOfHit(documentId, hit);
  if (!record || !view || !point || !(await isScannedPage(record, hit.page))) return;
  const reach = finger ? FINGER_TARGET / pixelsPerPoint(view.viewport) : 0;
  const isOnEntry = finger && (await ownTextAt(record, hit, view)) !== null;
  // Looking through the picture takes a second or more: as a rule it is done before the hands are back on the keys.
  const places = await loadTypingSlots(record, hit.page).catch(() => null);
  const box = places && tickNear(places.slots, ...point, reach);
  if (press.isTyped || (finger && !(await finger.isAlone()))) return;
  press.isTicked = box !== null;
  if (box) return tick(documentId, hit.page, box);
  if (isOnEntry || !finger?.isLast() || isTextOpen()) return;
  const place = placementOnScan(documentId, hit.page, point, places, view.pdfPageRotate);
  if (place.slot) openPlacement(place);
}

/** On a scan, a press ticks a box, and a finger also opens a place to write. Nothing on other pages. */
export function pressOnScan(documentId: string, hit: PageHit, finger?: FingerPress): ScanPress {
  const press = { isTicked: false, isTyped: false };
  answerPress(answerOnScan(documentId, hit, press, finger));
  return press;
}

/**
 * What opens the place that was pressed, once something is typed; null on pages that aren't scans. `shown` and `offset`
 * tell where in the page's text was pressed.
 */
export async function placeOnScan(
  record: OpenDocument,
  hit: PageHit,
  [shown, offset]: readonly [shown: string, offset: number],
  press: ScanPress,
): Promise<(() => void) | null> {
  if (!(await isScannedPage(record, hit.page))) return null;
  const view = viewOfHit(record.id, hit);
  const point = pointOfHit(record.id, hit);
  if (!view || !point) return null;
  const own = await ownTextAt(record, hit, view);
  return async () => {
    press.isTyped = true;
    // Who ticks a box by a press may type the x all the same.
    if (press.isTicked) return missTypeAhead();
    if (own) {
      const caret = caretInOwnText(own.text, shown, offset);
      return openPlacement({ ...placementOfOwnText(record.id, own), selectAt: [caret, caret], isOnScan: true });
    }
    const { serial } = textPlacementStore.getState();
    // The text before may be on its way into the same place.
    const search = textsWritten(record.id)
      .then(() => loadTypingSlots(getDocument(record.id) ?? record, hit.page))
      .catch(() => null);
    const slots = await Promise.race([search, delay(AT_ONCE)]);
    // Another document's place may have opened.
    if (textPlacementStore.getState().serial !== serial) return;
    const place = placementOnScan(record.id, hit.page, point, slots ?? null, view.pdfPageRotate);
    if (place.tickBox && isCross(typedAhead())) {
      void toggleCheckMark(record.id, hit.page, place.tickBox, true);
      missTypeAhead();
    } else openPlacement(slots === undefined ? { ...place, pressed: point } : place);
  };
}

/** Opens what is pressed on the page: a place to write by a click, a text by a double click or two taps. */

import type { Slot } from '../../forms/slots/slot.ts';
import { clickOfTap, DOUBLE_TAP_MS, listenForTaps, type Tap } from '../../ui/taps.ts';
import { fieldAt, pressChoice } from '../../viewer/page-view/fields/late-press.ts';
import { isTextToCome, pagesInPlace, textInPlace } from '../../viewer/page-view/freeze-frame.ts';
import { takeEarlyPress } from '../../viewer/page-view/text-boxes/early-press.ts';
import {
  dropTypeAhead,
  hasTypedAhead,
  hasTypedLetters,
  hasTypedWord,
  missTypeAhead,
  startTypeAhead,
  waitBehindTypeAhead,
} from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { beginTyping } from '../../viewer/page-view/text-boxes/typed-fields.ts';
import { CLICK_SLOP } from '../../viewer/placing/placement-mode.ts';
import { contentCorner, type PageHit, pageHitAt } from '../../viewer/selection/page-hit.ts';
import { getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import { toggleCheckMark } from '../own-text/check-mark.ts';
import { leavePlacement, writtenInto } from '../placement/finish-placement.ts';
import { placementForSlot, textPlacementStore } from '../placement/text-placement.ts';
import { answerPress, editOwnText, openLines, openPlacement } from '../text-editors/open-text.ts';
import { pressedElement } from '../text-editors/pressed-element.ts';
import { tellStrayLetters } from '../text-editors/stray-letters.ts';
import { openWhenTyped } from '../text-editors/typing-on.ts';
import {
  entryAtHit,
  isEntry,
  isOnText,
  lineAtHit,
  openLineAt,
  openSlotAt,
  pointOfHit,
  textCaretAt,
  tickAtTap,
  viewOfHit,
} from './direct-edit-hits.ts';
import { type DirectView, type HoveredText, isTextOpen } from './hovered-text.ts';
import { ownTextAt } from './object-hits.ts';
import { type FingerPress, placeOnScan, pressOnScan, type ScanPress } from './place-on-scan.ts';
import { printedEntryAt } from './printed-entry.ts';
import { caretInOwnText, wordAtCaret, wordInOwnText } from './word-at-selection.ts';

/**
 * The least that a press must tell. Mouse events, taps, early presses and places worked out later
 * can thus all take the same path.
 */
type Spot = Pick<MouseEvent, 'clientX' | 'clientY' | 'target'>;

/**
 * A missing selection gives undefined, which counts as nothing selected.
 */
const isTextSelected = () => getSelection()?.isCollapsed === false;

/**
 * Moves along with what was pressed: the room that an open text has for a keyboard goes with that text, and the page slips
 * down under the finger. `corner` is where the content lay when the spot was pressed.
 */
function spotOnContent({ clientX, clientY, target }: Spot, container: HTMLElement, corner: readonly number[]): Spot {
  // Getters, so that each read uses the corner of that moment, even after a wait. If the corner's
  // y was 50 at the press and is -30 now, a press at y 200 reads as 120. The target stays the
  // pressed one.
  return {
    target,
    get clientX() {
      return clientX + contentCorner(container)[0] - corner[0];
    },
    get clientY() {
      return clientY + contentCorner(container)[1] - corner[1];
    },
  };
}

/** What was pressed before anybody listened has to be dropped where nothing opens by a press. */
export function dropEarlyPress({ viewer }: DirectView): void {
  // Taking the press also removes it, and the letters typed after it have no text to go to.
  if (takeEarlyPress(viewer.container)) dropTypeAhead();
}

/**
 * A mouse goes through `pointerup` to `fill` and through `dblclick` to `openText`; a finger goes
 * through `answerTap`, which tries a tick box, then `fill`, then the text. Pages may be redrawn
 * during any lookup, so places are worked out again after waits and results are dropped once a
 * newer press has taken over.
 */
export function openByPress(view: DirectView, hovered: HoveredText, hideBar: () => void): void {
  const { documentId, opensText, signal } = view;
  const { container } = view.viewer;
  const hitOf = (spot: Spot) => pageHitAt(container, spot.clientX, spot.clientY, spot.target);
  /** What lies there by now. */
  const spotAt = (spot: Spot): Spot => {
    // Reading the getters once settles where the spot is now. From here it moves with the content
    // as it lies at this moment, and its target is looked up afresh.
    const { clientX, clientY } = spot;
    const target = pressedElement({ clientX, clientY });
    return spotOnContent({ clientX, clientY, target }, container, contentCorner(container));
  };
  // Taken again at each `pointerdown`, because the page may have slipped before the release.
  let pressedCorner = contentCorner(container);

  /** While an edit swaps the pages, there is none to press. A finger may have come down on one of the old ones. */
  const isSwapping = () => container.querySelector('.pv-freeze') !== null;
  // The bare container counts as pressed while pages are being swapped; otherwise it is just the
  // space around them. An element no longer in the document belonged to a page since replaced.
  const isBetweenPages = ({ target }: Spot) => {
    if (target === container) return isSwapping();
    return target instanceof Element && (!target.isConnected || target.closest('.pv-freeze') !== null);
  };
  const onNewPages = async (spot: Spot) => {
    await pagesInPlace(container, signal);
    return spotAt(spot);
  };
  // Fields, links, buttons and annotations keep their own clicks. A spot between pages is let
  // through, since what lies there is known once the new pages stand.
  const canFill = (spot: Spot) => {
    const { target } = spot;
    if (!(target instanceof Element) || isEntry(spot) || !settingsStore.getState().clickToFill) return false;
    return (target.closest('.page') || isBetweenPages(spot)) && !target.closest('.annotationLayer section, a, button');
  };
  /** An empty place to write. What was just typed into it may only be on its way to the page. */
  const placeAt = async (spot: Spot): Promise<{ hit: PageHit; slot: Slot } | { hit: PageHit | null; slot: null }> => {
    // Noted before the lookup. If it goes from 7 to 8 meanwhile, or text is still being written
    // into the slot, the slot found may be filled already. Then the same spot is looked up again
    // until neither is the case. Tick boxes skip this.
    const version = getDocument(documentId)?.version;
    const hit = hitOf(spot);
    const slot = hit && (await openSlotAt(documentId, hit));
    if (!slot) return { hit, slot: null };
    if (slot.kind === 'check') return { hit, slot };
    const writing = writtenInto(placementForSlot(documentId, hit.page, slot));
    if (!writing && getDocument(documentId)?.version === version) return { hit, slot };
    await writing;
    await pagesInPlace(container, signal);
    return placeAt(spot);
  };
  /** A press alone opens no text of another program, but what is typed after it must not be lost. */
  const typingOnAt = async (spot: Spot, hit: PageHit, press: ScanPress) => {
    // Prepares the opening without doing it, and `fill` decides by what was typed. The pressed
    // letters are read before the first wait, because a redraw would take the caret's node away.
    const [record, point] = [getDocument(documentId), pointOfHit(documentId, hit)];
    const caret = isOnText(spot.target) ? textCaretAt(spot) : null;
    const node = caret?.startContainer;
    const [shown, offset] = node instanceof Text ? [node.data, caret!.startOffset] : ['', 0];
    const entry = record && point && (await printedEntryAt(record, hit.page, point).catch(() => null));
    if (!entry) {
      const open = record && (await placeOnScan(record, hit, [shown, offset], press).catch(() => null));
      return open && { open, isCertain: false };
    }
    const { line, text, isOnLetters, isCertain } = entry;
    // Beside the letters the caret goes behind the line: for a text of 12 characters `at` is 12,
    // and the equal pair below selects nothing.
    const at = isOnLetters ? caretInOwnText(line.text, shown, offset) : line.text.length;
    const open = () => {
      hovered.clear();
      void openLines({
        documentId,
        page: hit.page,
        lines: [line],
        line,
        items: text.items,
        paragraph: false,
        selectAt: [at, at],
      });
    };
    return { open, isCertain };
  };
  // True means that the press is dealt with or overtaken by a newer one. False lets `answerTap` go
  // on to the text beneath the finger.
  const fill = async (spot: Spot, isEarly = false, finger?: FingerPress) => {
    const answerLater = () => {
      const later = spotAt(spot);
      const isInText = later.target instanceof Element && later.target.closest('.pv-text-edit');
      if (!signal.aborted && !isInText) answerPress(fill(later, false, finger));
    };
    if (!isEarly && waitBehindTypeAhead(answerLater)) return true;
    // A place that opened by itself between press and release would take the keys.
    if (textPlacementStore.getState().open) void leavePlacement();
    // Begins before the first wait, so that keys struck during the lookups are kept. `isAwaited`
    // is asked again after the waits below, as another press may have claimed the typing.
    const isAwaited = startTypeAhead(isEarly, documentId);
    // Has to be read before waiting for the pages, since the swap is over afterwards.
    const mayMeanField = isSwapping();
    if (!hitOf(spot)) await pagesInPlace(container, signal);
    const { hit, slot } = await placeAt(spot);
    const field = !slot && mayMeanField ? await fieldAt(container, spot) : null;
    // Whoever ticks a box may have pressed the next field meanwhile.
    if (pressChoice(field)) {
      // The choice was the whole purpose of the press, so typing is given up, but not if it
      // belongs to a newer press by now.
      if (isAwaited()) missTypeAhead();
      return true;
    }
    const press = hit && !slot && opensText && !isTextSelected() ? pressOnScan(documentId, hit, finger) : null;
    // An overtaken press may no longer open anything, as that would take the keys from the newer
    // one. A tick needs no keys and is still set.
    if (!isAwaited()) {
      // Whoever goes down a checklist presses the next box while this one is being looked up.
      if (hit && slot?.kind === 'check') void toggleCheckMark(documentId, hit.page, slot);
      return true;
    }
    if (beginTyping(field)) return true;
    // The selection is tested again after each wait: the second click of a double click may have
    // selected a word meanwhile, and a caret opened now would spoil that.
    if (!slot || isTextSelected()) {
      const entry = hit && !isTextSelected() && opensText && (await entryAtHit(documentId, hit, textCaretAt(spot)));
      if (!isAwaited()) return true;
      if (!entry || isTextSelected()) {
        const typeOn = press && hit && !isTextSelected() ? await typingOnAt(spot, hit, press) : null;
        if (!isAwaited()) return true;
        // A certain place opens for whatever was typed; a guessed one needs a word, so that a
        // stray key doesn't open it. With less, the typing is given up and `openWhenTyped` stands
        // by for later keys.
        if (typeOn && (typeOn.isCertain ? hasTypedAhead() : hasTypedWord())) typeOn.open();
        else {
          // Asked before `missTypeAhead`, while what was typed so far still counts.
          const before = hasTypedAhead() ? ' ' : '';
          if (hasTypedLetters()) tellStrayLetters();
          missTypeAhead();
          if (typeOn && !isTextSelected()) openWhenTyped(typeOn.open, typeOn.isCertain ? 'open' : 'wait', before);
        }
        // Also reached after a printed line was opened. Its `open` has cleared `hovered.tapped`,
        // which keeps `answerTap` from opening the text a second time.
        return false;
      }
      hovered.clear();
      // The same place twice makes a caret without a selection, so typing adds to the entry and
      // replaces nothing.
      await editOwnText(documentId, entry.text, [entry.caret, entry.caret], entry.slot);
      return true;
    }
    hovered.clear();
    openPlacement(placementForSlot(documentId, hit.page, slot));
    return true;
  };

  const openText = async (spot: Spot, hit: PageHit, record: OpenDocument) => {
    // Caret and word are read before the first wait, because a redraw would lose them.
    const caret = textCaretAt(spot);
    const pressed = wordAtCaret(caret);
    const own = await ownTextAt(record, hit, viewOfHit(documentId, hit)).catch(() => null);
    hovered.clear();
    hideBar();
    // A line that can't be read counts as printed. It then goes to `openLineAt`, which meets the
    // same failure and explains it to the user.
    const isPrinted = !own && (await lineAtHit(documentId, hit).catch(() => true));
    const entry = isPrinted ? null : await entryAtHit(documentId, hit, caret);
    const text = own ?? entry?.text;
    if (!text) return openLineAt(documentId, hit, { caret, word: pressed });
    getSelection()?.removeAllRanges();
    const node = caret?.startContainer;
    const word = node instanceof Text ? wordInOwnText(text.text, node.data, caret?.startOffset ?? 0) : undefined;
    // A double click on an own text selects the word, while an entry found beside its letters gets
    // a caret.
    const selectAt = own ? word : ([entry!.caret, entry!.caret] as const);
    // An entry is looked up for own texts too, and its slot is passed on if both are the same
    // text.
    await editOwnText(documentId, text, selectAt, entry?.text.id === text.id ? entry.slot : undefined);
  };
  /** `isAwaited` as for what is typed meanwhile, which is for the text that opens. */
  const openByDoubleClick = async (event: Spot, isAwaited = () => false) => {
    let spot = event;
    if (!isOnText(event.target) && (isSwapping() || isTextToCome(event.target))) {
      isAwaited = startTypeAhead(false, documentId);
      await pagesInPlace(container, signal);
      // The target is looked up on each call, as the text may arrive later than its page.
      await textInPlace(() => spotAt(event).target, isAwaited);
      if (!isAwaited()) return;
      spot = spotAt(event);
    }
    const [hit, record] = [hitOf(spot), getDocument(documentId)];
    if (hit && record && isOnText(spot.target) && !isEntry(spot)) await openText(spot, hit, record);
    if (isAwaited() && !textPlacementStore.getState().open) missTypeAhead();
  };
  let lastTap: Tap | null = null;
  /** The first of two taps on one place. */
  let doubled: Tap | null = null;
  // Waits until a second tap would have come. If tap B follows A as a double, `onTap` sets
  // `doubled` to A, and the answer for A is false.
  const isAlone = async (tap: Tap) => {
    await new Promise((resolve) => setTimeout(resolve, DOUBLE_TAP_MS));
    return doubled !== tap && !signal.aborted;
  };
  /** True when a tick box was meant. Two taps zoom, and nothing may be ticked by that. */
  const tick = async (tap: Tap, hit: PageHit) => {
    const slot = await tickAtTap(documentId, hit);
    if (!slot) return false;
    // True although nothing is ticked: a box was hit, so `fill` mustn't try the same spot.
    if (!(await isAlone(tap))) return true;
    hovered.clear();
    openPlacement(placementForSlot(documentId, hit.page, slot));
    return true;
  };
  /** Fingers count too. */
  let presses = 0;
  const answerTap = async (tap: Tap) => {
    // This tap's own `pointerdown` is already counted. If it was the fifth, `isLast` holds until a
    // sixth comes down.
    const own = presses;
    const finger = { isAlone: () => isAlone(tap), isLast: () => presses === own };
    let spot = spotOnContent(tap, container, pressedCorner);
    if (isBetweenPages(spot)) {
      spot = await onNewPages(spot);
      if (beginTyping(spot.target)) return;
    }
    let hit = hitOf(spot);
    const record = getDocument(documentId);
    if (!hit || !record || isEntry(spot) || isTextSelected()) return;
    // Must be read before `clear`, which sets `tapped` to null; this tap's own lookup is stored
    // after it.
    const before = hovered.tapped;
    hovered.clear();
    // Looked up at once, so that a quick second tap finds the first one's text.
    const finding = opensText && isOnText(spot.target) ? lineAtHit(documentId, hit) : null;
    hovered.tapped = finding;
    await clickOfTap();
    if (isBetweenPages(spot)) {
      spot = await onNewPages(spot);
      hit = hitOf(spot) ?? hit;
    }
    if (canFill(spot) && ((await tick(tap, hit)) || (await fill(spot, false, finger)))) return;
    const [found, chosen] = await Promise.all([finding, before]);
    if (!found || hovered.tapped !== finding || isTextOpen() || isTextSelected()) return;
    // Compares the line objects themselves, not their text, so equal words elsewhere on the page
    // don't count as the same paragraph.
    if (found.paragraph[0] === chosen?.paragraph[0]) return openText(spot, hit, record);
    hovered.showTapped(found);
  };

  let pressedAt: [x: number, y: number] | null = null;
  container.addEventListener(
    'pointerdown',
    (event) => {
      presses++;
      pressedCorner = contentCorner(container);
      pressedAt = event.button === 0 ? [event.clientX, event.clientY] : null;
    },
    { signal },
  );
  container.addEventListener(
    'pointerup',
    (event) => {
      if (event.pointerType === 'touch') return;
      const start = pressedAt;
      pressedAt = null;
      if (!start || !canFill(event)) return;
      // A longer way is a drag. A move of 3 across and 4 down measures 5.
      if (Math.hypot(event.clientX - start[0], event.clientY - start[1]) > CLICK_SLOP) return;
      if (!isTextSelected()) answerPress(fill(spotOnContent(event, container, pressedCorner)));
    },
    { signal },
  );
  container.addEventListener(
    'dblclick',
    (event) => {
      if (!opensText || isEntry(event)) return;
      const { clientX, clientY, target } = event;
      const answerLater = () => {
        if (!signal.aborted)
          void openByDoubleClick(spotAt({ clientX, clientY, target }), startTypeAhead(false, documentId));
      };
      if (waitBehindTypeAhead(answerLater)) return;
      if (isOnText(target)) event.preventDefault();
      // The first click on an empty place may still be opening that.
      void openByDoubleClick(event, isTextSelected() ? startTypeAhead(false, documentId) : undefined);
    },
    { signal },
  );
  const onTap = (tap: Tap) => {
    // The first tap has to be noted before `lastTap` is overwritten. The second of a quick pair
    // isn't answered here.
    if (tap.isDouble) doubled = lastTap;
    lastTap = tap;
    if (!tap.isHeld && !tap.isDouble && !tap.isUsed) void answerTap(tap).catch(console.error);
    return false;
  };
  listenForTaps(container, onTap, signal);

  // Comes after the listeners, so that no press falls between the two. An early double click opens
  // text where the view allows it and otherwise is tried as a plain press.
  const early = takeEarlyPress(container);
  if (early?.opensText && opensText) void openByDoubleClick(early, startTypeAhead(true, documentId));
  else if (early && canFill(early)) answerPress(fill(early, true));
  else if (early) dropTypeAhead();
}

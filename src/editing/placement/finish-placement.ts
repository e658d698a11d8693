/** Ends the open text entry: writes what was typed and goes on to the next place of a form. */

import { boxContains, centreIn } from '../../forms/detection/word-boxes.ts';
import type { PageSlots } from '../../forms/slots/page-slots.ts';
import { isForText, isRoomIn, nextEmptySlot, type Slot } from '../../forms/slots/slot.ts';
import { loadTypingSlots } from '../../forms/slots/typing-slots.ts';
import { hexToRgb, rgbToHex } from '../../pdf/geometry/colors.ts';
import type { Box } from '../../pdf/geometry/rect.ts';
import { oppositeTurn, turnBox } from '../../pdf/text/page-turn.ts';
import type { RulingLine, Rulings } from '../../pdf/text/tables/rulings.ts';
import { type CellDirection, cellAt, nextCell } from '../../pdf/text/tables/table-cells.ts';
import {
  hasTypedLetters,
  missTypeAhead,
  startTypeAhead,
  whileSought,
} from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { randomId } from '../own-text/own-text.ts';
import { addLetters, addText, changeText } from '../own-text/own-text-edits.ts';
import { loadOwnTexts } from '../own-text/own-text-hits.ts';
import type { TextLayout, TextStyle } from '../rich-text/rich-runs.ts';
import {
  awaitWriting,
  isKnownToFail,
  keepText,
  keepUnlessWritten,
  reopenKeptText,
  textsWritten,
} from '../text-editors/kept-texts.ts';
import { leaveTextVisible } from '../text-editors/leaving-text.ts';
import { tellStrayLetters } from '../text-editors/stray-letters.ts';
import { layoutOfDraft, sameJson, type TextDraft } from './draft-layout.ts';
import { fittedTextSize } from './draft-measure.ts';
import { isSameRow, nextGroup, rowOf, withWholeEntries } from './letter-row.ts';
import { bringPlaceIntoSight } from './place-in-sight.ts';
import { inItsPlace, settlePlacement, tickTyped } from './sought-place.ts';
import {
  type PlacementRecord,
  placementAsRead,
  placementAt,
  placementForSlot,
  pointOnPage,
  type TextPlacement,
  textPlacementStore,
} from './text-placement.ts';
import { entryAt, loadPlacesBefore, placementOfEntry } from './written-entry.ts';

export type NextPlace = 'right' | 'left' | 'down';

/** Comparable: colours as fine as a draft holds them, fields in one order. */
function lookOf({ font, size, color }: TextStyle, { width, leading, align }: TextLayout) {
  const { family, bold, italic } = font;
  return { family, bold, italic, size, color: rgbToHex(color), width, leading, align };
}

interface Writing {
  run: () => Promise<true | undefined>;
  /** What of the draft stands on the page then. */
  written: Pick<TextPlacement, 'replace' | 'letters'>;
}

/** The edit that writes a draft; null when there is nothing to write. */
function editOf(placement: TextPlacement, draft: TextDraft): Writing | null {
  const { documentId, page, x, y, angle, replace, letters } = placement;
  const { text, family, bold, italic, color, runs } = draft;
  const style: TextStyle = {
    font: { family, bold, italic },
    size: fittedTextSize(draft, placement),
    color: hexToRgb(color),
  };
  const layout = layoutOfDraft(draft);
  const textWithId = (id: string) => ({ id, page, text, x, y, style, angle, layout, runs });
  if (!replace) {
    const { letterPlaces, century } = placement.slot ?? {};
    const places = letterPlaces?.map((middle) => pointOnPage(middle, placementAsRead(placement).y, angle));
    const isWritten = letters ? places && sameJson(draft, letters.draft) : !text.trim();
    if (isWritten) return null;
    if (places) {
      const ids = letters?.ids ?? places.map(randomId);
      return {
        run: () => addLetters(documentId, page, places, text, style, angle, { ids, instead: letters?.ids }, century),
        written: { letters: { ids, draft } },
      };
    }
    const id = randomId();
    const known = { ids: [id], instead: letters?.ids };
    return {
      run: () => addText(documentId, page, [x, y], text, style, angle, layout, runs, known),
      written: { replace: textWithId(id), letters: undefined },
    };
  }
  const isSame =
    text === replace.text &&
    x === replace.x &&
    y === replace.y &&
    sameJson(lookOf(style, layout), lookOf(replace.style, replace.layout)) &&
    sameJson(runs, replace.runs);
  if (isSame) return null;
  return {
    run: () => changeText(documentId, page, replace.id, { text, x, y, style, layout, runs: runs ?? null }),
    written: { replace: text.trim() ? textWithId(replace.id) : undefined },
  };
}

/** Whether closing the entry without writing would lose something. */
export function isPlacementChanged(): boolean {
  const { open, draft } = textPlacementStore.getState();
  return open !== null && editOf(open, draft) !== null;
}

/** What was typed there isn't on the page yet. */
const onTheWay = new Set<TextPlacement>();

function isSamePlace({ documentId, page, cell, slot }: TextPlacement, other: TextPlacement): boolean {
  const isOnPage = other.documentId === documentId && other.page === page;
  return (
    isOnPage &&
    !!(
      (cell && boxContains(cell, other.x, other.y)) ||
      (slot?.letterPlaces && other.slot && isSameRow(slot, other.slot))
    )
  );
}

/** Ends when nothing is on its way into this place any more. Until then the page shows it as empty. */
export function writtenInto(place: TextPlacement): Promise<void> | undefined {
  return [...onTheWay].some((other) => isSamePlace(place, other)) ? textsWritten(place.documentId) : undefined;
}

/** With the text that couldn't be written there, if one is waiting. */
export function openPlace(place: TextPlacement): void {
  const isForPlace = (record: unknown) => {
    const { open } = (record as { place?: PlacementRecord } | undefined)?.place ?? {};
    return !!open && isSamePlace(place, open);
  };
  if (!reopenKeptText(place.documentId, isForPlace)) textPlacementStore.getState().set(place);
}

async function writeOnScan(record: PlacementRecord): Promise<true | undefined> {
  const settled = await inItsPlace(record);
  return tickTyped(settled) ?? editOf(settled.open, settled.draft)?.run();
}

/** Nothing when there is nothing to write. */
export function writeClosedPlacement({ open, draft }: PlacementRecord): Promise<boolean> | undefined {
  const edit = editOf(open, draft);
  if (!edit) return undefined;
  const reopen = () => textPlacementStore.getState().set(open, draft);
  onTheWay.add(open);
  // Any other edit takes its turn at once.
  const writing = open.pressed || open.tickBox ? writeOnScan({ open, draft }) : edit.run();
  return keepUnlessWritten(open.documentId, writing, draft, { place: { open, draft } }, reopen).finally(() =>
    onTheWay.delete(open),
  );
}

/** Closes the entry at once and writes it behind that. */
async function writePlacement(open: TextPlacement, draft: TextDraft): Promise<void> {
  const written = writeClosedPlacement({ open, draft });
  if (!written) return textPlacementStore.getState().set(null);
  leaveTextVisible(open.documentId, open.page, written, !draft.text.trim());
  textPlacementStore.getState().set(null);
  await written;
}

/** `next` opens the neighbouring place when the text stands in a cell or slot. Ends with the edit. */
export async function finishPlacement(next?: NextPlace): Promise<void> {
  const { open, draft } = textPlacementStore.getState();
  if (!open) return;
  const goesOn = next && (open.cell || open.isOnScan);
  const isAwaited = goesOn && startTypeAhead(false, open.documentId);
  const writing = writePlacement(open, draft);
  if (isAwaited) await whileSought(openNextPlace({ open, draft }, next, isAwaited));
  await writing;
}

/** For whoever goes on elsewhere: what is known to fail isn't tried again, and waits. */
export async function leavePlacement(): Promise<void> {
  const { open, draft, set } = textPlacementStore.getState();
  if (!open || !isKnownToFail(draft)) return finishPlacement();
  keepText(open.documentId, () => set(open, draft), { place: { open, draft } });
  set(null);
}

/** Writes what is typed so far and leaves the entry open: whoever saves in the middle of a word goes on in it. */
export async function writeOpenPlacement(): Promise<boolean> {
  if (textPlacementStore.getState().open?.pressed) await settlePlacement();
  const { open, draft, serial, move } = textPlacementStore.getState();
  const edit = open && editOf(open, draft);
  if (!edit) return true;
  const writing = edit.run();
  // At once: what is written next changes this text, even while it is still on its way.
  move({ ...open, ...edit.written });
  if (await awaitWriting(open.documentId, writing, draft)) return true;
  const now = textPlacementStore.getState();
  if (now.open && now.serial === serial) move({ ...now.open, replace: open.replace, letters: open.letters });
  return false;
}

async function openNextPlace(left: PlacementRecord, direction: NextPlace, isAwaited: () => boolean): Promise<void> {
  const { serial } = textPlacementStore.getState();
  const { open: from } = await inItsPlace(left);
  // Meanwhile the person may have opened a place of their own, or clicked on one that will open.
  const isWanted = () => textPlacementStore.getState().serial === serial && isAwaited();
  const entry = direction === 'left' && (await entryBefore(from));
  if (!isWanted()) return;
  const show = (place: TextPlacement) => bringPlaceIntoSight(place.documentId, place);
  if (entry) {
    show(entry);
    return textPlacementStore.getState().set(entry);
  }
  const record = getDocument(from.documentId);
  const slots = record && (await loadTypingSlots(record, from.page).catch(() => null));
  if (!isWanted()) return;
  const texts = slots && (await loadOwnTexts(record, from.page).catch(() => []));
  if (!isWanted()) return;
  const group = slots && from.slot && direction === 'right' && nextGroup(from.slot, left.draft.text, slots.slots);
  const place = group
    ? placementForSlot(from.documentId, from.page, group)
    : ((slots && nextPlace({ ...slots, slots: withWholeEntries(slots.slots, texts ?? []) }, from, direction)) ??
      (record && (await placeBeyondPage(record, from, direction, loadTypingSlots))));
  if (!isWanted()) return;
  if (place) {
    show(place);
    return openPlace(place);
  }
  if (hasTypedLetters()) tellStrayLetters();
  missTypeAhead();
}

/** Whoever goes back means what was just typed there, to correct it. */
async function entryBefore(from: TextPlacement): Promise<TextPlacement | null> {
  await textsWritten(from.documentId);
  const record = getDocument(from.documentId);
  if (!record) return null;
  const places = await loadPlacesBefore(record, from.page).catch(() => null);
  const place =
    places && (nextPlace(places, from, 'left') ?? (await placeBeyondPage(record, from, 'left', loadPlacesBefore)));
  const cell = place?.cell;
  const entry = cell && (await entryAt(record, place.page, [(cell.x1 + cell.x2) / 2, (cell.y1 + cell.y2) / 2]));
  return entry ? placementOfEntry(from.documentId, entry.text, undefined, entry.slot) : null;
}

/** In points: the columns of a table that goes on over several pages lie as exactly below each other. */
const SAME_COLUMN = 3;

/**
 * Tab leads on to the first place of the next page, and back to the last one of the page before. Enter in a table stays in
 * its column, where the table goes on.
 */
async function placeBeyondPage(
  record: OpenDocument,
  { documentId, page, slot: from }: TextPlacement,
  direction: NextPlace,
  load: (record: OpenDocument, page: number) => Promise<PageSlots>,
): Promise<TextPlacement | null> {
  const other = page + (direction === 'left' ? -1 : 1);
  if (other < 1 || other > record.proxy.numPages) return null;
  const slots = (await load(record, other).catch(() => null))?.slots ?? [];
  const isBelow = (slot: Slot) =>
    isForText(slot) &&
    slot.kind === 'cell' &&
    from?.kind === 'cell' &&
    Math.abs(slot.x1 - from.x1) < SAME_COLUMN &&
    Math.abs(slot.x2 - from.x2) < SAME_COLUMN;
  const below = direction === 'down' ? slots.find(isBelow) : undefined;
  const place = below ?? (direction === 'left' ? slots.findLast(isForText) : slots.find(isForText));
  return place ? placementForSlot(documentId, other, rowStart(place, slots)) : null;
}

/** The last box of a row for letters. Other places have only their cell. */
function rowEnd({ cell, slot }: TextPlacement, slots: readonly Slot[]): Box | null {
  // The slot itself may end before another entry of the row.
  const whole = slots.find(({ x1, y1 }) => x1 === cell?.x1 && y1 === cell.y1) ?? slot;
  return (whole?.letterPlaces && rowOf(whole, slots).at(-1)) ?? cell;
}

/** In a row for letters, writing begins in the first of its free boxes. */
function rowStart(slot: Slot, slots: readonly Slot[]): Slot {
  if (!slot.letterPlaces) return slot;
  const before = rowOf(slot, slots).filter(({ letterPlaces }) => letterPlaces!.length > slot.letterPlaces!.length);
  return before[before.findLastIndex(({ filled }) => filled) + 1] ?? slot;
}

/** Cells of a form can be many; one that leads back to itself must not hold the program. */
const MOST_CELLS = 500;

/** Print such as "€" takes a part of some cells. */
const wholeCell = (rules: Rulings, { x1, y1, x2, y2 }: Box): Box =>
  cellAt(rules, (x1 + x2) / 2, (y1 + y2) / 2) ?? { x1, y1, x2, y2 };

export function nextPlace(slots: PageSlots, from: TextPlacement, direction: NextPlace): TextPlacement | null {
  const { documentId, page, slot } = from;
  // An entry seldom fills its row of boxes, and what comes next belongs elsewhere.
  const last = (direction === 'left' ? from.cell : rowEnd(from, slots.slots)) ?? (from.isOnScan ? boxAt(from) : null);
  if ((!slot || slot.kind === 'cell') && (!slots.isScan || direction === 'down')) {
    const rules = turnRulings(slots.rules, slots.turn);
    const start = direction === 'right' ? last : from.cell;
    const own = start && wholeCell(rules, turnBox(start, slots.turn));
    let cell = own;
    for (let passed = 0; cell && passed < MOST_CELLS; passed++) {
      cell = nextCell(rules, cell, direction satisfies CellDirection);
      // Between the boxes in a frame, the frame itself is the next cell.
      if (!cell || (own && centreIn(cell, own))) break;
      const { x1, y1, x2, y2 } = turnBox(cell, oppositeTurn(slots.turn));
      const place = placementAt(documentId, slots, page, (x1 + x2) / 2, (y1 + y2) / 2);
      // Printed words in a cell are no place to write.
      if (place.cell && place.slot?.kind !== 'check' && !place.slot?.isRest)
        return place.slot?.letterPlaces ? placementForSlot(documentId, page, rowStart(place.slot, slots.slots)) : place;
      // What a question leaves of its cell can lie beside the middle.
      const isOpenRoom = (slot: Slot) =>
        slot.kind === 'cell' && !slot.filled && !slot.isRest && isRoomIn({ x1, y1, x2, y2 }, slot, slots.turn);
      const room = place.cell ? undefined : slots.slots.find(isOpenRoom);
      if (room) return placementForSlot(documentId, page, room);
    }
  }
  const isBackwards = direction === 'left';
  const next = last && (nextInRow(slots.slots, from, isBackwards) ?? nextEmptySlot(slots.slots, last, isBackwards));
  return next ? placementForSlot(documentId, page, rowStart(next, slots.slots)) : null;
}

/** A text beside all places of a scan. */
function boxAt({ x, y, size }: TextPlacement): Box {
  return { x1: x, x2: x, y1: y, y2: y + size };
}

/** Where a list has no lines between its rows, one that was begun beneath another goes on at its height. */
function nextInRow(slots: readonly Slot[], { slot }: TextPlacement, isBackwards: boolean): Slot | null {
  if (!slot?.isRest || slot.kind !== 'box' || slot.turn) return null;
  const columns = slots.filter(({ kind, filled, y1 }) => kind === 'box' && !filled && Math.abs(y1 - slot.y1) < 1);
  const next = nextEmptySlot(
    columns.map((column) => ({ ...column, isRest: false })),
    slot,
    isBackwards,
  );
  return next && { ...next, isRest: true, y2: Math.min(next.y2, slot.y2) };
}

/** The borders as the page is read, where "right" is right. */
function turnRulings(rules: Rulings, turn: PageSlots['turn']): Rulings {
  if (!turn) return rules;
  const boxes = [
    ...rules.horizontal.map(({ at, from, to }) => ({ x1: from, x2: to, y1: at, y2: at })),
    ...rules.vertical.map(({ at, from, to }) => ({ x1: at, x2: at, y1: from, y2: to })),
  ].map((box) => turnBox(box, turn));
  const lines = (isHorizontal: boolean): RulingLine[] =>
    boxes.flatMap(({ x1, y1, x2, y2 }) => {
      if (x2 - x1 > y2 - y1 !== isHorizontal) return [];
      return [isHorizontal ? { at: y1, from: x1, to: x2 } : { at: x1, from: y1, to: y2 }];
    });
  return { ...rules, horizontal: lines(true), vertical: lines(false) };
}

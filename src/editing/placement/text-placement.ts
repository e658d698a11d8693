/** The one open text entry on a page of the program: where new text, or an own text that is being changed, is typed. */

import type { PageSlots } from '../../forms/slots/page-slots.ts';
import type { Slot } from '../../forms/slots/slot.ts';
import { slotTextPosition, textSizeAt, typingPlaceAt } from '../../forms/slots/slot-position.ts';
import { rgbToHex } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { oppositeTurn, pageTurn, turnBox, turnPoint } from '../../pdf/text/page-turn.ts';
import { createStore } from '../../ui/create-store.ts';
import { editToolStore } from '../edit-tool-store.ts';
import type { OwnText } from '../own-text/own-text.ts';
import { DEFAULT_LEADING } from '../rich-text/rich-runs.ts';
import type { TextDraft } from './draft-layout.ts';
import type { PagePlace } from './placement-geometry.ts';

export interface TextPlacement extends PagePlace {
  /** Only this document's view shows the entry, and only this document gets the text. */
  documentId: string;
  slot?: Slot;
  /** The own text that is being changed. */
  replace?: OwnText;
  /** Characters to select at first, without line breaks; all of them when absent. */
  selectAt?: readonly [start: number, end: number];
  /** Tab leads on from it also where no place was found. */
  isOnScan?: true;
  /** The point of a scan that was pressed, as long as the place there is looked for. */
  pressed?: Point;
  /** The tick box of a scan at which the text begins: an x becomes its mark. */
  tickBox?: Slot;
  /** What stands in the boxes of a row already, with the ids of the boxes' letters. */
  letters?: { ids: readonly string[]; draft: TextDraft };
}

export interface PlacementRecord {
  open: TextPlacement;
  draft: TextDraft;
}

/** The start of the text and its box as the text is read, from left to right. */
export function placementAsRead({ x, y, cell, angle }: PagePlace) {
  const turn = pageTurn(angle);
  const [readX, readY] = turnPoint([x, y], turn);
  return { x: readX, y: readY, cell: cell && turnBox(cell, turn) };
}

/** A point that was found that way, back on the page. */
export function pointOnPage(x: number, y: number, angle: number): readonly [x: number, y: number] {
  return turnPoint([x, y], oppositeTurn(pageTurn(angle)));
}

export function draftFor(placement: TextPlacement | null): TextDraft {
  const tool = editToolStore.getState();
  if (placement?.letters) return placement.letters.draft;
  if (placement?.replace) {
    const { text, style, layout, runs } = placement.replace;
    return {
      text,
      ...style.font,
      size: style.size,
      color: rgbToHex(style.color),
      width: layout.width,
      leading: layout.leading ?? DEFAULT_LEADING,
      runs,
      align: layout.align,
    };
  }
  const draft: TextDraft = {
    text: '',
    family: tool.family === 'auto' ? 'sans' : tool.family,
    bold: tool.bold,
    italic: tool.italic,
    size: placement?.size || tool.size,
    color: tool.color,
    leading: DEFAULT_LEADING,
  };
  if (!placement?.cell) return draft;
  const { x, cell } = placementAsRead(placement);
  const align = placement.slot?.kind === 'cell' ? placement.slot.align : undefined;
  if (!align && !isTall(placement)) return draft;
  return { ...draft, ...(align && { align }), width: Math.max(10, cell!.x2 - cell!.x1 - 2 * (x - cell!.x1)) };
}

/** Whether the text's box has room for a second line, so that long text wraps instead of shrinking. */
export function isTall(placement: TextPlacement): boolean {
  const { y, cell } = placementAsRead(placement);
  return cell !== null && !placement.slot?.letterPlaces && y - cell.y1 > (DEFAULT_LEADING + 0.2) * placement.size;
}

interface TextPlacementState {
  open: TextPlacement | null;
  /** Rises with every opening and closing: the text box starts afresh. */
  serial: number;
  draft: TextDraft;
  /** Counts the changes of the draft that the text box doesn't know of yet. */
  outside: number;
  /** Opens an entry with a fresh draft; null closes it. What was typed before has to be written already. */
  set: (placement: TextPlacement | null, draft?: TextDraft) => void;
  /** Another place for the same draft. */
  move: (placement: TextPlacement) => void;
  /** `fromOutside`: not by typing in the text box. */
  patch: (changes: Partial<TextDraft>, fromOutside?: boolean) => void;
}

export const textPlacementStore = createStore<TextPlacementState>((set) => ({
  open: null,
  serial: 0,
  draft: draftFor(null),
  outside: 0,
  set: (open, draft = draftFor(open)) => set(({ serial }) => ({ open, serial: serial + 1, draft })),
  move: (open) => set({ open }),
  patch: (changes, fromOutside = false) =>
    set(({ draft, outside }) => ({ draft: { ...draft, ...changes }, outside: outside + (fromOutside ? 1 : 0) })),
}));

/** The size for text in a slot: the slot's own while the tool chooses sizes by itself. */
function sizeForSlot(slot: Slot): number {
  const { autoSize, size } = editToolStore.getState();
  return (autoSize && slot.size) || size;
}

export function placementForSlot(documentId: string, page: number, slot: Slot): TextPlacement {
  const position = slotTextPosition(slot, sizeForSlot(slot));
  return { documentId, page, ...position, cell: slot, slot, angle: slot.turn ?? 0 };
}

/** What a click means: the slot there, else the table cell, else the point. Without slots only the point counts. */
export function placementAt(
  documentId: string,
  slots: PageSlots | null,
  page: number,
  x: number,
  y: number,
  angle: number = slots?.turn ?? 0,
): TextPlacement {
  const { autoSize, size } = editToolStore.getState();
  const textSize = slots && autoSize ? textSizeAt(slots, x, y) : size;
  return { documentId, page, angle, ...typingPlaceAt(slots, x, y, textSize, sizeForSlot) };
}

export function placementOfOwnText(documentId: string, text: OwnText): TextPlacement {
  const { page, x, y, style, angle } = text;
  return { documentId, page, x, y, size: style.size, cell: null, angle, replace: text };
}

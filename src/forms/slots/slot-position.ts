/** Where text goes in a place that a person clicked on a flat form. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { oppositeTurn, type PageTurn, turnBox, turnPoint } from '../../pdf/text/page-turn.ts';
import { cellAt, placeInCell } from '../../pdf/text/tables/table-cells.ts';
import { halfPoint, isFilled, nearbyTextSize } from '../detection/word-boxes.ts';
import type { PageSlots } from './page-slots.ts';
import { openSlot, type Slot, slotAt } from './slot.ts';

/** Start of the baseline on the page, and the text size. */
export interface TextPosition {
  x: number;
  y: number;
  size: number;
}

/** In points. Centred text needs no room beside it. */
const CENTRED_INSET = 2;

/** A mark in a tick box is centred; text starts on the line, at the top of a tall box, or centred in height. */
export function slotTextPosition(slot: Slot, size: number): TextPosition {
  const { turn = 0 } = slot;
  return turnBack(positionAsRead(turnBox(slot, turn), size), turn);
}

function positionAsRead(slot: Slot, size: number): TextPosition {
  const { x1, y1, x2, y2, baseline } = slot;
  const [width, height] = [x2 - x1, y2 - y1];
  if (slot.kind === 'check') {
    const mark = Math.max(4, halfPoint(0.8 * height));
    return { x: x1 + (width - 0.62 * mark) / 2, y: y1 + (height - 0.7 * mark) / 2, size: mark };
  }
  const place = placeInCell(slot, size);
  if (baseline !== undefined) return { x: slot.kind === 'cell' ? place.x : x1 + 2, y: baseline, size };
  if (height > 2.6 * size) return { x: x1 + 4, y: y2 - 4 - 0.8 * size, size };
  return slot.align === 'center' ? { ...place, x: Math.min(place.x, x1 + CENTRED_INSET) } : place;
}

function turnBack({ x, y, size }: TextPosition, turn: PageTurn): TextPosition {
  const [pageX, pageY] = turnPoint([x, y], oppositeTurn(turn));
  return { x: pageX, y: pageY, size };
}

/** The size of the text around a point of the page. */
export function textSizeAt({ words, turn }: PageSlots, x: number, y: number): number {
  return nearbyTextSize(words, ...turnPoint([x, y], turn));
}

export interface TypingPlace extends TextPosition {
  /** The box that the text belongs in. */
  cell: Box | null;
  slot?: Slot;
}

/**
 * What a click on the page means: the empty slot there, else the empty table cell, else the point itself as the text's
 * middle. Where something is written already, only the person knows where there is room beside it.
 */
export function typingPlaceAt(
  page: PageSlots | null,
  x: number,
  y: number,
  size: number,
  sizeOfSlot: (slot: Slot) => number = (slot) => slot.size ?? size,
): TypingPlace {
  const found = page && slotAt(page.slots, x, y);
  const slot = openSlot(found);
  if (slot) return { ...slotTextPosition(slot, sizeOfSlot(slot)), cell: slot, slot };
  const turn = page?.turn ?? 0;
  const cell = page && !found && cellAt(page.rules, x, y);
  if (cell && !isFilled(page.words, turnBox(cell, turn)))
    return { ...turnBack(placeInCell(turnBox(cell, turn), size), turn), cell };
  const [readX, readY] = turnPoint([x, y], turn);
  return { ...turnBack({ x: readX, y: readY - 0.75 * size, size }, turn), cell: null };
}

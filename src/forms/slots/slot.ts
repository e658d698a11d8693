/** A place of a flat form where people write, and which one a point on the page or a step from another means. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { type PageTurn, turnBox } from '../../pdf/text/page-turn.ts';
import {
  boxArea,
  boxContains,
  centreIn,
  halfPoint,
  overlapArea,
  readingOrder,
  smallest,
} from '../detection/word-boxes.ts';

export type SlotKind = 'cell' | 'check' | 'line' | 'box' | 'gap';
export type SlotAlign = 'left' | 'center' | 'right';

export interface Slot extends Box {
  kind: SlotKind;
  /** Something is written there already. */
  filled: boolean;
  /** What an entry leaves free of its box: a click can write on there, but nobody has to. */
  isRest?: boolean;
  label?: string;
  /** Text size in half points, at least 5; tick boxes without a cell have none. */
  size?: number;
  /** How the column is written; nothing for left. */
  align?: Exclude<SlotAlign, 'left'>;
  /** Height of the text's baseline, for lines, gaps and cells in a row of text; on turned pages measured as the page is read. */
  baseline?: number;
  /** For a box that takes one letter: the middles of it and of the boxes behind it, as the page is read. */
  letterPlaces?: number[];
  /** Of a date, the half of its year that is printed between these places: "20". */
  century?: string;
  /** How the page is turned when it is shown; nothing for upright pages. */
  turn?: PageTurn;
}

export function textSize(size: number): number {
  return Math.max(5, halfPoint(size));
}

/** The largest text that fits into a box. */
export const largestSizeIn = ({ y1, y2 }: Box) => (y2 - y1 - 3) / 1.05;

/** Taken together, so that the frame around a table is no place of its own. */
export function isBlocked(slots: readonly Slot[], box: Box): boolean {
  return slots.reduce((area, slot) => area + overlapArea(slot, box), 0) > 0.3 * boxArea(box);
}

/** How far beside a slot a press still means it, in points. */
export function reachOf({ kind }: Pick<Slot, 'kind'>): number {
  return kind === 'line' || kind === 'gap' ? 4 : 0;
}

/** The smallest slot at a point; lines and gaps can be hit a little beside them, but not on the next line. */
export function slotAt(slots: readonly Slot[], x: number, y: number): Slot | null {
  const hits = slots.filter((slot) => {
    const reach = reachOf(slot);
    const { x1, y1, x2, y2 } = slot;
    return boxContains({ x1: x1 - reach, y1: y1 - reach, x2: x2 + reach, y2: y2 + reach }, x, y);
  });
  const isBeside = (slot: Slot) => reachOf(slot) > 0 && !boxContains(slot, x, y);
  const isOnLine = hits.some((slot) => reachOf(slot) > 0 && !isBeside(slot));
  return smallest(isOnLine ? hits.filter((slot) => !isBeside(slot)) : hits, boxArea) ?? null;
}

/** The tick box at a point, or the nearest one of those that are too small to hit: `target` points would be enough. */
export function tickNear(slots: readonly Slot[], x: number, y: number, target: number): Slot | null {
  const hit = slotAt(slots, x, y);
  if (hit) return hit.kind === 'check' ? hit : null;
  const distance = ({ x1, y1, x2, y2 }: Slot) => Math.hypot(Math.max(x1 - x, 0, x - x2), Math.max(y1 - y, 0, y - y2));
  const near = slots.filter(
    (slot) => slot.kind === 'check' && distance(slot) <= (target - Math.min(slot.x2 - slot.x1, slot.y2 - slot.y1)) / 2,
  );
  return smallest(near, distance) ?? null;
}

/** Whether a place is what print leaves free of a cell. Boxes in a frame don't reach its edge. */
export function isRoomIn(cell: Box, room: Box, turn: PageTurn = 0): boolean {
  return centreIn(cell, room) && Math.abs(turnBox(cell, turn).x2 - turnBox(room, turn).x2) < 1;
}

/** Whether Tab leads there. */
export const isForText = ({ filled, isRest, kind }: Slot): boolean => !filled && !isRest && kind !== 'check';

/** Where writing goes on after (or before) a box. */
export function nextEmptySlot(slots: readonly Slot[], from: Box, backwards = false): Slot | null {
  const empty = slots.filter(isForText);
  const order = (slot: Slot) => readingOrder(turnBox(slot, slot.turn ?? 0), turnBox(from, slot.turn ?? 0));
  // The rows of a scan run up or down, and only their order tells what comes next.
  const at = slots.findIndex(({ x1, y1 }) => x1 === from.x1 && y1 === from.y1);
  const step = (slot: Slot) => (at < 0 ? order(slot) : slots.indexOf(slot) - at);
  // Print can leave room for one answer in two parts of a cell.
  const isInSameCell = (slot: Slot) =>
    slot.kind === 'cell' &&
    slots.some(
      (cell) => cell.kind === 'cell' && cell.filled && [from, slot].every((room) => isRoomIn(cell, room, slot.turn)),
    );
  const isNext = (slot: Slot) => (backwards ? step(slot) < 0 : step(slot) > 0) && !isInSameCell(slot);
  return (backwards ? empty.findLast(isNext) : empty.find(isNext)) ?? null;
}

/** The slot when it can be written into: what is filled is edited as existing text instead. */
export function openSlot(slot: Slot | null | undefined): Slot | null {
  return slot && (!slot.filled || slot.kind === 'check') ? slot : null;
}

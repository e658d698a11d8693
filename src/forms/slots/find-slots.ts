/**
 * The places of a flat form where people write: table cells, tick boxes, writing lines, underscores, frames and the
 * gaps after labels. How text is put into them is left to others.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { findImagePlacements, imageXObjectSizes } from '../../pdf/content/image-placements.ts';
import { type PageRuns, readPageRuns } from '../../pdf/content/page-runs.ts';
import { isRedacted } from '../../pdf/content/redacted-point.ts';
import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { oppositeTurn, type PageTurn, turnBox, turnItem } from '../../pdf/text/page-turn.ts';
import { findSheetCells } from '../../pdf/text/tables/sheet-cells.ts';
import { detectFieldsOn } from '../detection/detect-fields.ts';
import { type FormPage, readFormPage } from '../detection/form-page.ts';
import {
  boxArea,
  centreIn,
  dominantTextSize,
  isFilled,
  isRealWord,
  labelLeftOf,
  overlapArea,
  readingOrder,
  type WordBox,
  wordBoxes,
  wordLabel,
  wordLeftOf,
} from '../detection/word-boxes.ts';
import { fieldRects } from '../fields/field-style.ts';
import { findAnswerRooms } from './asked-cells.ts';
import { entrySize, findCells, findRests } from './cell-slots.ts';
import { addGaps } from './label-gaps.ts';
import { combSpans, dateSpans, isEntryOn, lettersOn } from './letter-lines.ts';
import { isBlocked, largestSizeIn, type Slot, textSize } from './slot.ts';

/** In points: words further away before a line may belong to another one. */
const NEAR_WORD = 12;
/** Points between a label's gap and the field that belongs to it. */
const NEAR_FIELD = 3;

/** The slots of a page (counted from 0) in reading order. `pageRuns` and `page` save reading its content again. */
export function findSlots(
  document: PDFDocument,
  pageIndex: number,
  items: readonly PageTextItem[],
  pageRuns: PageRuns = readPageRuns(document, document.getPage(pageIndex)),
  page: FormPage = readFormPage(document, pageIndex, items, pageRuns),
): Slot[] {
  if (isRedacted(pageRuns.ops)) return [];
  const found = findSlotsOn(page);
  const { turn } = page;
  const sheetCells = findSheetCells(pageRuns.ops);
  const slots = found
    .map((slot) => (turn ? { ...turnBox(slot, oppositeTurn(turn)), turn } : slot))
    .filter((slot) => !sheetCells.some((cell) => centreIn(cell, slot)));
  if (slots.length === 0) return [];
  const isCovered = (slot: Slot, covers: readonly Box[]) =>
    covers.some((cover) => overlapArea(cover, slot) > 0.3 * boxArea(slot));
  const pictures = picturesOn(document, pageIndex, pageRuns.ops);
  // Form fields take what is typed and ticked there themselves.
  const fields = fieldRects(document.getPage(pageIndex)).map(([x1, y1, x2, y2]) => ({ x1, y1, x2, y2 }));
  const sideways = sidewaysTexts(items, turn);
  return slots
    .filter(
      (slot) => !(slot.kind === 'check' ? isCovered(slot, fields) : slot.kind === 'gap' && isAnswered(slot, fields)),
    )
    .map((slot) => {
      const covers = slot.kind === 'check' ? pictures.filter((picture) => !isOwnPicture(slot, picture)) : pictures;
      const isTaken = isCovered(slot, [...covers, ...fields]) || sideways.some((text) => centreIn(slot, text));
      return isTaken ? { ...slot, filled: true } : slot;
    });
}

/** Texts that run up, down or upside down, such as the names of narrow columns. A slanted stamp fills no place. */
function sidewaysTexts(items: readonly PageTextItem[], turn: PageTurn): Box[] {
  return items.flatMap((item) => {
    if (!item.transform || !isRealWord(item)) return [];
    const [a, b] = turnItem(item, turn).transform;
    const scale = Math.hypot(a, b);
    if (!scale || a > 0.01 * scale || Math.min(Math.abs(a), Math.abs(b)) > 0.01 * scale) return [];
    const [along, up, , , x, y] = item.transform;
    const reach = item.width / scale;
    return boundingBox([
      [x, y],
      [x + along * reach - 0.7 * up, y + up * reach + 0.7 * along],
    ]);
  });
}

/** A field that begins in the gap after a label, or right beneath, is the place for what the label asks. */
function isAnswered({ x1, y1, x2, y2 }: Slot, fields: readonly Box[]): boolean {
  const near = { x1: x1 - NEAR_FIELD, y1: y1 - NEAR_FIELD, x2: x2 + NEAR_FIELD, y2: y2 + NEAR_FIELD };
  return fields.some((field) => overlapArea(field, near) > 0);
}

/** Pictures that take up a place. One as large as the page is its paper: a scanned form or a letterhead. */
function picturesOn(document: PDFDocument, pageIndex: number, ops: readonly ContentOp[]): Box[] {
  const page = document.getPage(pageIndex);
  return findImagePlacements(ops, imageXObjectSizes(page))
    .map(({ corners }) => boundingBox(corners))
    .filter((picture) => boxArea(picture) < 0.5 * page.getWidth() * page.getHeight());
}

/** "☐" is often missing in the font of its text and then drawn as a picture, which ticks nothing. */
const isOwnPicture = (check: Box, picture: Box) => centreIn(check, picture) && boxArea(picture) < 1.5 * boxArea(check);

/** The slots of a page as it is read. */
export function findSlotsOn(page: FormPage): Slot[] {
  const words = [...wordBoxes(page.items), ...(page.print ?? [])];
  const cells = findCells(page, words);
  const slots = [...cells, ...findRests(cells, words), ...findAnswerRooms(cells, words)];
  // Each is only added where nothing was found before, so one after the other.
  addDetectedFields(slots, cells, page, words);
  addGaps(slots, cells, page, words);
  return slots
    .filter((slot) => centreIn(page.visible, slot))
    .map((slot) => (isSpare(slot, slots) ? { ...slot, isRest: true } : slot))
    .sort(readingOrder);
}

/** Cells that nobody means to write in: around a tick box, and the corner between the names of columns and rows. */
function isSpare(cell: Slot, slots: readonly Slot[]): boolean {
  if (cell.kind !== 'cell' || cell.filled || cell.letterPlaces) return false;
  if (slots.some((slot) => slot.kind === 'check' && isWithin(slot, cell))) return true;
  const cells = slots.filter((slot) => slot.kind === 'cell' && slot !== cell);
  const row = cells.filter(({ y1, y2 }) => Math.abs(y1 - cell.y1) <= 1.5 && Math.abs(y2 - cell.y2) <= 1.5);
  const column = cells.filter(({ x1, x2 }) => Math.abs(x1 - cell.x1) <= 1.5 && Math.abs(x2 - cell.x2) <= 1.5);
  const below = column.filter(({ y2 }) => y2 < cell.y1 + 1.5);
  const isCorner = row.every(({ x1 }) => x1 > cell.x1) && below.length === column.length;
  return isCorner && row.length > 0 && below.length > 1 && [...row, ...below].every(({ filled }) => filled);
}

const isWithin = (box: Box, { kind, ...cell }: Slot) =>
  kind === 'cell' && boxArea(cell) > 1.5 * boxArea(box) && overlapArea(cell, box) > 0.9 * boxArea(box);

/** Tick boxes, and the frames, writing lines and underscores outside of tables. */
function addDetectedFields(slots: Slot[], cells: readonly Slot[], page: FormPage, words: readonly WordBox[]): void {
  const dominant = dominantTextSize(words);
  const finds = detectFieldsOn(page, new Set(), true);
  for (const [index, find] of finds.entries()) {
    const { kind, rect, reason, label } = find;
    const letterSpans = find.letterSpans ?? combSpans(find) ?? dateSpans(finds, index);
    const [x1, y1, x2, y2] = rect;
    const box = { x1, y1, x2, y2 };
    // "☐" in a cell is for a tick, whatever else the cell holds.
    const others = kind === 'checkbox' ? slots.filter((slot) => !isWithin(box, slot)) : slots;
    if (isBlocked(others, box)) continue;
    if (kind === 'checkbox') {
      slots.push({ ...box, kind: 'check', filled: false, label });
    } else if (reason === 'Schreiblinie') {
      const isCellEdge = cells.some(
        (cell) =>
          (Math.abs(cell.y1 - (y1 - 1)) <= 1.5 || Math.abs(cell.y2 - (y1 - 1)) <= 1.5) && cell.x1 < x2 && cell.x2 > x1,
      );
      if (isCellEdge || (!letterSpans && isFilled(words, { ...box, y2: y1 + 9 }))) continue;
      const baseline = y1 + 1.5;
      const before = wordLeftOf(words, x1, baseline);
      const line = {
        ...box,
        kind: 'line' as const,
        filled: isFilled(words, box),
        label: (before && x1 - before.x2 < NEAR_WORD ? wordLabel(before) : label) ?? wordLabel(before) ?? label,
        size: textSize(before?.size ?? entrySize(dominant)),
        baseline,
      };
      slots.push(...(letterSpans ? lettersOn(line, letterSpans, words) : [line]));
    } else if (reason === 'Unterstriche' || reason === 'Punktlinie') {
      const carrier = words.find(
        (word) => word.baseline >= y1 - 1 && word.baseline - y1 < word.size / 2 && word.x1 < x2 && word.x2 > x1,
      );
      const baseline = carrier?.baseline ?? y1 + 2;
      const line = {
        ...box,
        kind: 'line' as const,
        filled: words.some((word) => isEntryOn(word, box, baseline)),
        label: label ?? labelLeftOf(words, x1, baseline),
        size: textSize(carrier?.size ?? dominant),
        baseline,
      };
      slots.push(...(letterSpans ? lettersOn(line, letterSpans, words) : [line]));
    } else {
      const size = textSize(Math.min(dominant, largestSizeIn(box)));
      slots.push({ ...box, kind: 'box', filled: isFilled(words, box), label, size });
    }
  }
}

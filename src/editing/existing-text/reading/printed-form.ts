/**
 * The printed form that a text stands in: boxes, rows and lines to write on. Whoever reads it goes by their places, so an
 * entry that gets longer never moves them.
 */

import { boxContains } from '../../../forms/detection/word-boxes.ts';
import { findSlots } from '../../../forms/slots/find-slots.ts';
import type { Slot, SlotKind } from '../../../forms/slots/slot.ts';
import { multiplyMatrix } from '../../../pdf/geometry/matrix.ts';
import { cornersOf } from '../../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import type { OldLine } from './line-letters.ts';
import type { OldParagraph } from './old-paragraph.ts';
import { ASCENT, DESCENT, endOfDrawnRow, type Stretch } from './surroundings.ts';
import { boxInFrame, type TextPage } from './text-page.ts';

/** Points between the borders of two cells that touch. */
const BORDER = 1.5;
/** Boxes, and rows of a table. One alone may stand in any letter. */
const FEWEST_BOXES = 2;
/** Fewer are the places for date and signature below a letter, which go along with it. */
const FEWEST_LINES = 3;
/** An offer may have one or two to accept it by. */
const FEWEST_TICKS = 4;
/** In text sizes. */
const TALLEST_ENTRY = 2.6;
/** In text sizes: how far the name of a box stands above it at most. */
const NAME_GAP = 0.8;

function itemOf({ toPage }: TextPage, { text, x1, x2, y1, y2, y }: Stretch): PageTextItem {
  const size = (y2 - y1) / (ASCENT + DESCENT);
  const transform = [...multiplyMatrix([size, 0, 0, size, x1, y], toPage)];
  return { str: text, transform, width: x2 - x1, height: size, fontName: '' };
}

const stretchOf = ({ anchor: { text }, left, right, y, size }: OldLine): Stretch => ({
  text,
  x1: left,
  x2: right,
  y1: y - DESCENT * size,
  y2: y + ASCENT * size,
  y,
});

/** Cells that stand side by side and touch. */
function rowsOf(cells: readonly Slot[]): Slot[][] {
  const rows: Slot[][] = [];
  for (const cell of cells.toSorted((a, b) => a.x1 - b.x1)) {
    const row = rows.find((row) => {
      const last = row[row.length - 1];
      return [last.x2 - cell.x1, last.y1 - cell.y1, last.y2 - cell.y2].every((apart) => Math.abs(apart) < BORDER);
    });
    if (row) row.push(cell);
    else rows.push([cell]);
  }
  return rows;
}

/** What is asked for stands in the first cell, and nothing in the others but boxes to tick. */
function isAsked(row: readonly Slot[], ticks: readonly Slot[]): boolean {
  const answers = row.slice(row.findIndex(({ filled }) => filled) + 1);
  const isOpen = answers.some(({ isRest }) => !isRest) && answers.every(({ filled }) => !filled);
  return isOpen || ticks.some((tick) => row.some((cell) => boxContains(cell, tick.x1, tick.y1)));
}

/**
 * Rows of a table that nobody has used yet, with a number at most. Lists from a text program have them as well as forms,
 * so they make no form by themselves.
 */
function isFree(row: readonly Slot[], texts: readonly PageTextItem[]): boolean {
  const words = texts.filter(({ str }) => /\p{L}{2}/u.test(str));
  return !row.some((cell) => cell.filled && words.some(({ transform: [, , , , x, y] }) => boxContains(cell, x, y)));
}

/** A box of its own for one line is to be filled in, even if somebody has done so. */
const isEntry = ([{ y1, y2, size = 0 }, ...others]: readonly Slot[]) =>
  others.length === 0 && y2 - y1 < TALLEST_ENTRY * size;

/** What is left above or below a box in its frame is no place of its own. */
const isRestOfFrame = (cell: Slot, others: readonly Slot[]) =>
  others.some(
    ({ x1, x2, y1, y2 }) =>
      Math.abs(x1 - cell.x1) < BORDER &&
      Math.abs(x2 - cell.x2) < BORDER &&
      y1 < cell.y1 + BORDER &&
      y2 > cell.y2 - BORDER &&
      y2 - y1 > cell.y2 - cell.y1 + BORDER,
  );

/** Rules below headings run from the margin on; a line to write on has what it is for before it. */
const isNamed = ({ x1, baseline = 0 }: Slot, texts: readonly PageTextItem[]) =>
  texts.some(({ width, transform: [, , , size, x, y] }) => {
    const gap = x1 - x - width;
    return Math.abs(y - baseline) < size / 2 && gap > -BORDER && gap < size;
  });

/** Places to write in that stay where they are, if there are enough of them for a form. */
function placesOfForm(slots: readonly Slot[], texts: readonly PageTextItem[]): Slot[] {
  const ofKind = (...kinds: SlotKind[]) => slots.filter(({ kind }) => kinds.includes(kind));
  const ticks = ofKind('check');
  const lines = ofKind('line').filter((line) => isNamed(line, texts));
  const cells = ofKind('cell', 'box');
  const rows = rowsOf(cells.filter((cell) => !isRestOfFrame(cell, cells)));
  const tables = rows.filter((row) => row.length > 1);
  const asked = tables.filter((row) => isAsked(row, ticks));
  const used = tables.filter((row) => !isFree(row, texts));
  const named = asked.filter((row) => used.includes(row));
  const boxes = [
    ...rows.filter((row) => row.length === 1 && (isAsked(row, ticks) || isEntry(row))),
    // Between the rows of a price list, headings may stand alone too.
    ...(named.length === 0 || named.length < used.length / 2 ? [] : asked),
  ];
  const heights = new Set(lines.map(({ y1 }) => Math.round(y1)));
  return [
    ...(boxes.length < FEWEST_BOXES ? [] : boxes.flat()),
    ...(heights.size < FEWEST_LINES ? [] : lines),
    ...(ticks.length < FEWEST_TICKS ? [] : ticks),
  ];
}

export interface PrintedForm {
  /** The height in the text's frame at which it goes on below the text, with the names of its first boxes. */
  top: number;
  /** The text stands in one of its frames or between its boxes, and isn't only what comes before them. */
  holdsText: boolean;
}

/** `from` is the height below which the form has to lie. */
export function findForm({ page, lines, around }: OldParagraph, from: number): PrintedForm | undefined {
  const { doc } = page.page;
  const texts = [...around.texts, ...lines.map(stretchOf)];
  const items = texts.map((text) => itemOf(page, text));
  const slots = findSlots(doc, doc.getPages().indexOf(page.page), items, page);
  const places = placesOfForm(slots, items).map(({ x1, y1, x2, y2 }) => boxInFrame(page, cornersOf([x1, y1, x2, y2])));
  const below = places.filter(({ y2 }) => y2 < from);
  if (below.length === 0) return undefined;
  const holdsText = endOfDrawnRow(around, lines) !== undefined || places.some(({ y1 }) => y1 > lines[0].y);
  const top = Math.max(...below.map(({ y2 }) => y2));
  const names = texts.filter(({ y1, y2 }) => y2 < from && y2 > top && y1 < top + NAME_GAP * (y2 - y1));
  return { top: Math.max(top, ...names.map(({ y2 }) => y2)), holdsText };
}

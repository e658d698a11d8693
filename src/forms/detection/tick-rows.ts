/** Boxes to tick that stand in one line, with the words around them. */

import type { Box, Rect } from '../../pdf/geometry/rect.ts';
import type { LabelSpan } from './field-labels.ts';
import { boxArea, boxContains, isCheckCell, smallest } from './word-boxes.ts';

export interface TickName {
  /** With its question, where that is known. */
  answer: string;
  /** The words that it was taken from, which are no question for others. */
  span: LabelSpan;
}

export interface TickRow {
  ticks: Rect[];
  /** One more than there are boxes: the words before each, and those behind the last. */
  words: LabelSpan[][];
  /** A place for an entry follows. */
  isBeforePlace: boolean;
}

export const middleOf = ([, y1, , y2]: Rect) => (y1 + y2) / 2;
/** With a colon or a comma behind it. */
export const rawText = (span: LabelSpan | undefined) => (span?.ending ?? span?.text ?? '').trim();

/** What stands in one line, and in one cell of a table, up to the next place for an entry. */
export function tickRows(
  labels: readonly LabelSpan[],
  boxes: readonly { rect: Rect }[],
  others: readonly { rect: Rect }[],
  cells: readonly Box[],
): TickRow[] {
  const isOver = (a: Rect, b: Rect) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];
  const all = boxes.map(({ rect }) => rect);
  // A sign in a drawn box is the same place again.
  const ticks = all.filter((tick, index) => !all.slice(0, index).some((other) => isOver(other, tick)));
  const places = others.map(({ rect }) => rect);
  const cellOf = (rect: Rect) =>
    smallest(
      cells.filter((cell) => !isCheckCell(cell) && boxContains(cell, (rect[0] + rect[2]) / 2, middleOf(rect))),
      boxArea,
    );
  const rows: TickRow[] = [];
  const left = new Set(ticks);
  for (const first of ticks) {
    if (!left.has(first)) continue;
    const cell = cellOf(first);
    const isInRow = (rect: Rect) =>
      Math.min(first[3], rect[3]) - Math.max(first[1], rect[1]) >
        0.4 * Math.min(first[3] - first[1], rect[3] - rect[1]) && cellOf(rect) === cell;
    const ofRow = ticks.filter((tick) => left.has(tick) && isInRow(tick));
    for (const tick of ofRow) left.delete(tick);
    const parts: { rect: Rect; tick?: Rect; label?: LabelSpan }[] = [
      ...ofRow.map((rect) => ({ rect, tick: rect })),
      ...labels.filter(({ rect }) => isInRow(rect)).map((label) => ({ rect: label.rect, label })),
      ...places.filter(isInRow).map((rect) => ({ rect })),
    ].sort((a, b) => a.rect[0] - b.rect[0]);
    let row: TickRow = { ticks: [], words: [[]], isBeforePlace: false };
    for (const part of parts) {
      if (part.tick) {
        row.ticks.push(part.tick);
        row.words.push([]);
      } else if (part.label) row.words.at(-1)!.push(part.label);
      else {
        row.isBeforePlace = true;
        rows.push(row);
        row = { ticks: [], words: [[]], isBeforePlace: false };
      }
    }
    rows.push(row);
  }
  return rows.filter(({ ticks }) => ticks.length > 0);
}

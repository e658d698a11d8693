/** The free space behind labels that have no line or box. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { groupCells } from '../../pdf/text/tables/table-cells.ts';
import type { FormPage } from '../detection/form-page.ts';
import { boxContains, isRealWord, smallest, type WordBox } from '../detection/word-boxes.ts';
import { isSentence, LONGEST_LABEL, lineAround } from './running-text.ts';
import { isBlocked, type Slot, textSize } from './slot.ts';

/** The free space after labels such as "Name:". */
export function addGaps(slots: Slot[], cells: readonly Slot[], page: FormPage, words: readonly WordBox[]): void {
  const labels = words.flatMap((word) => {
    const text = word.str.trim();
    if (!text.endsWith(':') || text.length > LONGEST_LABEL || /_{3}/.test(text)) return [];
    const { baseline, size, x2 } = word;
    const behind = words.filter(
      (other) => other !== word && Math.abs(other.baseline - baseline) <= 0.4 * size && other.x1 >= x2 - 1,
    );
    return [{ word, text, next: smallest(behind, (other) => other.x1) }];
  });
  const ticks = slots.filter(({ kind }) => kind === 'check');
  const hasDrawnPlaces = slots.filter(({ kind }) => kind === 'line' || kind === 'box').length >= FEWEST_PLACES;
  const answers = labels.flatMap(({ next }) => (next && !next.str.trim().endsWith(':') ? [next] : []));
  for (const { word, text, next } of labels) {
    const { baseline, size } = word;
    if (next && isInColumn(next, answers)) continue;
    const x1 = word.x2 + 6;
    const inWay = [...(next ? [next] : []), ...words.filter((other) => isInWay(word, other))];
    const x2 = Math.min(...inWay.map((other) => other.x1 - 6), x1 + 220, page.visible.x2 - 36);
    const box = { x1, y1: baseline - 2, x2, y2: baseline + size };
    const inCell = cells.some((cell) => boxContains(cell, (word.x1 + word.x2) / 2, baseline + 1));
    if (x2 - x1 < 60 || inCell || isBlocked(slots, box)) continue;
    if (hasPlaceOfItsOwn(word, x2, slots) || isSentence(word, words, ticks)) continue;
    if (announcesTable(word, cells) || announcesList(word, words)) continue;
    if (hasDrawnPlaces && isHeading(word, cells, words)) continue;
    slots.push({ ...box, kind: 'gap', filled: false, label: text.slice(0, -1).trim(), size: textSize(size), baseline });
  }
}

/** An entry on a line can stand a little lower than the label in front of it. */
function isInWay({ x2, baseline, size }: WordBox, other: WordBox): boolean {
  return other.x1 >= x2 - 1 && other.y1 < baseline + 0.7 * size && other.y2 > baseline && isRealWord(other);
}

/** In points: choices stand this close behind their question. */
const CHOICE_REACH = 120;

/** "Bemerkungen:" above a frame, "Anrede:" before tick boxes and "Datum:" before a line leave no gap to write in. */
function hasPlaceOfItsOwn({ x1, x2, baseline, size }: WordBox, gapEnd: number, slots: readonly Slot[]): boolean {
  return slots.some((slot) => {
    if (slot.kind === 'check') {
      const isOnLine = slot.y1 < baseline + 0.4 * size && slot.y2 > baseline + 0.3 * size;
      return isOnLine && slot.x1 >= x2 && slot.x1 <= gapEnd + 12 && slot.x1 - x2 < CHOICE_REACH;
    }
    // However short: Tab would lead from a date on its line to the room around it, and over what was written.
    const isOnLine = slot.y1 < baseline + 0.4 * size && slot.y2 > baseline + 0.3 * size;
    if (isOnLine && (slot.kind === 'line' || slot.kind === 'box') && slot.x1 >= x2 - 2 && slot.x1 < gapEnd) return true;
    const isRightBelow = slot.y2 < baseline + 1 && slot.y2 > baseline - 1.8 * size && Math.abs(slot.x1 - x1) < 8;
    return isRightBelow && !slot.filled && slot.kind !== 'gap';
  });
}

const ANNOUNCING = /folgend|nachstehend|wie folgt/i;

/** "Wir liefern folgende Artikel:" above a table, and any text above one in which nothing is left to fill in. */
function announcesTable({ str, x1, baseline, size }: WordBox, cells: readonly Slot[]): boolean {
  const isRightBelow = (cell: Box) =>
    cell.y2 < baseline + 1 && cell.y2 > baseline - 1.8 * size && Math.abs(cell.x1 - x1) < 8;
  if (!cells.some(isRightBelow)) return false;
  if (ANNOUNCING.test(str)) return true;
  const table = groupCells(cells, 1.5).find((group) => group.some(isRightBelow));
  return cells.every((cell) => cell.filled || !table?.includes(cell));
}

/** A form with so many lines and frames to write on has one for each entry. */
const FEWEST_PLACES = 2;
/** In text sizes: how far a heading stands above its table. */
const TO_TABLE = 3;

/** "Zählerstände:" right above the names of columns. */
function isHeading(word: WordBox, cells: readonly Slot[], words: readonly WordBox[]): boolean {
  const { x2, baseline, size } = word;
  const [{ x1 }] = lineAround(word, words);
  const isBelow = (top: number) => top < baseline && top > baseline - TO_TABLE * size;
  const below = cells.find((cell) => cell.filled && isBelow(cell.y2) && Math.abs(cell.x1 - x1) < 8);
  const isBetween = (other: WordBox) =>
    isRealWord(other) && other.baseline < baseline - 1 && other.baseline > below!.y2 && other.x1 < x2 && other.x2 > x1;
  return below !== undefined && !words.some(isBetween);
}

const LIST_SIGN = /^[•●▪◦‣–-](?:\s|$)/;

/** "Folgende Nachweise fehlen noch:" above the points of a list. Their signs are often drawn, and no text. */
function announcesList({ str, x1, baseline, size }: WordBox, words: readonly WordBox[]): boolean {
  const below = words.filter((word) => word.baseline < baseline - 0.5 * size && word.baseline > baseline - 3 * size);
  const isPoint = (word: WordBox) =>
    word.x1 < x1 + 4 * size &&
    (LIST_SIGN.test(word.str.trim()) ? word.x1 > x1 - 2 : ANNOUNCING.test(str) && word.x1 > x1 + size);
  return below.some(isPoint);
}

/**
 * Different texts that stand behind their labels in one column are the answers, as on a finished invoice. The same word
 * in each row is a unit, and the gap before it waits for a number.
 */
function isInColumn(answer: WordBox, answers: readonly WordBox[]): boolean {
  const column = answers.filter(({ x1, x2 }) => Math.abs(x1 - answer.x1) <= 1 || Math.abs(x2 - answer.x2) <= 1);
  return column.includes(answer) && new Set(column.map(({ str }) => str.trim())).size > 1;
}

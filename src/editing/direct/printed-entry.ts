/** What another program wrote into a place of a flat form: whoever presses there and types goes on with it. */

import { TICK_SIGN } from '../../forms/detection/field-labels.ts';
import {
  boxContains,
  dominantTextSize,
  hasFill,
  isFilled,
  isRealWord,
  type WordBox,
  wordLabel,
} from '../../forms/detection/word-boxes.ts';
import { type PageSlots, readPageSlots } from '../../forms/slots/page-slots.ts';
import { openSlot, reachOf, type Slot, slotAt } from '../../forms/slots/slot.ts';
import { loadPageRuns } from '../../pdf/content/page-runs.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import type { Box } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { turnBox } from '../../pdf/text/page-turn.ts';
import { groupCells } from '../../pdf/text/tables/table-cells.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { loadPageTextLines, type PageTextLines } from '../existing-text/page-text-lines.ts';

export interface PrintedEntry {
  line: TextLine;
  text: PageTextLines;
  /** The point lies on its letters, not beside them. */
  isOnLetters: boolean;
  /** Tables of finished documents have values in such places too, and people only read there. */
  isCertain: boolean;
}

/** How far along a line of text a point lies. */
const alongLine = ({ origin, dir }: TextLine, [x, y]: Point) => dir[0] * (x - origin[0]) + dir[1] * (y - origin[1]);

/** How far a point lies before or behind a line of text; endless where it stands in another row. */
function distanceAlong(line: TextLine, [x, y]: Point): number {
  const { origin, dir, width, size } = line;
  const along = alongLine(line, [x, y]);
  const up = dir[0] * (y - origin[1]) - dir[1] * (x - origin[0]);
  return up < -0.7 * size || up > 1.5 * size ? Number.POSITIVE_INFINITY : Math.max(0, -along, along - width);
}

const lettersIn = (items: readonly PageTextItem[]) => items.reduce((sum, { str }) => sum + str.trim().length, 0);

/**
 * Whether print of the form says what belongs there: in the place, before it or beneath its line. Names above a column
 * don't count, because the days of a time sheet stand beneath one too. Headings stand on lines with small print beneath.
 */
function isNamed(slot: Slot, { words, turn }: PageSlots, isInHeading: boolean): boolean {
  const place = turnBox(slot, turn);
  const { x1, y1, x2, y2 } = place;
  const isBefore = (word: WordBox) => word.x2 <= x1 + 1 && word.baseline > y1 - 3 && word.baseline < y2;
  const isBeneath = (word: WordBox) =>
    slot.kind === 'line' &&
    !isInHeading &&
    word.y2 < y1 + 2 &&
    word.y2 > y1 - word.size &&
    word.x1 < x2 &&
    word.x2 > x1;
  // The place in a box with a caption begins right beneath that.
  const isCaption = (word: WordBox) => Math.abs(word.y1 - y2) < 0.1 && word.x1 >= x1 && word.x2 <= x2;
  const print = words.filter(isRealWord);
  return isFilled(print, place) || print.some((word) => isBefore(word) || isBeneath(word) || isCaption(word));
}

const isFree = ({ filled, isRest }: Slot) => !filled && !isRest;

/** "Name: Anna", up to the entry. */
const LABEL = /^[^:]{2,40}:\s+(?=\S)/;
/** What is longer is a sentence such as "Hinweis: Bitte füllen Sie alles aus". */
const LONGEST_ANSWER = 40;

/** Text behind a colon needs no line to be an entry, as long as other places of the page are free. */
function isBehindLabel(line: TextLine, point: Point, { slots }: PageSlots): boolean {
  const label = LABEL.exec(line.text)?.[0].length;
  const answer = line.text.slice(label);
  const isPlace = hasFill({ str: answer }) || answer.search(TICK_SIGN) >= 0;
  if (!label || isPlace || answer.length > LONGEST_ANSWER || !slots.some(isFree)) return false;
  return alongLine(line, point) > (line.width * label) / line.text.length;
}

/** Of the size of most print: what is larger is a heading. */
const HEADING_SIZE = 1.15;

/** Headings stand on lines too. They are larger than most print, or bolder. */
async function isHeading(record: OpenDocument, page: number, line: TextLine, { words }: PageSlots): Promise<boolean> {
  if (line.size > HEADING_SIZE * dominantTextSize(words)) return true;
  const { runs } = await loadPageRuns(record.bytes, page - 1, record.password);
  const [x, y] = line.origin;
  const isOwn = runs.find(({ origin }) => Math.hypot(origin[0] - x, origin[1] - y) < 0.5);
  const lettersOf = (isBold: boolean) =>
    runs.reduce((sum, { info, glyphs }) => sum + (Boolean(info?.bold) === isBold ? glyphs : 0), 0);
  return Boolean(isOwn?.info?.bold) && lettersOf(true) < lettersOf(false);
}

/** Of the width of all print. */
const SECTION_SHARE = 0.95;

/** Underlined print ends with its line, an entry mostly before. In points. */
const ROOM_LEFT = 8;

/**
 * Where an entry and the print share one font, only the place tells them apart: a line that is longer than its text, a box
 * with a caption, or a table's cell with print before it and above it while others of its column are still free.
 */
function isPlaceForEntry(slot: Slot, { slots, words, turn }: PageSlots, { size, width }: TextLine): boolean {
  const { x1, y1, x2, y2 } = turnBox(slot, turn);
  const isSmall = (word: WordBox) => isRealWord(word) && word.size <= 0.85 * size;
  const isBefore = (word: WordBox) =>
    isRealWord(word) && word.x2 <= x1 + 1 && Math.abs(word.baseline - (slot.baseline ?? y1)) < 0.5 * size;
  /** It runs from side to side beneath a heading, and small print below explains the section. */
  const isSectionLine = () => {
    const print = words.filter(isRealWord);
    const [left, right] = [Math.min(...print.map((word) => word.x1)), Math.max(...print.map((word) => word.x2))];
    const isAlike = (other: Box) => Math.abs(other.x1 - x1) < 3 && Math.abs(other.x2 - x2) < 3;
    const others = slots.filter((other) => other !== slot && isFree(other));
    return x2 - x1 > SECTION_SHARE * (right - left) && !others.some((other) => isAlike(turnBox(other, turn)));
  };
  if (slot.kind === 'line') {
    const isCaption = (word: WordBox) => isSmall(word) && word.y2 < y1 + 2 && word.y2 > y1 - word.size;
    const isOver = (word: WordBox) => word.x1 < x2 && word.x2 > x1;
    /** "Klasse: ____" comes as one word. */
    const isFrom = (word: WordBox) => hasFill(word) && Boolean(wordLabel(word)) && word.y1 < y2 && word.y2 > y1;
    const isNamedInRow = words.some((word) => isBefore(word) || (isOver(word) && isFrom(word)));
    const isNamedLine = isNamedInRow || (words.some((word) => isOver(word) && isCaption(word)) && !isSectionLine());
    return isNamedLine && x2 - x1 > width + ROOM_LEFT;
  }
  if (slot.kind === 'gap') return slots.some((other) => other !== slot && isFree(other));
  // Print such as "20" stands in rows for letters too, and nobody goes on within one letter's box.
  if ((slot.kind !== 'cell' && slot.kind !== 'box') || slot.letterPlaces || slot.century) return false;
  if (words.some((word) => isSmall(word) && Math.abs(word.y1 - y2) < 0.1 && word.x1 >= x1 && word.x2 <= x2))
    return true;
  const allCells = slots
    .filter(({ kind }) => kind === 'cell')
    .map((cell) => ({ ...turnBox(cell, turn), filled: cell.filled }));
  const table = groupCells(allCells, 1.5).find((group) => group.some((cell) => cell.x1 === x1 && cell.y1 === y1));
  const cells = allCells.filter((cell) => table?.includes(cell));
  const column = cells.filter((cell) => Math.abs(cell.x1 - x1) < 1.5 && Math.abs(cell.x2 - x2) < 1.5);
  const isNamedRow = cells.some((cell) => cell.filled && cell.x2 < x1 + 1.5 && Math.abs(cell.y1 - y1) < 1.5);
  const isNamedColumn = column.some((cell) => cell.filled && cell.y1 > y2 - 1.5);
  return isNamedRow && isNamedColumn && column.some((cell) => !cell.filled && Math.abs(cell.y1 - y1) > 1.5);
}

/** The line as the only entry of the page. */
async function isLoneEntry(record: OpenDocument, page: number, point: Point, line: TextLine, text: PageTextLines) {
  if (line.text.trimEnd().endsWith(':')) return false;
  const own = line.items.map((item) => text.items[item]).filter(({ str }) => str.trim());
  const isOwn = ({ str, transform: [, , , , x, y] }: PageTextItem) =>
    own.some((item) => item.str === str && item.transform[4] === x && item.transform[5] === y);
  const places = await readPageSlots(record, page, isOwn);
  const slot = openSlot(slotAt(places.slots, ...point));
  if (!slot) return isBehindLabel(line, point, places);
  if (slot.kind === 'check' || !isPlaceForEntry(slot, places, line) || !own.every((item) => isIn(slot, item)))
    return false;
  return slot.kind !== 'line' || !(await isHeading(record, page, line, places));
}

/** Whether a text begins in a place. */
function isIn(place: Slot, { transform }: PageTextItem): boolean {
  const reach = reachOf(place);
  const { x1, y1, x2, y2 } = place;
  return boxContains({ x1: x1 - reach, y1: y1 - reach, x2: x2 + reach, y2: y2 + reach }, transform[4], transform[5]);
}

/**
 * Null for what the form itself prints: headings and captions stand in cells and on lines too. Most entries have a font of
 * their own, in which nothing stands but in places to write. Pages count from 1.
 */
export async function printedEntryAt(record: OpenDocument, page: number, point: Point): Promise<PrintedEntry | null> {
  const text = await loadPageTextLines(record, page);
  const near = text.lines
    .map((line) => ({ line, distance: distanceAlong(line, point) }))
    .filter(({ distance }) => distance < Number.POSITIVE_INFINITY)
    // An entry stands on the underscores of a longer text.
    .sort((a, b) => a.distance - b.distance || a.line.width - b.line.width)[0];
  if (!near) return null;
  const isCertain = await isInFontOfEntries(record, page, point, near.line, text);
  const isEntry = isCertain || (await isLoneEntry(record, page, point, near.line, text));
  return isEntry ? { line: near.line, text, isOnLetters: near.distance === 0, isCertain } : null;
}

async function isInFontOfEntries(
  record: OpenDocument,
  page: number,
  point: Point,
  line: TextLine,
  text: PageTextLines,
) {
  const font = text.items[line.items.at(-1)!].fontName;
  const [entries, print] = [true, false].map((isEntry) =>
    text.items.filter(({ str, fontName }) => str.trim() && (fontName === font) === isEntry),
  );
  if (lettersIn(entries) > lettersIn(print)) return false;
  const places = await readPageSlots(record, page, ({ fontName }) => fontName === font);
  const slot = openSlot(slotAt(places.slots, ...point));
  if (!slot || slot.kind === 'check') return false;
  if (!isNamed(slot, places, await isHeading(record, page, line, places))) return false;
  const isInPlaces = entries.every((item) => places.slots.some((place) => isIn(place, item)));
  return isInPlaces && line.items.some((item) => text.items[item].fontName === font && isIn(slot, text.items[item]));
}

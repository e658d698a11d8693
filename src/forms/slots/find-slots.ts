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
import { groupCells, TALLEST_FIELD } from '../../pdf/text/tables/table-cells.ts';
import { captionIn } from '../detection/cell-fields.ts';
import { detectFieldsOn } from '../detection/detect-fields.ts';
import { type FormPage, readFormPage } from '../detection/form-page.ts';
import { findLetterRows } from '../detection/letter-rows.ts';
import {
  boxArea,
  boxContains,
  centreIn,
  dominantTextSize,
  halfPoint,
  hasFill,
  headerAbove,
  isCheckCell,
  isFilled,
  isRealWord,
  labelInside,
  labelLeftOf,
  overlapArea,
  readingOrder,
  smallest,
  smallPrintAbove,
  type WordBox,
  wordBoxes,
  wordLabel,
  wordLeftOf,
} from '../detection/word-boxes.ts';
import { fieldRects } from '../fields/field-style.ts';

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
  /** Height of the text's baseline, for lines and gaps; on turned pages measured as the page is read. */
  baseline?: number;
  /** For a box that takes one letter: the middles of it and of the boxes behind it, as the page is read. */
  letterPlaces?: number[];
  /** Of a date, the half of its year that is printed between these places: "20". */
  century?: string;
  /** How the page is turned when it is shown; nothing for upright pages. */
  turn?: PageTurn;
}

/** As in "TTMMJJJJ". */
const DATE_DIGITS = 8;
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
      const isTaken = isCovered(slot, [...pictures, ...fields]) || sideways.some((text) => centreIn(slot, text));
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

function findSlotsOn(page: FormPage): Slot[] {
  const words = wordBoxes(page.items);
  const cells = findCells(page, words);
  const slots = [...cells, ...findRests(cells, words)];
  // Each is only added where nothing was found before, so one after the other.
  addDetectedFields(slots, cells, page, words);
  addGaps(slots, cells, page, words);
  return slots.filter((slot) => centreIn(page.visible, slot)).sort(readingOrder);
}

function textSize(size: number): number {
  return Math.max(5, halfPoint(size));
}

function findCells({ cells }: FormPage, words: readonly WordBox[]): Slot[] {
  const dominant = dominantTextSize(words);
  const alignOf = columnAlignments(cells, words);
  const inLetterBoxes = new Set(cells.filter((cell) => isLetterBox(cell, cells)));
  const letterPlaces = findLetterRows(cells);
  const centuries = leaveOutCenturies(letterPlaces, words);
  const tables = groupCells(cells, 1.5);
  const captions = new Map(tables.flatMap((table) => [...findCaptions(table, words)]));
  const alone = new Set(tables.filter(({ length }) => length === 1).flat());
  const nameOf = (cell: Box) => {
    const isRow = letterPlaces.has(cell);
    const name = isRow || alone.has(cell) ? nameInFront(words, cell) : undefined;
    return name ?? (isRow ? columnName(words, rowOfLetters(cell, letterPlaces), cells) : undefined);
  };
  return cells.map((whole) => {
    const isCheck =
      isCheckCell(whole) && !inLetterBoxes.has(whole) && !letterPlaces.has(whole) && !centuries.has(whole);
    const ownLabel = isCheck ? undefined : (labelInside(words, whole, dominant) ?? captions.get(whole));
    const cell = ownLabel ? { ...whole, y2: ownLabel.y1 } : whole;
    const header = isCheck ? undefined : (ownLabel ?? headerAbove(words, cell));
    const inRow = words.find(
      (word) =>
        word.y1 < cell.y2 && word.y2 > cell.y1 && (word.x2 <= cell.x1 || word.x1 >= cell.x2) && isRealWord(word),
    );
    const headerSize = header && alone.has(whole) ? Math.max(header.size, ENTRY_SIZE) : header?.size;
    const rowSize = inRow?.size ?? Math.min(headerSize ?? dominant, dominant);
    const align = isCheck || letterPlaces.has(whole) ? undefined : alignOf(whole);
    return {
      ...cell,
      kind: isCheck ? 'check' : whole.y2 - whole.y1 > TALLEST_FIELD ? 'box' : 'cell',
      filled: isFilled(words, cell) || words.some((word) => runsInto(cell, word)),
      label: isCheck
        ? undefined
        : wordLabel(ownLabel ? nameInside(words, whole, ownLabel) : (nameOf(whole) ?? columnName(words, cell, cells))),
      size: textSize(Math.min(ownLabel ? entrySize(dominant) : rowSize, (cell.y2 - cell.y1 - 3) / 1.05)),
      ...(align && align !== 'left' ? { align } : undefined),
      ...(letterPlaces.has(whole) && { letterPlaces: letterPlaces.get(whole), century: centuries.get(whole) }),
    };
  });
}

/**
 * In "TTMM20JJ" the printed half of the year is no place. Gives it for all boxes of such a row. In a row that was filled
 * from end to end all digits share one font.
 */
function leaveOutCenturies(letterPlaces: Map<Box, number[]>, words: readonly WordBox[]): Map<Box, string> {
  const centuries = new Map<Box, string>();
  for (const [first, middles] of [...letterPlaces].filter(([, { length }]) => length === DATE_DIGITS)) {
    const row = [...letterPlaces.keys()]
      .filter((box) => letterPlaces.get(box)!.at(-1) === middles[7] && Math.abs(box.y1 - first.y1) <= 1)
      .sort((a, b) => a.x1 - b.x1);
    if (row.length !== DATE_DIGITS) continue;
    const { x1, y1, y2 } = row[4];
    const half = words
      .filter((word) => isRealWord(word) && centreIn({ x1, y1, x2: row[5].x2, y2 }, word))
      .sort((a, b) => a.x1 - b.x1);
    const printed = half.map(({ str }) => str.replace(/\s/g, '')).join('');
    if (!/^(19|20)$/.test(printed)) continue;
    const free = row.toSpliced(4, 2);
    const isEntry = (word: WordBox) => word.font === half[0].font && free.some((box) => centreIn(box, word));
    if (words.some(isEntry)) continue;
    for (const box of row) {
      centuries.set(box, printed);
      letterPlaces.delete(box);
    }
    for (const [index, box] of free.entries())
      letterPlaces.set(
        box,
        free.slice(index).map(({ x1, x2 }) => (x1 + x2) / 2),
      );
  }
  return centuries;
}

/** "2" and "Empfänger" may come as two texts, but are one name. */
function nameInside(words: readonly WordBox[], cell: Box, caption: WordBox): Pick<WordBox, 'str'> {
  const line = words.filter((word) => centreIn(cell, word) && Math.abs(word.baseline - caption.baseline) < 1);
  return { str: line.map(({ str }) => str.trim()).join(' ') };
}

/** Texts begin so far behind the edge of a tall box, in points. */
const ENTRY_INSET = 4;

/** The room beneath the entries of boxes that name themselves in small print, for another line. */
function findRests(cells: readonly Slot[], words: readonly WordBox[]): Slot[] {
  // A finished invoice has such boxes too, but none of them is left to fill in.
  if (!cells.some(({ kind, filled }) => kind !== 'check' && !filled)) return [];
  return cells.flatMap((cell) => {
    const print = cell.filled && cell.kind !== 'check' ? smallPrintAbove(words, cell) : undefined;
    const last = smallest(print?.entries ?? [], ({ baseline }) => baseline);
    if (!print || !last || last.y1 - cell.y1 < 1.2 * last.size) return [];
    const x1 = Math.min(...print.entries.map((entry) => entry.x1)) - ENTRY_INSET;
    return {
      ...cell,
      x1: Math.max(cell.x1, x1),
      y2: last.y1,
      filled: false,
      isRest: true,
      label: wordLabel(nameInside(words, cell, print.caption[0])),
      size: textSize(last.size),
    };
  });
}

/** Finished tables are seldom printed as small as the lower one. */
const [SMALLEST_PRINT, LARGEST_SMALL_PRINT] = [7, 8.5];
const ENTRY_SIZE = 9;

/** An entry is larger than small print, also where that is most of the text there is. */
function entrySize(dominant: number): number {
  return dominant <= LARGEST_SMALL_PRINT ? Math.max(dominant, ENTRY_SIZE) : dominant;
}

/**
 * The small print in boxes that is nearly all the text of a form, as on waybills. In the rows of a table, one of the
 * cells is full of text.
 */
function findCaptions(table: readonly Box[], words: readonly WordBox[]): Map<Box, WordBox> {
  const captions = new Map<Box, WordBox>();
  const full: Box[] = [];
  for (const cell of table) {
    const sizes = words.filter((word) => centreIn(cell, word) && isRealWord(word)).map(({ size }) => size);
    // A caption and the entry beneath it differ.
    if (sizes.length === 0 || Math.max(...sizes) - Math.min(...sizes) >= 0.5) continue;
    const caption = Math.max(...sizes) <= LARGEST_SMALL_PRINT ? captionIn(words, cell) : undefined;
    if (caption) captions.set(cell, caption);
    else full.push(cell);
  }
  // Between them, short headings beside longer ones look like captions.
  const isForm = captions.size >= full.length;
  const isInRow = (a: Box, b: Box) => Math.abs(a.y1 - b.y1) <= 1.5 && Math.abs(a.y2 - b.y2) <= 1.5;
  return new Map(
    [...captions].filter(
      ([cell, { size }]) => (isForm || size <= SMALLEST_PRINT) && !full.some((other) => isInRow(cell, other)),
    ),
  );
}

/** Texts of two cells that nearly touch at the border between them come as one. */
function runsInto(cell: Box, word: WordBox): boolean {
  const width = Math.min(cell.x2, word.x2) - Math.max(cell.x1, word.x1);
  const isInRow = word.baseline > cell.y1 - 1 && word.baseline < cell.y2;
  if (!isInRow || width <= 0 || /\s{3}/.test(word.str)) return false;
  return width > 1.5 * word.size ? isRealWord(word) : partsOf(word).some((part) => centreIn(cell, part));
}

/** Its words one by one, about where they stand: as if all letters were of one width. */
function partsOf(word: WordBox): WordBox[] {
  const letter = (word.x2 - word.x1) / word.str.length;
  return Array.from(word.str.matchAll(/\S+/g), ({ 0: str, index }) => {
    const x1 = word.x1 + index * letter;
    return { ...word, str, x1, x2: x1 + str.length * letter };
  }).filter(isRealWord);
}

/** One box of a row for single letters, as for an IBAN: hardly different from a tick box, but its neighbours touch it. */
function isLetterBox(cell: Box, cells: readonly Box[]): boolean {
  const { x1, x2, y1, y2 } = cell;
  return cells.some(
    (other) =>
      (Math.abs(other.x1 - x2) <= 1 || Math.abs(other.x2 - x1) <= 1) &&
      Math.abs(other.y1 - y1) <= 1 &&
      Math.abs(other.y2 - y2) <= 1 &&
      Math.abs(other.x2 - other.x1 - (x2 - x1)) <= 2.5 &&
      !isCheckCell(other),
  );
}

/** All boxes of a row for single letters as one. */
function rowOfLetters(cell: Box, places: ReadonlyMap<Box, readonly number[]>): Box {
  const end = places.get(cell)!.at(-1);
  const row = [...places].filter(([{ y1 }, middles]) => middles.at(-1) === end && Math.abs(y1 - cell.y1) <= 1);
  return boundingBox(
    row.flatMap(([{ x1, y1, x2, y2 }]): [number, number][] => [
      [x1, y1],
      [x2, y2],
    ]),
  );
}

/** Rows of letter boxes and boxes by themselves mostly have their name in front. What is written in them is single letters. */
function nameInFront(words: readonly WordBox[], { x1, y1, y2 }: Box): WordBox | undefined {
  const inFront = words.filter(
    (word) => word.baseline > y1 - 1 && word.baseline < y2 && word.x2 <= x1 + 1 && /\p{L}{2}/u.test(word.str),
  );
  return smallest(inFront, (word) => -word.x2);
}

/** The text that names a cell: the nearest words above it, in its table or just over it. Numbers name nothing. */
function columnName(words: readonly WordBox[], cell: Box, cells: readonly Box[]): WordBox | undefined {
  let top = cell.y2;
  const column = cells.filter((other) => other.y1 > cell.y1 && other.x1 < cell.x2 - 1 && other.x2 > cell.x1 + 1);
  for (const other of column.sort((a, b) => a.y1 - b.y1)) if (Math.abs(other.y1 - top) <= 1.5) top = other.y2;
  const near = words.filter((word) => word.y1 < top + 40);
  return (
    headerAbove(
      near.filter((word) => /\p{L}{2}/u.test(word.str)),
      cell,
    ) ?? headerAbove(near, cell)
  );
}

/** How the entries of a cell's column stand: as most of them do, else as the header does. */
function columnAlignments(cells: readonly Box[], words: readonly WordBox[]): (cell: Box) => SlotAlign | undefined {
  const known = new Map<string, SlotAlign | undefined>();
  const realWords = words.filter(isRealWord);
  return (cell) => {
    const key = `${cell.x1} ${cell.x2}`;
    if (!known.has(key)) {
      const column = cells.filter(
        (other) => Math.abs(other.x1 - cell.x1) <= 1.5 && Math.abs(other.x2 - cell.x2) <= 1.5,
      );
      known.set(key, column.length < 2 ? undefined : alignmentOf(column, realWords));
    }
    return known.get(key);
  };
}

function alignmentOf(column: readonly Box[], words: readonly WordBox[]): SlotAlign | undefined {
  const top = Math.max(...column.map((cell) => cell.y2));
  const mostOf = (cells: readonly Box[]): SlotAlign | undefined => {
    const votes = { left: 0, center: 0, right: 0 };
    for (const cell of cells)
      for (const word of words) if (centreIn(cell, word) && !fills(cell, word)) votes[alignmentIn(cell, word)]++;
    const best = smallest(['left', 'center', 'right'] as const, (align) => -votes[align]);
    return best && votes[best] ? best : undefined;
  };
  const isHeader = (cell: Box) => top - cell.y2 <= 1;
  return mostOf(column.filter((cell) => !isHeader(cell))) ?? mostOf(column.filter(isHeader));
}

/** A text as wide as its cell doesn't tell where shorter ones stand. */
const fills = (cell: Box, word: Box) => word.x2 - word.x1 > 0.8 * (cell.x2 - cell.x1);

function alignmentIn(cell: Box, word: Box): SlotAlign {
  const [left, right] = [word.x1 - cell.x1, cell.x2 - word.x2];
  if (Math.abs(left - right) < Math.max(3, 0.12 * (cell.x2 - cell.x1))) return 'center';
  return right < 0.5 * left ? 'right' : 'left';
}

/** Taken together, so that the frame around a table is no place of its own. */
function isBlocked(slots: readonly Slot[], box: Box): boolean {
  return slots.reduce((area, slot) => area + overlapArea(slot, box), 0) > 0.3 * boxArea(box);
}

const isWithin = (box: Box, { kind, ...cell }: Slot) =>
  kind === 'cell' && boxArea(cell) > 1.5 * boxArea(box) && overlapArea(cell, box) > 0.9 * boxArea(box);

/** Tick boxes, and the frames, writing lines and underscores outside of tables. */
function addDetectedFields(slots: Slot[], cells: readonly Slot[], page: FormPage, words: readonly WordBox[]): void {
  const dominant = dominantTextSize(words);
  const finds = detectFieldsOn(page, new Set(), true);
  for (const [index, { kind, rect, reason, label, letterSpans = dateSpans(finds, index) }] of finds.entries()) {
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
      if (isCellEdge || isFilled(words, { ...box, y2: y1 + 9 })) continue;
      const baseline = y1 + 1.5;
      const before = wordLeftOf(words, x1, baseline);
      slots.push({
        ...box,
        kind: 'line',
        filled: isFilled(words, box),
        label: (before && x1 - before.x2 < NEAR_WORD ? wordLabel(before) : label) ?? wordLabel(before) ?? label,
        size: textSize(before?.size ?? entrySize(dominant)),
        baseline,
      });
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
      const size = textSize(Math.min(dominant, (y2 - y1 - 3) / 1.05));
      slots.push({ ...box, kind: 'box', filled: isFilled(words, box), label, size });
    }
  }
}

/** In "__.__.____" a whole date has no room at the place for the day: each digit gets its own. */
function dateSpans(finds: ReturnType<typeof detectFieldsOn>, index: number): [number, number][] | undefined {
  const parts = finds.slice(index, index + 3);
  if (parts.length < 3 || parts.some(({ datePart }, part) => datePart !== part)) return undefined;
  const widths = parts.map(({ rect: [x1, , x2] }) => x2 - x1);
  return parts.flatMap(({ rect: [x1] }, part) => {
    const digits = part === 2 && widths[2] > 1.4 * widths[0] ? 4 : 2;
    const width = widths[part] / digits;
    return Array.from({ length: digits }, (_, digit): [number, number] => [
      x1 + digit * width,
      x1 + (digit + 1) * width,
    ]);
  });
}

/** Strokes between the groups of an account number would read as ones in a text written across them. */
function lettersOn(line: Slot, spans: readonly [number, number][], words: readonly WordBox[]): Slot[] {
  const middles = spans.map(([x1, x2]) => (x1 + x2) / 2);
  const carrier = words.find((word) => word.x1 < middles[0] && word.x2 > middles[0] && word.baseline === line.baseline);
  const century = /(?<![\p{L}\d])(19|20)__/u.exec(carrier?.str ?? '')?.[1];
  return spans.map(([x1, x2], index) => {
    const filled = words.some(
      (word) => word.x1 < middles[index] && word.x2 > middles[index] && isWrittenOver(word, line.baseline!),
    );
    return { ...line, x1, x2, filled, letterPlaces: middles.slice(index), ...(century && { century }) };
  });
}

/** The underscores and their label come as one piece of text; an entry is another, and may run beyond them. */
function isEntryOn(word: WordBox, { x1, x2 }: Box, baseline: number): boolean {
  const shared = Math.min(x2, word.x2) - Math.max(x1, word.x1);
  return shared > Math.min(0.5 * (word.x2 - word.x1), 15) && isWrittenOver(word, baseline);
}

/** "__.__.20__" has only short runs of underscores, and is no entry on itself either. */
function isWrittenOver(word: WordBox, baseline: number): boolean {
  const isOver = word.baseline > baseline - 0.3 * word.size && word.baseline < baseline + 0.7 * word.size;
  return isOver && !hasFill(word) && !word.str.includes('__') && isRealWord(word);
}

/** The free space after labels such as "Name:". */
function addGaps(slots: Slot[], cells: readonly Slot[], page: FormPage, words: readonly WordBox[]): void {
  const labels = words.flatMap((word) => {
    const text = word.str.trim();
    if (!text.endsWith(':') || text.length > 40 || /_{3}/.test(text)) return [];
    const { baseline, size, x2 } = word;
    const behind = words.filter(
      (other) => other !== word && Math.abs(other.baseline - baseline) <= 0.4 * size && other.x1 >= x2 - 1,
    );
    return [{ word, text, next: smallest(behind, (other) => other.x1) }];
  });
  const answers = labels.flatMap(({ next }) => (next && !next.str.trim().endsWith(':') ? [next] : []));
  for (const { word, text, next } of labels) {
    const { baseline, size } = word;
    if (next && isInColumn(next, answers)) continue;
    const x1 = word.x2 + 6;
    const x2 = Math.min(next ? next.x1 - 6 : Number.POSITIVE_INFINITY, x1 + 220, page.visible.x2 - 36);
    const box = { x1, y1: baseline - 2, x2, y2: baseline + size };
    const inCell = cells.some((cell) => boxContains(cell, (word.x1 + word.x2) / 2, baseline + 1));
    if (x2 - x1 < 60 || inCell || isBlocked(slots, box)) continue;
    if (hasPlaceOfItsOwn(word, x2, slots) || announcesTable(word, cells)) continue;
    slots.push({ ...box, kind: 'gap', filled: false, label: text.slice(0, -1).trim(), size: textSize(size), baseline });
  }
}

/** In points: choices stand this close behind their question. */
const CHOICE_REACH = 120;

/** "Bemerkungen:" above a frame and "Anrede:" before tick boxes leave no gap to write in. */
function hasPlaceOfItsOwn({ x1, x2, baseline, size }: WordBox, gapEnd: number, slots: readonly Slot[]): boolean {
  return slots.some((slot) => {
    if (slot.kind === 'check') {
      const isOnLine = slot.y1 < baseline + 0.4 * size && slot.y2 > baseline + 0.3 * size;
      return isOnLine && slot.x1 >= x2 && slot.x1 <= gapEnd + 12 && slot.x1 - x2 < CHOICE_REACH;
    }
    const isRightBelow = slot.y2 < baseline + 1 && slot.y2 > baseline - 1.8 * size && Math.abs(slot.x1 - x1) < 8;
    return isRightBelow && !slot.filled && slot.kind !== 'gap';
  });
}

/** How far beside a slot a press still means it, in points. */
export function reachOf({ kind }: Pick<Slot, 'kind'>): number {
  return kind === 'line' || kind === 'gap' ? 4 : 0;
}

/** "Wir liefern folgende Artikel:" above a table, and any text above one in which nothing is left to fill in. */
function announcesTable({ str, x1, baseline, size }: WordBox, cells: readonly Slot[]): boolean {
  const isRightBelow = (cell: Box) =>
    cell.y2 < baseline + 1 && cell.y2 > baseline - 1.8 * size && Math.abs(cell.x1 - x1) < 8;
  if (!cells.some(isRightBelow)) return false;
  if (/folgend|nachstehend|wie folgt/i.test(str)) return true;
  const table = groupCells(cells, 1.5).find((group) => group.some(isRightBelow));
  return cells.every((cell) => cell.filled || !table?.includes(cell));
}

/**
 * Different texts that stand behind their labels in one column are the answers, as on a finished invoice. The same word
 * in each row is a unit, and the gap before it waits for a number.
 */
function isInColumn(answer: WordBox, answers: readonly WordBox[]): boolean {
  const column = answers.filter(({ x1, x2 }) => Math.abs(x1 - answer.x1) <= 1 || Math.abs(x2 - answer.x2) <= 1);
  return column.includes(answer) && new Set(column.map(({ str }) => str.trim())).size > 1;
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

/** Where writing goes on after (or before) a box. */
export function nextEmptySlot(slots: readonly Slot[], from: Box, backwards = false): Slot | null {
  const empty = slots.filter((slot) => !slot.filled && !slot.isRest && slot.kind !== 'check');
  const order = (slot: Slot) => readingOrder(turnBox(slot, slot.turn ?? 0), turnBox(from, slot.turn ?? 0));
  const found = backwards ? empty.findLast((slot) => order(slot) < 0) : empty.find((slot) => order(slot) > 0);
  return found ?? null;
}

/** The slot when it can be written into: what is filled is edited as existing text instead. */
export function openSlot(slot: Slot | null | undefined): Slot | null {
  return slot && (!slot.filled || slot.kind === 'check') ? slot : null;
}

/** The cells of tables and the boxes of a flat form as places to write in: their names, text sizes and rows for letters. */

import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import { groupCells, TALLEST_FIELD } from '../../pdf/text/tables/table-cells.ts';
import { captionIn, roomBeforeUnit } from '../detection/cell-fields.ts';
import type { FormPage } from '../detection/form-page.ts';
import { findLetterRows, findNarrowCells } from '../detection/letter-rows.ts';
import {
  centreIn,
  dominantTextSize,
  headerAbove,
  isCheckCell,
  isFilled,
  isRealWord,
  labelInside,
  smallest,
  smallPrintAbove,
  type WordBox,
  wordLabel,
} from '../detection/word-boxes.ts';
import { columnAlignments } from './column-alignment.ts';
import { largestSizeIn, type Slot, textSize } from './slot.ts';

/** As in "TTMMJJJJ". */
const DATE_DIGITS = 8;

export function findCells({ cells }: FormPage, words: readonly WordBox[]): Slot[] {
  const dominant = dominantTextSize(words);
  const alignOf = columnAlignments(cells, words);
  const inLetterBoxes = new Set(cells.filter((cell) => isLetterBox(cell, cells)));
  const letterPlaces = findLetterRows(cells);
  const centuries = leaveOutCenturies(letterPlaces, words);
  const narrowCells = findNarrowCells(cells, words);
  const takesLetter = (cell: Box) => letterPlaces.has(cell) && !narrowCells.has(cell);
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
    const ownLabel = isCheck
      ? undefined
      : (labelInside(words, whole, dominant) ??
        captions.get(whole) ??
        (alone.has(whole) ? askedIn(words, whole) : undefined));
    const amount = isCheck || ownLabel || namesColumn(whole, cells, words) ? undefined : roomBeforeUnit(words, whole);
    const cell = ownLabel ? { ...whole, y2: ownLabel.y1 } : (amount ?? whole);
    const header = isCheck ? undefined : (ownLabel ?? headerAbove(words, cell));
    const inRow = words.find(
      (word) =>
        word.y1 < cell.y2 && word.y2 > cell.y1 && (word.x2 <= cell.x1 || word.x1 >= cell.x2) && isRealWord(word),
    );
    const headerSize = header && alone.has(whole) ? Math.max(header.size, ENTRY_SIZE) : header?.size;
    const rowSize = inRow?.size ?? Math.min(headerSize ?? dominant, dominant);
    const align = isCheck || takesLetter(whole) ? undefined : amount ? 'right' : alignOf(whole);
    const filled = isFilled(words, cell) || words.some((word) => runsInto(cell, word));
    const isPlain = !filled && !isCheck && !ownLabel && !letterPlaces.has(whole);
    const baseline = isPlain ? baselineOfRow(whole, cells, words) : undefined;
    return {
      ...cell,
      kind: isCheck ? 'check' : whole.y2 - whole.y1 > TALLEST_FIELD ? 'box' : 'cell',
      filled,
      label: isCheck
        ? undefined
        : wordLabel(ownLabel ? nameInside(words, whole, ownLabel) : (nameOf(whole) ?? columnName(words, cell, cells))),
      size: textSize(Math.min(ownLabel ? entrySize(dominant) : rowSize, largestSizeIn(cell))),
      ...(align && align !== 'left' ? { align } : undefined),
      ...(baseline !== undefined && { baseline }),
      ...(takesLetter(whole) && { letterPlaces: letterPlaces.get(whole), century: centuries.get(whole) }),
    };
  });
}

/** In text sizes: how far below the top of a row its first line stands at most, and what a second one needs beneath it. */
const [FIRST_LINE, SECOND_LINE] = [1.4, 1.45];

/** Where a row has room for more lines and its short texts stand at its top, a new one begins at their height. */
function baselineOfRow(cell: Box, cells: readonly Box[], words: readonly WordBox[]): number | undefined {
  const isInRow = (other: Box) => Math.abs(other.y1 - cell.y1) <= 1 && Math.abs(other.y2 - cell.y2) <= 1;
  const isFirstLine = ({ baseline, size }: WordBox) =>
    cell.y2 - baseline < FIRST_LINE * size && baseline - cell.y1 > SECOND_LINE * size;
  if (!words.some((word) => word.y1 > cell.y1 && word.y2 < cell.y2 + 1 && isFirstLine(word))) return undefined;
  const beside = cells.filter((other) => other !== cell && isInRow(other));
  const texts = beside.map((other) => words.filter((word) => centreIn(other, word) && isRealWord(word)));
  const isShort = (text: WordBox[]) =>
    text.length > 0 && text.every(({ baseline }) => Math.abs(baseline - text[0].baseline) < 1);
  const short = texts.filter(isShort).map(([first]) => first);
  return short.length > 0 && short.every(isFirstLine) ? short[0].baseline : undefined;
}

/** Above free cells or bare numbers, a "€" is the name of the column. */
function namesColumn({ x1, x2, y1 }: Box, cells: readonly Box[], words: readonly WordBox[]): boolean {
  const isNear = (a: number, b: number) => Math.abs(a - b) <= 1.5;
  const below = cells.find((other) => isNear(other.y2, y1) && isNear(other.x1, x1) && isNear(other.x2, x2));
  if (!below) return false;
  const texts = words.filter((word) => centreIn(below, word)).map(({ str }) => str);
  return !isFilled(words, below) || (texts.length > 0 && texts.every((text) => /^[\s\d.,+–-]+$/.test(text)));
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

/** A frame by itself with nothing but "Bemerkungen:" at its top has room for the answer. */
function askedIn(words: readonly WordBox[], frame: Box): WordBox | undefined {
  const [question, ...others] = words.filter((word) => centreIn(frame, word) && isRealWord(word));
  if (!question || others.length > 0 || !/\p{L}{2}.*[:?]\s*$/u.test(question.str)) return undefined;
  return question.y1 - frame.y1 > 2 * question.size && frame.y2 - question.y2 < question.size ? question : undefined;
}

/** "2" and "Empfänger" may come as two texts, but are one name. */
function nameInside(words: readonly WordBox[], cell: Box, caption: WordBox): Pick<WordBox, 'str'> {
  const line = words.filter((word) => centreIn(cell, word) && Math.abs(word.baseline - caption.baseline) < 1);
  return { str: line.map(({ str }) => str.trim()).join(' ') };
}

/** Texts begin so far behind the edge of a tall box, in points. */
const ENTRY_INSET = 4;

/** The room beneath the entries of boxes that name themselves in small print, for another line. */
export function findRests(cells: readonly Slot[], words: readonly WordBox[]): Slot[] {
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
export function entrySize(dominant: number): number {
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

/** The cells of tables and boxes in which people write, each named after what stands in it, its row and its column. */

import type { Box, Rect } from '../../pdf/geometry/rect.ts';
import { groupCells } from '../../pdf/text/table-cells.ts';
import type { FormPage } from './form-page.ts';
import { findLetterRows } from './letter-rows.ts';
import {
  boxArea,
  type CaptionedBox,
  captionInside,
  centreIn,
  dominantTextSize,
  isCheckCell,
  isFilled,
  isRealWord,
  smallPrint,
  textOf,
  type WordBox,
} from './word-boxes.ts';

export interface CellField {
  kind: 'checkbox' | 'text' | 'multiline';
  rect: Rect;
  label?: string;
  /** How many letters fit, each into a box of its own. */
  letters?: number;
}

/** Lines this close are the same. */
const TOLERANCE = 1.5;
/** Tables with fewer places to fill in are there to be read. */
const SMALLEST_OPEN_SHARE = 0.25;
/** Higher places take several lines. */
const ONE_LINE_HEIGHT = 40;
/** The size of a caption, as a share of the dominant one. */
const LARGE_CAPTION = 1.25;
/** Below each other in one column. */
const MOST_CAPTIONS = 2;
/** What is printed at the end of a place: "€", "km", "Std.". */
const LONGEST_UNIT = 4;

/** What is printed at its beginning: "+", "=", "€". */
const SIGN = /^\s*[^\p{L}\p{N}]{1,2}\s*$/u;

const isNear = (a: number, b: number) => Math.abs(a - b) <= TOLERANCE;

export function kindOfHeight(height: number): 'text' | 'multiline' {
  return height <= ONE_LINE_HEIGHT ? 'text' : 'multiline';
}

/** What the printed words leave free of a box, and what they call it; nothing when the box is there to be read. */
export function roomIn(
  words: readonly WordBox[],
  box: Box,
  dominant: number,
): { room: Box; label?: string } | undefined {
  const inside = words.filter((word) => centreIn(box, word) && isRealWord(word));
  if (inside.length === 0) return { room: box };
  const captioned = captionInside(
    inside.filter(({ size }) => size <= smallPrint(dominant)),
    box,
    dominant,
  );
  const { room = box, caption = [] } = captioned ?? {};
  const others = inside.filter((word) => !caption.includes(word));
  if (others.length === 0) return { room, label: textOf(caption) };
  const last = others.reduce((a, b) => (a.x2 > b.x2 ? a : b));
  if (others.some(({ baseline }) => Math.abs(baseline - last.baseline) > 1)) return undefined;
  if (/:\s*$/.test(last.str) && room.x2 - last.x2 >= 40) {
    return { room: { ...room, x1: last.x2 }, label: textOf([...others, ...caption]) };
  }
  if (inside.length === 1 && SIGN.test(last.str) && last.x1 - box.x1 < 10 && box.x2 - last.x2 >= 40) {
    return { room: { ...box, x1: last.x2 } };
  }
  const isUnit = inside.length === 1 && last.str.trim().length <= LONGEST_UNIT && last.x1 - box.x1 >= 40;
  return isUnit && last.x1 - box.x1 > 3 * (box.x2 - last.x2) ? { room: { ...box, x2: last.x1 } } : undefined;
}

const isLeftOf = (a: Box, b: Box) => isNear(a.x2, b.x1) && a.y1 < (b.y1 + b.y2) / 2 && a.y2 > (b.y1 + b.y2) / 2;
const isAbove = (a: Box, b: Box) => isNear(a.y1, b.y2) && a.x1 < (b.x1 + b.x2) / 2 && a.x2 > (b.x1 + b.x2) / 2;

/** The first cell with words in a direction. */
function firstNamed(
  table: readonly Box[],
  names: ReadonlyMap<Box, string>,
  from: Box,
  isNext: (other: Box, cell: Box) => boolean,
): Box | undefined {
  const next = table.find((other) => isNext(other, from));
  return !next || names.has(next) ? next : firstNamed(table, names, next, isNext);
}

/** "Montag: Beginn" where a row has several places, else the name of the row, else that of the column. */
function namesOfPlaces(
  table: readonly Box[],
  words: readonly WordBox[],
  places: ReadonlySet<Box>,
): (cell: Box) => string | undefined {
  const names = new Map<Box, string>();
  for (const cell of table) {
    const name = places.has(cell) ? undefined : textOf(words.filter((word) => centreIn(cell, word)));
    if (name && /[\p{L}\p{N}]/u.test(name)) names.set(cell, name);
  }
  // A row with numbers is one that is filled in already; it heads no columns.
  const values = [...names].flatMap(([cell, name]) => (isSpoken(name) ? [] : [cell]));
  const headers = new Map(
    [...names].filter(([cell]) => !values.some((value) => isNear(value.y1, cell.y1) && isNear(value.y2, cell.y2))),
  );
  const rowOf = new Map([...places].map((cell) => [cell, firstNamed(table, names, cell, isLeftOf)]));
  const sharers = (row: Box) => [...rowOf.values()].filter((other) => other === row).length;
  return (cell) => {
    const [row, header] = [rowOf.get(cell), firstNamed(table, headers, cell, isAbove)];
    // A wider cell is the heading of a part of the form.
    const isColumn = header && isNear(header.x1, cell.x1) && isNear(header.x2, cell.x2);
    const column = isColumn ? names.get(header) : header ? undefined : headingOver(table, words, cell);
    const rowName = row && names.get(row);
    if (row && column && sharers(row) > 1) return `${rowName}: ${column}`;
    return rowName && isSpoken(rowName) ? rowName : column;
  };
}

function isSpoken(name: string): boolean {
  return /\p{L}{2}/u.test(name);
}

/** The heading of a column that stands over its table, outside of the lines. */
function headingOver(table: readonly Box[], words: readonly WordBox[], cell: Box): string | undefined {
  const column = table.filter((other) => isNear(other.x1, cell.x1) && isNear(other.x2, cell.x2));
  if (column.length < 2) return undefined;
  let top = Math.max(...column.map(({ y2 }) => y2));
  const heading: WordBox[] = [];
  const above = words.filter((word) => {
    const middle = (word.x1 + word.x2) / 2;
    return word.y1 > top - 2 && middle > cell.x1 && middle < cell.x2 && isRealWord(word);
  });
  for (const word of above.sort((a, b) => a.y1 - b.y1)) {
    // A wider text is no heading of this column alone.
    if (word.y1 - top > 6 || word.x2 - word.x1 > cell.x2 - cell.x1 + 4) break;
    heading.push(word);
    top = Math.max(top, word.y2);
  }
  return textOf(heading);
}

/** The empty corner between the names of the rows and those of the columns. */
function isCorner(cell: Box, table: readonly Box[], places: ReadonlySet<Box>): boolean {
  if (table.some((other) => isLeftOf(other, cell) || isAbove(other, cell))) return false;
  const isHeader = (isNext: (a: Box, b: Box) => boolean) => {
    const next = table.find((other) => isNext(cell, other));
    return next !== undefined && !places.has(next);
  };
  return isHeader(isLeftOf) && isHeader(isAbove);
}

/**
 * Captions as large as the text around them. Where numbers stand in their place, or words in each row, the table is
 * there to be read.
 */
function findLargeCaptions(
  table: readonly Box[],
  words: readonly WordBox[],
  dominant: number,
): ReadonlyMap<Box, CaptionedBox> {
  const found = new Map<Box, CaptionedBox>();
  for (const cell of table) {
    const captioned = captionInside(words, cell, dominant, LARGE_CAPTION * dominant);
    if (captioned) found.set(cell, captioned);
  }
  const isNumber = ({ caption }: CaptionedBox) => !/\p{L}{2}/u.test(textOf(caption) ?? '');
  if ([...found.values()].some(isNumber)) return new Map();
  const rowsLike = (cell: Box) =>
    table.filter((other) => isNear(other.x1, cell.x1) && isNear(other.x2, cell.x2) && isFilled(words, other));
  return new Map([...found].filter(([cell]) => rowsLike(cell).length <= MOST_CAPTIONS));
}

function fieldsOfTable(
  table: Box[],
  shaded: ReadonlySet<Box>,
  words: readonly WordBox[],
  dominant: number,
): CellField[] {
  const largeCaptions = findLargeCaptions(table, words, dominant);
  const ticks = table.filter(isCheckCell);
  const holdsTick = (box: Box) => ticks.some((tick) => boxArea(tick) < 0.9 * boxArea(box) && centreIn(box, tick));
  const rooms = new Map(
    table.flatMap((cell) => {
      const room = shaded.has(cell) ? undefined : roomIn(words, cell, dominant);
      return room && !holdsTick(room.room) ? [[cell, room] as const] : [];
    }),
  );
  const isEmpty = (cell: Box) => rooms.get(cell)?.room === cell;
  // Only where every cell of the row has room for an entry.
  const readRows = table.filter((cell) => !rooms.has(cell) && !largeCaptions.has(cell));
  for (const cell of table) {
    const captioned = rooms.has(cell) || shaded.has(cell) ? undefined : largeCaptions.get(cell);
    const isNameOfNext = table.some((other) => isLeftOf(cell, other) && isEmpty(other));
    const isInReadRow = readRows.some((other) => isNear(other.y1, cell.y1) && isNear(other.y2, cell.y2));
    if (captioned && !holdsTick(captioned.room) && !isNameOfNext && !isInReadRow) {
      rooms.set(cell, { room: captioned.room, label: textOf(captioned.caption) });
    }
  }
  // Captions over an empty cell are the heading of its column.
  for (const [cell, { room, label }] of rooms) {
    const isColumn = (other: Box) =>
      isNear(other.x1, cell.x1) && isNear(other.x2, cell.x2) && isNear(other.y2, cell.y1);
    if (label && room !== cell && table.some((other) => isColumn(other) && isEmpty(other))) rooms.delete(cell);
  }
  // "Name:" in a cell of its own belongs to the empty one behind it.
  for (const [cell, { room }] of rooms) {
    if (room.x1 > cell.x1 && table.some((other) => isLeftOf(cell, other) && isEmpty(other))) rooms.delete(cell);
  }
  if (rooms.size < SMALLEST_OPEN_SHARE * table.length) return [];
  const places = new Set(rooms.keys());
  const nameOf = namesOfPlaces(table, words, places);
  return [...rooms].flatMap(([cell, { room, label }]): CellField[] => {
    const { x1, y1, x2, y2 } = room;
    if (isCheckCell(cell)) return [{ kind: 'checkbox', rect: [x1, y1, x2, y2], label: nameOf(cell) }];
    const [width, height] = [x2 - x1, y2 - y1];
    if (width < 22 || height < 10 || (table.length === 1 && width < 1.5 * height) || isCorner(cell, table, places)) {
      return [];
    }
    return [{ kind: kindOfHeight(height), rect: [x1 + 1, y1 + 1, x2 - 1, y2 - 1], label: label ?? nameOf(cell) }];
  });
}

/** Boxes for single letters as one field; where a gap or a printed letter parts them, as several. */
function letterFields(cells: readonly Box[], words: readonly WordBox[]): CellField[] {
  const boxes = [...findLetterRows(cells).keys()];
  const open = boxes.filter((box) => !isFilled(words, box)).sort((a, b) => b.y1 - a.y1 || a.x1 - b.x1);
  if (open.length < boxes.length / 2) return [];
  const groups: Box[][] = [];
  for (const box of open) {
    const last = groups.at(-1)?.at(-1);
    if (last && isNear(last.x2, box.x1) && isNear(last.y1, box.y1)) groups.at(-1)!.push(box);
    else groups.push([box]);
  }
  return groups.map((group) => {
    const [{ x1, y1, y2 }, { x2 }] = [group[0], group.at(-1)!];
    return { kind: 'text', rect: [x1, y1, x2, y2], letters: group.length };
  });
}

export function findCellFields(
  { cells, shaded }: Pick<FormPage, 'cells' | 'shaded'>,
  words: readonly WordBox[],
): CellField[] {
  const dominant = dominantTextSize(words);
  const letterBoxes = findLetterRows(cells);
  const tables = groupCells(
    cells.filter((cell) => !letterBoxes.has(cell)),
    TOLERANCE,
  );
  return [...letterFields(cells, words), ...tables.flatMap((table) => fieldsOfTable(table, shaded, words, dominant))];
}

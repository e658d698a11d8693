/** The cells of tables and boxes in which people write, each named after what stands in it, its row and its column. */

import type { Box, Rect } from '../../pdf/geometry/rect.ts';
import { groupCells } from '../../pdf/text/tables/table-cells.ts';
import { joinLines, joinNames } from './joined-text.ts';
import { findLetterRows, findNarrowCells } from './letter-rows.ts';
import {
  centreIn,
  dominantTextSize,
  isCheckCell,
  isFilled,
  isRealWord,
  labelInside,
  overlapArea,
  readingOrder,
  smallest,
  UNREAD,
  type WordBox,
  wordLabel,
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
/** So many cells without a word are a chart. The names of columns stand at most so far above them, in points. */
const [FEWEST_OF_CHART, HEAD_REACH] = [8, 16];
const FEWEST_BARS = 3;
/** Higher places take several lines. */
const ONE_LINE_HEIGHT = 40;
/** What is printed at the end of a place: "€", "km", "Std.". */
const LONGEST_UNIT = 4;
const UNIT = /^\s*(?:[€$£%]|EUR|CHF|[kcm]?m[²³]?|k?g|l|h|kWh|km\/h|Std\.?|Stk\.?|Uhr)\s*$/;
/** In points. */
const SHORTEST_ROOM = 40;
/** Beside its box. */
const YES_OR_NO = /^\P{L}*(?:ja|nein|yes|no)\P{L}*$/iu;
/** What is printed at its beginning. */
const SIGN = /^\s*[+=±€$£#]\s*$/;
/** Captions in a cell are written no larger, and leave at least so much room. */
const [LARGEST_CAPTION, LOWEST_ROOM] = [8.5, 9];

const isNear = (a: number, b: number) => Math.abs(a - b) <= TOLERANCE;

export function kindOfHeight(height: number): 'text' | 'multiline' {
  return height <= ONE_LINE_HEIGHT ? 'text' : 'multiline';
}

function textOf(words: readonly WordBox[]): string | undefined {
  // Some programs draw words twice to make them bold.
  const isAgain = (word: WordBox, index: number, all: readonly WordBox[]) =>
    all[index - 1]?.str === word.str && Math.abs(all[index - 1].x1 - word.x1) < 0.2 * word.size;
  const text = words
    .filter(({ str }) => str !== UNREAD)
    .sort(readingOrder)
    .filter((word, index, all) => !isAgain(word, index, all))
    .reduce((line, word, index, all) => {
      const before = all[index - 1];
      if (before && before.baseline - word.baseline > 0.5 * word.size) return joinLines(line.trim(), word.str.trim());
      const isJoined =
        before && Math.abs(before.baseline - word.baseline) < 1 && word.x1 - before.x2 < 0.15 * word.size;
      return line + (isJoined ? '' : ' ') + word.str;
    }, '');
  return wordLabel({ str: text.replace(/\s+/g, ' ').replace(/^[\s:;,.]+/, '') });
}

/** Small print at the top of a cell says what belongs below it, unless others in its row are full of text. */
export function captionIn(words: readonly WordBox[], box: Box): WordBox | undefined {
  const inside = words.filter((word) => centreIn(box, word) && isRealWord(word));
  const lowest = smallest(inside, ({ y1 }) => y1);
  if (!lowest) return undefined;
  const [above, below] = [box.y2 - Math.max(...inside.map(({ y2 }) => y2)), lowest.y1 - box.y1];
  const isSmall = inside.every(({ size }) => size <= LARGEST_CAPTION);
  const text = inside.map(({ str }) => str).join('');
  const isNumber = (text.match(/\d/g)?.length ?? 0) > 0.3 * text.length;
  return isSmall && !isNumber && below >= LOWEST_ROOM && below >= 1.2 * lowest.size && below > 2.5 * above
    ? lowest
    : undefined;
}

/** The room for an amount before a unit that stands alone in a cell, however far blanks have moved that to the right. */
export function roomBeforeUnit(words: readonly WordBox[], box: Box): Box | undefined {
  const [unit, ...others] = words.filter((word) => centreIn(box, word) && isRealWord(word));
  if (!unit || others.length > 0 || !UNIT.test(unit.str)) return undefined;
  const room = unit.x1 - box.x1;
  return room >= SHORTEST_ROOM && room > (box.x2 - box.x1) / 2 ? { ...box, x2: unit.x1 } : undefined;
}

/** What the printed words leave free of a box, and what they call it; nothing when the box is there to be read. */
export function roomIn(
  words: readonly WordBox[],
  box: Box,
  dominant: number,
): { room: Box; label?: string } | undefined {
  const inside = words.filter((word) => centreIn(box, word) && isRealWord(word));
  if (inside.length === 0) return { room: box };
  const print = labelInside(words, box, dominant) ?? captionIn(words, box);
  if (print) return { room: { ...box, y2: print.y1 }, label: textOf(inside) };
  const last = inside.reduce((a, b) => (a.x2 > b.x2 ? a : b));
  if (inside.some(({ baseline }) => Math.abs(baseline - last.baseline) > 1)) return undefined;
  if (/:\s*$/.test(last.str) && box.x2 - last.x2 >= 40) return { room: { ...box, x1: last.x2 }, label: textOf(inside) };
  if (inside.length > 1) return undefined;
  const amount = roomBeforeUnit(inside, box);
  if (amount) return { room: amount };
  const [before, behind] = [last.x1 - box.x1, box.x2 - last.x2];
  if (SIGN.test(last.str) && behind >= 25 && behind > 3 * before) return { room: { ...box, x1: last.x2 } };
  const isUnit = last.str.trim().length <= LONGEST_UNIT && !/\d/.test(last.str) && before >= SHORTEST_ROOM;
  return isUnit && before > 3 * behind ? { room: { ...box, x2: last.x1 } } : undefined;
}

const isLeftOf = (a: Box, b: Box) => isNear(a.x2, b.x1) && a.y1 < (b.y1 + b.y2) / 2 && a.y2 > (b.y1 + b.y2) / 2;
const isAbove = (a: Box, b: Box) => isNear(a.y1, b.y2) && a.x1 < (b.x1 + b.x2) / 2 && a.x2 > (b.x1 + b.x2) / 2;

const isWordy = (name: string) => /\p{L}{2}/u.test(name) && !/^[^\p{L}]*\d/u.test(name) && !UNIT.test(name);

/** The cells in a direction, the nearest first. */
function cellsFrom(table: readonly Box[], from: Box, isNext: (other: Box, cell: Box) => boolean): Box[] {
  const next = table.find((other) => isNext(other, from));
  return next ? [next, ...cellsFrom(table, next, isNext)] : [];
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
    if (name && /[\p{L}\d]/u.test(name)) names.set(cell, name);
  }
  const heightOf = ({ y1, y2 }: Box) => y2 - y1;
  /** The first of the named cells that stand together before the place: "Schrauben" before "rot" and "M8". */
  const rowName = (cell: Box): Box | undefined => {
    const row = cellsFrom(table, cell, isLeftOf);
    const from = row.findIndex((other) => names.has(other));
    if (from < 0) return undefined;
    const end = row.findIndex((other, index) => index > from && !names.has(other));
    const named = row.slice(from, end < 0 ? undefined : end);
    // A higher cell names several rows.
    const own = named.filter((other) => heightOf(other) < 1.5 * heightOf(cell));
    const wordy = own.findLast((other) => isWordy(names.get(other)!));
    if (wordy) return wordy;
    // A price before its total is an entry of its own column, and what it is the price of stands further ahead.
    const isEntry = end > 0 && named.every((other) => isWordy(columnName(other) ?? ''));
    return (isEntry && rowName(row[end])) || own.at(-1) || named[0];
  };
  const isHeadRow = (head: Box) =>
    table.every((other) => !isNear(other.y1, head.y1) || !isNear(other.y2, head.y2) || !places.has(other));
  const columnName = (cell: Box): string | undefined => {
    const column = cellsFrom(table, cell, isAbove);
    // A wider cell is the heading of a part of the form.
    const end = column.findIndex((other) => !isNear(other.x1, cell.x1) || !isNear(other.x2, cell.x2));
    const named = column.slice(0, end < 0 ? undefined : end).filter((other) => names.has(other));
    const wordy = named.filter((other) => isWordy(names.get(other)!));
    const head = wordy.find(isHeadRow) ?? wordy.at(-1) ?? named.at(-1);
    return head && names.get(head);
  };
  const nameBelow = (cell: Box) => {
    const below = table.find((other) => isAbove(cell, other));
    return below && isNear(below.x1, cell.x1) && isNear(below.x2, cell.x2) ? names.get(below) : undefined;
  };
  const rowOf = new Map([...places].map((cell) => [cell, rowName(cell)]));
  const sharers = (row: Box) => [...rowOf.values()].filter((other) => other === row).length;
  return (cell) => {
    const [row, column] = [rowOf.get(cell), columnName(cell)];
    // Where people sign, the names stand below the places.
    if (!row) return column ?? nameBelow(cell);
    return column && sharers(row) > 1 ? joinNames(names.get(row)!, column) : names.get(row);
  };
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

/** Units stand in line all down a column. What begins here and there is a figure in a picture, not yet read. */
function unreadFigures(rooms: ReadonlyMap<Box, { room: Box }>, words: readonly WordBox[]): Box[] {
  const before = [...rooms].filter(
    ([cell, { room }]) => room.x2 < cell.x2 && words.some((word) => word.str === UNREAD && centreIn(cell, word)),
  );
  return before
    .filter(([cell, { room }]) =>
      before.some(
        ([other, { room: otherRoom }]) =>
          isNear(other.x1, cell.x1) && isNear(other.x2, cell.x2) && Math.abs(otherRoom.x2 - room.x2) > 2 * TOLERANCE,
      ),
    )
    .map(([cell]) => cell);
}

function fieldsOfTable(all: readonly Box[], ticks: readonly Box[], words: readonly WordBox[], dominant: number) {
  // A tick box inside of a cell is no cell of the table.
  const inner = all.filter((cell) => isCheckCell(cell) && all.some((other) => other !== cell && holds(other, cell)));
  const table = all.filter((cell) => !inner.includes(cell));
  const inTable = [...inner, ...ticks.filter((tick) => !inner.some((known) => overlapArea(known, tick) > 0))];
  const ticksIn = (cell: Box) => (isCheckCell(cell) ? [] : inTable.filter((tick) => holds(cell, tick)));
  const rooms = new Map(
    table.flatMap((cell) => {
      const room = roomIn(words, cell, dominant);
      return room ? [[cell, room] as const] : [];
    }),
  );
  // "Name:" in a cell of its own belongs to the empty one behind it.
  const isEmpty = (cell: Box) => rooms.get(cell)?.room === cell;
  for (const cell of unreadFigures(rooms, words)) rooms.delete(cell);
  for (const [cell, { room, label }] of rooms) {
    if (
      label &&
      room.x1 > cell.x1 &&
      room.y2 === cell.y2 &&
      table.some((other) => isLeftOf(cell, other) && isEmpty(other))
    ) {
      rooms.delete(cell);
    }
  }
  const loose = inner.map((tick): CellField => ({ kind: 'checkbox', rect: rectOf(tick) }));
  if (table.length >= FEWEST_OF_CHART && isWordless(table, words)) return loose;
  if (rooms.size < SMALLEST_OPEN_SHARE * table.length) return loose;
  // Answers to choose from name neither a row nor a column.
  const isAnswer = (cell: Box) => {
    const count = ticksIn(cell).length;
    return count > 1 || (count === 1 && YES_OR_NO.test(textOf(words.filter((word) => centreIn(cell, word))) ?? ''));
  };
  const places = new Set([...rooms.keys(), ...table.filter(isAnswer)]);
  const nameOf = namesOfPlaces(table, words, places);
  const fields = [...rooms].flatMap(([cell, { room, label }]): CellField[] => {
    const { x1, y1, x2, y2 } = room;
    if (isCheckCell(cell)) return [{ kind: 'checkbox', rect: [x1, y1, x2, y2], label: nameOf(cell) }];
    const within = ticksIn(cell);
    if (within.length > 0) {
      const isAlone = within.length === 1 && !isFilled(words, cell);
      return isAlone ? [{ kind: 'checkbox', rect: rectOf(within[0]), label: nameOf(cell) }] : [];
    }
    const [width, height] = [x2 - x1, y2 - y1];
    if (width < 22 || height < 10 || (table.length === 1 && width < 1.5 * height) || isCorner(cell, table, places)) {
      return [];
    }
    return [{ kind: kindOfHeight(height), rect: [x1 + 1, y1 + 1, x2 - 1, y2 - 1], label: label ?? nameOf(cell) }];
  });
  return [...fields, ...loose];
}

/** Neither in it nor right above it, as the bars of a chart and the lines behind them. */
function isWordless(table: readonly Box[], words: readonly WordBox[]): boolean {
  // In a picture, a bar passes for a word that fills its cell.
  const isBar = (word: WordBox) => table.some(({ x1, y1 }) => word.x1 === x1 && word.y1 === y1);
  const [left, right] = [Math.min(...table.map(({ x1 }) => x1)), Math.max(...table.map(({ x2 }) => x2))];
  const [bottom, top] = [Math.min(...table.map(({ y1 }) => y1)), Math.max(...table.map(({ y2 }) => y2))];
  const hasBars = words.filter(isBar).length >= FEWEST_BARS;
  const around = { x1: left, y1: bottom, x2: right, y2: top + (hasBars ? 0 : HEAD_REACH) };
  return !words.some((word) => isRealWord(word) && centreIn(around, word) && !isBar(word));
}

const rectOf = ({ x1, y1, x2, y2 }: Box): Rect => [x1, y1, x2, y2];
const holds = (outer: Box, { x1, y1, x2, y2 }: Box) => outer.x1 < x1 && outer.x2 > x2 && outer.y1 < y1 && outer.y2 > y2;

/**
 * Boxes for single letters as one field; where a gap or a printed letter parts them, as several. The days of a month
 * take an entry each.
 */
function letterFields(cells: readonly Box[], words: readonly WordBox[]): CellField[] {
  const boxes = [...findLetterRows(cells).keys()];
  const open = boxes.filter((box) => !isFilled(words, box)).sort((a, b) => b.y1 - a.y1 || a.x1 - b.x1);
  if (open.length < boxes.length / 2) return [];
  const gapBefore = (box: Box) => {
    const ends = boxes.filter((other) => isNear(other.y1, box.y1) && other.x2 <= box.x1 + TOLERANCE);
    return box.x1 - Math.max(...ends.map(({ x2 }) => x2));
  };
  // Boxes may stand a little apart; groups of them stand further apart.
  const gaps = open
    .map(gapBefore)
    .filter(Number.isFinite)
    .sort((a, b) => a - b);
  const usualGap = gaps[gaps.length >> 1] ?? 0;
  const narrow = findNarrowCells(cells, words);
  const groups: Box[][] = [];
  for (const box of open) {
    const last = groups.at(-1)?.at(-1);
    if (
      last &&
      !narrow.has(box) &&
      !narrow.has(last) &&
      box.x1 - last.x2 <= usualGap + TOLERANCE &&
      isNear(last.y1, box.y1)
    )
      groups.at(-1)!.push(box);
    else groups.push([box]);
  }
  return groups.map((group) => {
    const [{ x1, y1, y2 }, { x2 }] = [group[0], group.at(-1)!];
    const field: CellField = { kind: 'text', rect: [x1, y1, x2, y2] };
    return narrow.has(group[0]) ? field : { ...field, letters: group.length };
  });
}

/** `ticks` are the tick boxes that are no cells. */
export function findCellFields(cells: readonly Box[], ticks: readonly Box[], words: readonly WordBox[]): CellField[] {
  const dominant = dominantTextSize(words);
  const letterBoxes = findLetterRows(cells);
  const tables = groupCells(
    cells.filter((cell) => !letterBoxes.has(cell)),
    TOLERANCE,
  );
  return [...letterFields(cells, words), ...tables.flatMap((table) => fieldsOfTable(table, ticks, words, dominant))];
}

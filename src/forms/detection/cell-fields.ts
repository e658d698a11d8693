/** The cells of tables and boxes in which people write, each named after what stands in it, its row and its column. */

import type { Box, Rect } from '../../pdf/geometry/rect.ts';
import { groupCells } from '../../pdf/text/table-cells.ts';
import { findLetterRows } from './letter-rows.ts';
import {
  centreIn,
  dominantTextSize,
  isCheckCell,
  isFilled,
  isRealWord,
  labelInside,
  readingOrder,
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
/** Higher places take several lines. */
const ONE_LINE_HEIGHT = 40;
/** What is printed at the end of a place: "€", "km", "Std.". */
const LONGEST_UNIT = 4;

const isNear = (a: number, b: number) => Math.abs(a - b) <= TOLERANCE;

export function kindOfHeight(height: number): 'text' | 'multiline' {
  return height <= ONE_LINE_HEIGHT ? 'text' : 'multiline';
}

function textOf(words: readonly WordBox[]): string | undefined {
  const text = [...words].sort(readingOrder).reduce((line, word, index, all) => {
    const before = all[index - 1];
    const isJoined = before && Math.abs(before.baseline - word.baseline) < 1 && word.x1 - before.x2 < 0.15 * word.size;
    return line + (isJoined ? '' : ' ') + word.str;
  }, '');
  return wordLabel({ str: text.replace(/\s+/g, ' ').trim() });
}

/** What the printed words leave free of a box, and what they call it; nothing when the box is there to be read. */
export function roomIn(
  words: readonly WordBox[],
  box: Box,
  dominant: number,
): { room: Box; label?: string } | undefined {
  const inside = words.filter((word) => centreIn(box, word) && isRealWord(word));
  if (inside.length === 0) return { room: box };
  const print = labelInside(words, box, dominant);
  if (print) return { room: { ...box, y2: print.y1 }, label: textOf(inside) };
  const last = inside.reduce((a, b) => (a.x2 > b.x2 ? a : b));
  if (inside.some(({ baseline }) => Math.abs(baseline - last.baseline) > 1)) return undefined;
  if (/:\s*$/.test(last.str) && box.x2 - last.x2 >= 40) return { room: { ...box, x1: last.x2 }, label: textOf(inside) };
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
    if (name) names.set(cell, name);
  }
  const rowOf = new Map([...places].map((cell) => [cell, firstNamed(table, names, cell, isLeftOf)]));
  const sharers = (row: Box) => [...rowOf.values()].filter((other) => other === row).length;
  return (cell) => {
    const [row, header] = [rowOf.get(cell), firstNamed(table, names, cell, isAbove)];
    // A wider cell is the heading of a part of the form.
    const isColumn = header && isNear(header.x1, cell.x1) && isNear(header.x2, cell.x2);
    const column = isColumn ? names.get(header) : undefined;
    if (!row) return column;
    return column && sharers(row) > 1 ? `${names.get(row)}: ${column}` : names.get(row);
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

function fieldsOfTable(table: Box[], words: readonly WordBox[], dominant: number): CellField[] {
  const rooms = new Map(
    table.flatMap((cell) => {
      const room = roomIn(words, cell, dominant);
      return room ? [[cell, room] as const] : [];
    }),
  );
  // "Name:" in a cell of its own belongs to the empty one behind it.
  const isEmpty = (cell: Box) => rooms.get(cell)?.room === cell;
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

export function findCellFields(cells: readonly Box[], words: readonly WordBox[]): CellField[] {
  const dominant = dominantTextSize(words);
  const letterBoxes = findLetterRows(cells);
  const tables = groupCells(
    cells.filter((cell) => !letterBoxes.has(cell)),
    TOLERANCE,
  );
  return [...letterFields(cells, words), ...tables.flatMap((table) => fieldsOfTable(table, words, dominant))];
}

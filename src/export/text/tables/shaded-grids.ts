/**
 * Tables without lines whose every other row is shaded: the edges of the shaded cells show where all cells are, also those
 * of the rows between.
 */

import { median } from '../../../formats/arithmetic.ts';
import type { Box } from '../../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { wholeLines } from '../../../pdf/text/tables/ruled-tables.ts';
import type { Rulings } from '../../../pdf/text/tables/rulings.ts';
import { isNumeric } from './cells/numeric-text.ts';

/** In points; what is smaller is a line or a sign. */
const SMALLEST_CELL = 5;
/** In points, between the cells of a row. */
const TOUCHING = 1.5;
const FEWEST_BANDS = 2;
/** In points. */
const TALLEST_ROW = 120;
/** In text sizes, between the lines of one text. */
const WIDEST_PITCH = 1.45;
/** Of the usual room between an edge and the text, in points. */
const SAME_ROOM = 2.5;

/** The shaded cells of one row, from left to right. */
interface Band extends Box {
  cells: Box[];
}

interface Source {
  items: readonly PageTextItem[];
  rulings: Rulings;
}

/** What is written in a row, by column. */
type Texts = PageTextItem[][];

const topOf = ({ transform: [, , c, d, , y] }: PageTextItem) => y + Math.hypot(c, d);
const sizeOf = ({ transform: [, , c, d] }: PageTextItem) => Math.hypot(c, d);

function bandsOf(boxes: readonly Box[]): Band[] {
  const bands: Band[] = [];
  const cells = boxes.filter(({ x1, y1, x2, y2 }) => Math.min(x2 - x1, y2 - y1) > SMALLEST_CELL);
  // Some programs paint every cell twice.
  const known = new Set<string>();
  for (const cell of cells.toSorted((a, b) => b.y2 - a.y2 || a.x1 - b.x1)) {
    const place = [cell.x1, cell.y1, cell.x2, cell.y2].map(Math.round).join();
    if (known.has(place)) continue;
    known.add(place);
    const band = bands.findLast(
      ({ x2, y1, y2 }) => Math.abs(cell.x1 - x2) < TOUCHING && Math.abs(cell.y1 - y1) < 1 && Math.abs(cell.y2 - y2) < 1,
    );
    if (band) {
      band.cells.push(cell);
      band.x2 = cell.x2;
    } else bands.push({ ...cell, cells: [cell] });
  }
  return bands.filter((band) => band.cells.length > 1);
}

const haveSameCells = (a: Band, b: Band) =>
  a.cells.length === b.cells.length &&
  a.cells.every(({ x1, x2 }, index) => Math.abs(x1 - b.cells[index].x1) + Math.abs(x2 - b.cells[index].x2) < 2);

/** The texts between two heights by column; `undefined` where one doesn't keep to its column. */
function textsIn(items: readonly PageTextItem[], { cells, x1, x2 }: Band, bottom: number, top: number) {
  const texts: Texts = cells.map(() => []);
  for (const item of items) {
    const [left, right, y] = [item.transform[4], item.transform[4] + item.width, item.transform[5]];
    if (!item.str.trim() || y < bottom || y > top || right < x1 || left > x2) continue;
    const column = cells.findIndex((cell) => left > cell.x1 - 1 && right < cell.x2 + 1);
    if (column < 0) return undefined;
    texts[column].push(item);
  }
  return texts;
}

const linesOf = (items: readonly PageTextItem[]) => [
  ...new Set(items.map(({ transform }) => Math.round(transform[5]))),
];

/** Whether the texts are those of one row: no column has several numbers below each other, nor all of them as many lines. */
function areOneRow(texts: Texts): boolean {
  const filled = texts.filter(({ length }) => length > 0);
  const counts = filled.map((items) => linesOf(items).length);
  const numbers = filled.map((items) => linesOf(items.filter(({ str }) => isNumeric(str.trim()))).length);
  return filled.length > 1 && Math.max(...numbers) < 2 && (Math.max(...counts) < 2 || Math.min(...counts) === 1);
}

/** Between the text of a row and its edges, in points. */
interface Rooms {
  above: number;
  below: number;
}

/** In points; a line at the edge of a shaded row is none of the next. */
const NEAREST_LINE = 4;

/**
 * Where the row without shade ends that stands above or below all others: at the line across the table, or with its texts.
 * `undefined` where none does, and NaN where there is more than a row.
 */
function endOfRow(source: Source, band: Band, isAbove: boolean, rooms: Rooms): number | undefined {
  const { items, rulings } = source;
  const edge = isAbove ? band.y2 : band.y1;
  const sign = isAbove ? 1 : -1;
  const near = items
    .filter(({ str, transform: [, , , , x, y] }) => {
      return str.trim() && x > band.x1 - 1 && x < band.x2 && (isAbove ? y > edge : y < edge);
    })
    .sort((a, b) => sign * (a.transform[5] - b.transform[5]));
  const [first] = near;
  const gap = first && (isAbove ? first.transform[5] - edge : edge - topOf(first));
  if (!first || gap > (isAbove ? rooms.below : rooms.above) + SAME_ROOM) return undefined;
  const lines = wholeLines(rulings.horizontal)
    .filter(({ at, from, to }) => from < band.x1 + 2 && to > band.x2 - 2 && sign * (at - edge) > -NEAREST_LINE)
    .sort((a, b) => sign * (a.at - b.at));
  const line = lines.find(({ at }) => sign * (at - edge) > NEAREST_LINE);
  let last = first;
  for (const item of near) {
    const isBehind = line && sign * (item.transform[5] - line.at) > 0;
    if (isBehind || Math.abs(item.transform[5] - last.transform[5]) > WIDEST_PITCH * sizeOf(last)) break;
    last = item;
  }
  const end = isAbove ? topOf(last) + 1 : last.transform[5] - 0.3 * sizeOf(last);
  const texts = textsIn(items, band, Math.min(edge, end), Math.max(edge, end));
  // A paragraph can begin right below the last line.
  if (!texts && !isAbove && lines.length > 0 && !line) return undefined;
  // Behind it can stand the sums, whose cells are wider.
  const next = near[near.indexOf(last) + 1];
  const step = next && Math.abs(next.transform[5] - last.transform[5]) - sizeOf(isAbove ? last : next);
  const isLast = line || !next || step > rooms.above + rooms.below + SAME_ROOM;
  return isLast && texts && areOneRow(texts) ? end : Number.NaN;
}

/** Shaded rows with the same cells, as far as they are those of one table. */
function stacksOf(bands: readonly Band[]): Band[][] {
  const stacks: Band[][] = [];
  for (const band of bands) {
    const isNext = (stack: readonly Band[]) =>
      haveSameCells(stack[0], band) && stack[stack.length - 1].y1 - band.y2 < TALLEST_ROW;
    const stack = stacks.find(isNext);
    if (stack) stack.push(band);
    else stacks.push([band]);
  }
  return stacks.filter(({ length }) => length >= FEWEST_BANDS);
}

/** In text sizes. */
const NEAREST_NAMES = 2.5;

/** Whether texts stand beside each other right above a table, as names of its columns or of groups of these. */
function isHeaded(items: readonly PageTextItem[], { x1, x2 }: Band, top: number): boolean {
  const above = items
    .filter((item) => {
      const [x, y] = item.transform.slice(4);
      return item.str.trim() && x > x1 - 1 && x < x2 && y > top - 1 && y < top + NEAREST_NAMES * sizeOf(item);
    })
    .sort((a, b) => a.transform[4] - b.transform[4]);
  return above.some((item, index) => {
    const before = above[index - 1];
    const isBeside = before && Math.abs(before.transform[5] - item.transform[5]) < 1;
    return isBeside && item.transform[4] - before.transform[4] - before.width > sizeOf(item);
  });
}

/** The heights at which the rows of a table end, from top to bottom; `undefined` where its shade doesn't tell them. */
function edgesOfRows(stack: readonly Band[], bands: readonly Band[], source: Source): number[] | undefined {
  const { items } = source;
  const [first, last] = [stack[0], stack[stack.length - 1]];
  const edges = stack.flatMap(({ y1, y2 }, index) => (stack[index - 1]?.y1 - y2 < TOUCHING ? [y1] : [y2, y1]));
  const isRow = (bottom: number, index: number) => {
    const texts = textsIn(items, first, bottom, edges[index]);
    return texts !== undefined && areOneRow(texts);
  };
  // As the names of groups of columns.
  const isBeside = (other: Band) =>
    !stack.includes(other) &&
    (Math.abs(other.y1 - first.y2) < TOUCHING || Math.abs(other.y2 - last.y1) < TOUCHING) &&
    other.x1 < first.x2 &&
    other.x2 > first.x1;
  if (bands.some(isBeside) || !edges.slice(1).every(isRow)) return undefined;
  const rooms = stack.map((band) => {
    const texts = textsIn(items, first, band.y1, band.y2)!.flat();
    const lowest = Math.min(...texts.map(({ transform }) => transform[5]));
    return { above: band.y2 - Math.max(...texts.map(topOf)), below: lowest - band.y1 };
  });
  const usual = { above: median(rooms.map(({ above }) => above))!, below: median(rooms.map(({ below }) => below))! };
  const [top, bottom] = [endOfRow(source, first, true, usual), endOfRow(source, last, false, usual)];
  const heights = [top, ...edges, bottom].filter((height) => height !== undefined);
  if (heights.some(Number.isNaN)) return undefined;
  // The same above a first row without shade, as one of units.
  const isAboveTop = (other: Band) =>
    !stack.includes(other) &&
    other.y1 > heights[0] - 1 &&
    other.y1 < heights[0] + usual.above + SAME_ROOM &&
    other.x1 > first.x1 + 1 &&
    other.x1 < first.x2;
  if (bands.some(isAboveTop)) return undefined;
  // Rows of one line each are told apart without their shade, and then so are the names above them.
  const isWrapped = (end: number, index: number) =>
    textsIn(items, first, end, edges[index])!.some((texts) => linesOf(texts).length > 1);
  return isHeaded(items, first, heights[0]) && !edges.slice(1).some(isWrapped) ? undefined : heights;
}

/** With the lines that would be drawn around the cells of such tables. */
export function withShadedGrids(rulings: Rulings, boxes: readonly Box[], items: readonly PageTextItem[]): Rulings {
  const bands = bandsOf(boxes);
  const [horizontal, vertical] = [[...rulings.horizontal], [...rulings.vertical]];
  for (const stack of stacksOf(bands)) {
    const heights = edgesOfRows(stack, bands, { items, rulings });
    if (!heights) continue;
    const [{ x1, x2, cells }] = stack;
    horizontal.push(...heights.map((at) => ({ at, from: x1, to: x2 })));
    const [from, to] = [heights[heights.length - 1], heights[0]];
    vertical.push(...[x1, ...cells.map((cell) => cell.x2)].map((at) => ({ at, from, to })));
  }
  return { ...rulings, horizontal, vertical };
}

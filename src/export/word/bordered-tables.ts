/** Tables whose lines and coloured cells Word can draw itself, so that these grow and move with their texts. */

import type { DrawnCell, DrawnGrid } from '../layout/drawn-grids.ts';
import type { PaintedArea } from '../layout/painted-areas.ts';
import type { LayoutPage, LayoutParagraph } from '../layout/paragraphs/layout-paragraphs.ts';
import { paragraphBottom, paragraphLeft, paragraphRight, paragraphTop } from '../layout/paragraphs/paragraph-box.ts';
import { canFollowTab, joinWithTab } from './tabbed-lines.ts';

export interface Border {
  /** In points. */
  width: number;
  color: string;
}

export type Side = 'top' | 'left' | 'bottom' | 'right';

export interface BorderedCell extends DrawnCell {
  paragraphs: LayoutParagraph[];
  borders: Partial<Record<Side, Border>>;
  fill?: string;
}

export interface BorderedTable extends DrawnGrid {
  cells: BorderedCell[];
  /** What it draws of the page's picture lies between these distances from the page's top; undefined for nothing. */
  drawn?: [from: number, to: number];
}

export interface FilledGrid extends DrawnGrid {
  cells: (DrawnCell & { paragraphs: LayoutParagraph[] })[];
}

const halfBorder = (cells: readonly BorderedCell[], side: Side) =>
  Math.max(0, ...cells.map(({ borders }) => borders[side]?.width ?? 0)) / 2;

/** With the outer halves of its borders, from the page's top. */
export function extentOf({ ys, cells }: BorderedTable): [top: number, bottom: number] {
  const last = ys.length - 1;
  return [
    ys[0] -
      halfBorder(
        cells.filter(({ row }) => row === 0),
        'top',
      ),
    ys[last] +
      halfBorder(
        cells.filter(({ row, rows }) => row + rows === last),
        'bottom',
      ),
  ];
}

/** In points: thicker areas are no lines. */
export const THICKEST_LINE = 3;
/** In points, between a line and where cells meet. */
const NEAR = 2;
/** Of a cell's side or ground: what covers less is something else, and even less is nothing. */
const [WHOLE, NOTHING] = [0.85, 0.1];
/** In points: what a line reaches beyond its place on the picture. */
const BLUR = 0.6;

const WHITE = 'FFFFFF';

type Span = [from: number, to: number];

const shared = ([from, to]: Span, [start, end]: Span) => Math.max(0, Math.min(to, end) - Math.max(from, start));

/** What lines on the same place cover together. */
function joinedSpans(spans: readonly Span[]): Span[] {
  const joined: Span[] = [];
  for (const [from, to] of spans.toSorted((a, b) => a[0] - b[0])) {
    const last = joined.at(-1);
    if (last && from <= last[1] + NEAR) last[1] = Math.max(last[1], to);
    else joined.push([from, to]);
  }
  return joined;
}

const isNear = (places: readonly number[], to: number) => places.some((at) => Math.abs(at - to) <= NEAR);

const spansOf = (places: readonly number[]) => places.slice(1).map((to, index): Span => [places[index], to]);

interface Line {
  at: number;
  span: Span;
  border: Border;
}

/**
 * The borders on each of `places`, one for each of `slots`; undefined where a line has another place or covers a part of
 * a cell.
 */
function bordersOn(places: readonly number[], slots: readonly Span[], lines: readonly Line[]) {
  const found = places.map((): (Border | undefined)[] => slots.map(() => undefined));
  const on = places.map((): Line[] => []);
  for (const line of lines) {
    const place = places.findIndex((at) => Math.abs(at - line.at) <= NEAR);
    if (place < 0) return undefined;
    on[place].push(line);
  }
  for (const [place, own] of on.entries()) {
    const covered = joinedSpans(own.map(({ span }) => span));
    for (const [index, slot] of slots.entries()) {
      const share = covered.reduce((sum, span) => sum + shared(span, slot), 0) / (slot[1] - slot[0]);
      if (share > NOTHING && share < WHOLE) return undefined;
      if (share >= WHOLE) found[place][index] = own.findLast(({ span }) => shared(span, slot) > 0)!.border;
    }
    const [first, last] = [slots[0][0], slots[slots.length - 1][1]];
    if (covered.some(([from, to]) => from < first - NEAR - 1 || to > last + NEAR + 1)) return undefined;
  }
  return found;
}

/** The colour of each place in the grid; undefined where an area covers a part of one. */
function groundOf(rows: readonly Span[], columns: readonly Span[], areas: readonly PaintedArea[]) {
  const found = rows.map((): (string | undefined)[] => columns.map(() => undefined));
  const [left, right] = [columns[0][0], columns[columns.length - 1][1]];
  for (const [row, height] of rows.entries()) {
    const own = areas.filter(({ y1, y2 }) => shared([y1, y2], height) > NOTHING * (height[1] - height[0]));
    if (own.some(({ y1, y2 }) => shared([y1, y2], height) < WHOLE * (height[1] - height[0]))) return undefined;
    if (own.some(({ x1, x2, color }) => color !== WHITE && (x1 < left - NEAR - 1 || x2 > right + NEAR + 1)))
      return undefined;
    for (const color of new Set(own.map((area) => area.color))) {
      const covered = joinedSpans(own.filter((area) => area.color === color).map(({ x1, x2 }): Span => [x1, x2]));
      for (const [column, width] of columns.entries()) {
        const share = covered.reduce((sum, span) => sum + shared(span, width), 0) / (width[1] - width[0]);
        if (share > NOTHING && share < WHOLE) return undefined;
        if (share >= WHOLE) found[row][column] = color;
      }
    }
  }
  return found;
}

/** `grid` with what the page paints there; undefined where that is more than borders and colours of whole cells. */
export function withBorders(grid: FilledGrid, painted: readonly PaintedArea[]): BorderedTable | undefined {
  const { xs, ys } = grid;
  const [top, bottom] = [ys[0], ys[ys.length - 1]];
  const [left, right] = [xs[0], xs[xs.length - 1]];
  const own = painted.filter(({ y1, y2 }) => y2 > top - NEAR && y1 < bottom + NEAR);
  // White under everything is the paper.
  const first = own.findIndex(({ color }) => color !== WHITE);
  const areas = first < 0 ? [] : own.slice(first);
  if (areas.length === 0 || areas.some(({ color }) => !color)) return undefined;
  if (areas.some(({ x1, x2 }) => x2 < left - NEAR || x1 > right + NEAR)) return undefined;
  const [horizontal, vertical]: [Line[], Line[]] = [[], []];
  const grounds: PaintedArea[] = [];
  for (const area of areas) {
    const { x1, x2, color = WHITE } = area;
    const [y1, y2] = [Math.max(area.y1, top - NEAR), Math.min(area.y2, bottom + NEAR)];
    const [width, height] = [x2 - x1, area.y2 - area.y1];
    if (Math.max(width, height) <= THICKEST_LINE) {
      // The corner where two lines meet; elsewhere, it is a dot of a dotted one.
      const isCorner = isNear(xs, (x1 + x2) / 2) && isNear(ys, (y1 + y2) / 2);
      if (!isCorner) return undefined;
      continue;
    }
    if (height <= THICKEST_LINE)
      horizontal.push({ at: (y1 + y2) / 2, span: [x1, x2], border: { width: height, color } });
    else if (width <= THICKEST_LINE) vertical.push({ at: (x1 + x2) / 2, span: [y1, y2], border: { width, color } });
    else if (area.y1 > bottom - NEAR || area.y2 < top + NEAR) return undefined;
    else grounds.push({ ...area, y1, y2 });
  }
  const [rows, columns] = [spansOf(ys), spansOf(xs)];
  const across = bordersOn(ys, columns, horizontal);
  const upright = bordersOn(xs, rows, vertical);
  const ground = groundOf(rows, columns, grounds);
  if (!across || !upright || !ground) return undefined;
  const cells = grid.cells.map((cell): BorderedCell => {
    const [endRow, endColumn] = [cell.row + cell.rows, cell.column + cell.columns];
    const borders = {
      top: across[cell.row][cell.column],
      left: upright[cell.column][cell.row],
      bottom: across[endRow][cell.column],
      right: upright[endColumn][cell.row],
    };
    return { ...cell, borders, fill: ground[cell.row][cell.column] };
  });
  const drawn: Span = [
    Math.min(top, ...horizontal.map(({ at, border }) => at - border.width / 2)) - BLUR,
    Math.max(bottom, ...horizontal.map(({ at, border }) => at + border.width / 2)) + BLUR,
  ];
  return { xs, ys, cells, drawn };
}

/** Without the room above a line that is set with wide spacing. */
const topOfLetters = ({ baseline, size }: LayoutParagraph) => baseline - size;

const middleOf = (paragraph: LayoutParagraph) => ({
  x: (paragraphLeft(paragraph) + paragraphRight(paragraph)) / 2,
  y: (topOfLetters(paragraph) + paragraphBottom(paragraph)) / 2,
});

/** Texts of a cell below each other; undefined where they cover each other. */
function stacked(paragraphs: readonly LayoutParagraph[]): LayoutParagraph[] | undefined {
  const stack: LayoutParagraph[] = [];
  for (const paragraph of paragraphs.toSorted((a, b) => a.baseline - b.baseline || a.x - b.x)) {
    const last = stack.at(-1);
    if (last && canFollowTab(last, paragraph)) stack[stack.length - 1] = joinWithTab(last, paragraph);
    else if (last && paragraphBottom(last) - paragraphTop(paragraph) > 0.25 * paragraph.size) return undefined;
    else stack.push(paragraph);
  }
  return stack;
}

/** Those on the height of a grid. */
const textsBeside = ({ ys }: Pick<DrawnGrid, 'ys'>, texts: readonly LayoutParagraph[]) =>
  texts.filter((text) => paragraphBottom(text) > ys[0] + NEAR && topOfLetters(text) < ys[ys.length - 1] - NEAR);

/** The texts of a page in the cells of a grid; undefined where some stand beside it or reach over a cell's side. */
function filledGrid({ xs, ys, cells }: DrawnGrid, texts: readonly LayoutParagraph[]): FilledGrid | undefined {
  const own = textsBeside({ ys }, texts);
  const within = cells.map((cell) => {
    const [x1, x2] = [xs[cell.column], xs[cell.column + cell.columns]];
    const [y1, y2] = [ys[cell.row], ys[cell.row + cell.rows]];
    const inside = own.filter((text) => {
      const { x, y } = middleOf(text);
      return x > x1 && x < x2 && y > y1 && y < y2;
    });
    const fits = inside.every(
      (text) =>
        !text.center &&
        !text.pale &&
        text.column === undefined &&
        paragraphLeft(text) > x1 - NEAR &&
        paragraphRight(text) < x2 + NEAR &&
        paragraphTop(text) > y1 - NEAR - 1 &&
        paragraphBottom(text) < y2 + NEAR + 1,
    );
    return { cell, inside, paragraphs: fits ? stacked(inside) : undefined };
  });
  if (own.length === 0 || within.reduce((sum, { inside }) => sum + inside.length, 0) !== own.length) return undefined;
  const filled = within.flatMap(({ cell, paragraphs }) => (paragraphs ? { ...cell, paragraphs } : []));
  return filled.length === cells.length ? { xs, ys, cells: withGaps(filled, xs.length - 1, ys.length - 1) } : undefined;
}

/** Lines can leave places without a cell. */
function withGaps(cells: FilledGrid['cells'], columns: number, rows: number): FilledGrid['cells'] {
  const isCovered = (row: number, column: number) =>
    cells.some(
      (cell) =>
        row >= cell.row && row < cell.row + cell.rows && column >= cell.column && column < cell.column + cell.columns,
    );
  const places = Array.from({ length: rows * columns }, (_, index) => [Math.floor(index / columns), index % columns]);
  const gaps = places.filter(([row, column]) => !isCovered(row, column));
  return [...cells, ...gaps.map(([row, column]) => ({ row, column, rows: 1, columns: 1, paragraphs: [] }))];
}

/** The tables of a page with lines around every cell. */
export function borderedTables({ areas, grids = [], paras }: LayoutPage): Map<BorderedTable, LayoutParagraph[]> {
  const found = new Map<BorderedTable, LayoutParagraph[]>();
  for (const grid of areas ? grids : []) {
    const filled = filledGrid(grid, paras);
    if (!filled) continue;
    // A picture beside or in it keeps the lines on the picture of the page.
    const table = withBorders(filled, areas!) ?? {
      ...filled,
      cells: filled.cells.map((cell) => ({ ...cell, borders: {} })),
    };
    found.set(table, textsBeside(grid, paras));
  }
  return found;
}

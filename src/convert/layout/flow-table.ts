/** Tables across pages: columns that suit their words, the header on every page, frames around what is there. */

import type { PDFImage } from '@cantoo/pdf-lib';
import { breathe } from '../../pdf/pause.ts';
import { SHEET_GRID_PROPERTIES } from '../../pdf/text/sheet-cells.ts';
import { area, frame, line } from '../../pdf/typesetting/page-ink.ts';
import type { LayoutToken } from '../../pdf/typesetting/typesetter.ts';
import type { FlowCell, FlowImage, FlowTable } from '../flow-document.ts';
import { drawFigure, pictureSize } from './document-parts.ts';
import { addNode, type FlowLayout, type StructNode } from './flow-layout.ts';
import { FLOW_HEADER_FILL, FLOW_LINE_COLOR, FLOW_MARGIN } from './flow-style.ts';

const PADDING = 4;
const LEAST_ROW = 20;
const LINE_STEP = 1.42;
/** Rows taller than this share of a page begin where they stand and run on. */
const TALL_ROW = 0.4;

interface CellPicture {
  picture: FlowImage;
  image: PDFImage;
}

type CellPictures = ReadonlyMap<FlowCell, CellPicture[]>;

interface PlacedCell {
  cell: FlowCell;
  column: number;
  x: number;
  width: number;
  /** Beginning with empty ones, over which the pictures stand. */
  lines: LayoutToken[][];
  pictures: (CellPicture & { width: number; height: number })[];
}

interface TableFrame {
  layout: FlowLayout;
  size: number;
  step: number;
  /** The left edge of each column, and the right edge of the last. */
  edges: number[];
  pictures: CellPictures;
  sheet?: boolean;
}

async function readPictures(layout: FlowLayout, rows: readonly FlowCell[][]): Promise<CellPictures> {
  const read = new Map<FlowCell, CellPicture[]>();
  for (const cell of rows.flat()) {
    for (const picture of cell.pictures ?? []) {
      const image = await layout.picture(picture.bytes, picture.type);
      if (image) read.set(cell, [...(read.get(cell) ?? []), { picture, image }]);
    }
  }
  return read;
}

const heightOf = (lines: number, step: number) => Math.max(1, lines) * step + 2 * PADDING;

const spanOf = (cell: FlowCell) => Math.max(1, cell.span ?? 1);

function columnCount(rows: readonly FlowCell[][]): number {
  return rows.reduce(
    (most, row) =>
      Math.max(
        most,
        row.reduce((sum, cell) => sum + spanOf(cell), 0),
      ),
    1,
  );
}

/** Only the widest columns give way, all to the same width, so that short words stay whole. */
function cutWidest(widths: readonly number[], total: number): number[] {
  let rest = total;
  const rising = [...widths].sort((a, b) => a - b);
  for (const [index, width] of rising.entries()) {
    const share = rest / (rising.length - index);
    if (width >= share) return widths.map((one) => Math.min(one, share));
    rest -= width;
  }
  return [...widths];
}

/** Looks at this many rows for the widths; further ones are alike. */
const MEASURED_ROWS = 400;

const sum = (widths: readonly number[]) => widths.reduce((total, one) => total + one, 0);

/** Narrower tables keep their own width, others get the whole one. */
const ALMOST_FULL = 0.8;

/** The file's own widths, with room for the longest words taken from wider columns. Null where that can't be done. */
function givenWidths(given: readonly number[], least: readonly number[], width: number): number[] | null {
  const total = sum(given);
  if (given.length !== least.length || !given.every((one) => one > 0) || sum(least) > width) return null;
  const target = total > ALMOST_FULL * width ? width : Math.max(total, sum(least));
  const scaled = given.map((one, at) => Math.max((one * target) / total, least[at]));
  const surplus = scaled.map((one, at) => one - least[at]);
  const excess = sum(scaled) - target;
  return excess > 0 ? scaled.map((one, at) => one - (excess * surplus[at]) / (sum(surplus) || 1)) : scaled;
}

/** Each column gets at least its longest word, where that is possible, and its share of what is left. */
function columnWidths(
  layout: FlowLayout,
  rows: readonly FlowCell[][],
  size: number,
  width: number,
  given: readonly number[],
  pictures: CellPictures,
): number[] {
  const count = columnCount(rows);
  const wanted = new Array<number>(count).fill(size * 4);
  const least = new Array<number>(count).fill(size * 1.5);
  const spanning: { column: number; span: number; least: number }[] = [];
  for (const row of rows.slice(0, MEASURED_ROWS)) {
    let column = 0;
    for (const cell of row) {
      const tokens = layout.tokens(cell.runs, size, cell.header);
      let longestLine = 0;
      let longestWord = 0;
      let line = 0;
      let word = 0;
      for (const token of tokens) {
        word += token.width;
        line += token.width;
        longestWord = Math.max(longestWord, word);
        longestLine = Math.max(longestLine, line);
        line = token.after === 'end' ? 0 : line + token.space;
        if (token.after !== 'stay') word = 0;
      }
      for (const { image, picture } of pictures.get(cell) ?? []) {
        longestLine = Math.max(longestLine, pictureSize(image, picture, width / 2, width).width);
        longestWord = Math.max(longestWord, Math.min(longestLine, width / 6));
      }
      const span = spanOf(cell);
      if (span === 1) {
        wanted[column] = Math.max(wanted[column], longestLine + 2 * PADDING + 4);
        least[column] = Math.max(least[column], longestWord + 2 * PADDING + 1);
      } else spanning.push({ column, span, least: longestWord + 2 * PADDING + 1 });
      column += span;
    }
  }
  for (const { column, span, least: needed } of spanning) {
    const inside = least.slice(column, column + span);
    const missing = needed - sum(inside);
    for (let at = column; missing > 0 && at < column + inside.length; at++) least[at] += missing / inside.length;
  }
  const own = givenWidths(given, least, width);
  if (own) return own;
  const capped = wanted.map((one, at) => Math.max(Math.min(one, 0.6 * width), Math.min(least[at], 0.6 * width)));
  if (sum(capped) <= width) return capped.map((one) => (one * width) / sum(capped));
  const narrow = least.map((one, at) => Math.min(one, capped[at]));
  const free = width - sum(narrow);
  if (free <= 0) return cutWidest(narrow, width);
  const surplus = capped.map((one, at) => one - narrow[at]);
  return narrow.map((one, at) => one + (free * surplus[at]) / (sum(surplus) || 1));
}

/** Pictures always fit together with a few lines, so that a row never has to break inside one. */
const TALLEST_PICTURES = 0.6;
const PICTURE_GAP = 4;

function placeRow(
  { layout, size, step, edges, pictures }: TableFrame,
  row: readonly FlowCell[],
  bold: boolean,
): PlacedCell[] {
  const placed: PlacedCell[] = [];
  let column = 0;
  for (const cell of row) {
    const end = Math.min(column + spanOf(cell), edges.length - 1);
    const width = edges[end] - edges[column] - 2 * PADDING;
    const lines = layout.lines(layout.tokens(cell.runs, size, bold || cell.header), width, size);
    const inside = pictures.get(cell) ?? [];
    const share = (TALLEST_PICTURES * (layout.size[1] - 2 * FLOW_MARGIN)) / inside.length;
    const sized = inside.map((one) => ({ ...one, ...pictureSize(one.image, one.picture, width, share) }));
    const above = sum(sized.map(({ height }) => height + PICTURE_GAP));
    for (let room = above; room > 0; room -= step) lines.unshift([]);
    placed.push({ cell, column, x: edges[column] + PADDING, width, lines, pictures: sized });
    column = end;
  }
  for (; column < edges.length - 1; column++) {
    placed.push({ cell: { runs: [] }, column, x: edges[column] + PADDING, width: 0, lines: [], pictures: [] });
  }
  return placed;
}

interface Openings {
  /** Cells that go on from those above, on the same page. */
  above: boolean;
  /** The columns whose cells go on below. */
  below?: ReadonlySet<number>;
}

const CLOSED: Openings = { above: false };

function drawFrame(
  { layout, edges, sheet }: TableFrame,
  cells: readonly PlacedCell[],
  height: number,
  filled: boolean,
  { above, below }: Openings = CLOSED,
): void {
  const top = layout.y;
  const bottom = top - height;
  layout.artifact(
    () => {
      for (const [index, { column, cell }] of cells.entries()) {
        const left = edges[column];
        const right = index + 1 < cells.length ? edges[cells[index + 1].column] : edges.at(-1)!;
        if (filled) layout.draw(...area(left, bottom, right - left, height, FLOW_HEADER_FILL));
        const openAbove = above && cell.joined;
        const openBelow = below?.has(column);
        if (!openAbove && !openBelow) layout.draw(...frame(left, bottom, right - left, height, 0.6, FLOW_LINE_COLOR));
        else {
          for (const x of [left, right]) layout.draw(...line([x, top], [x, bottom], 0.6, FLOW_LINE_COLOR));
          if (!openAbove) layout.draw(...line([left, top], [right, top], 0.6, FLOW_LINE_COLOR));
          if (!openBelow) layout.draw(...line([left, bottom], [right, bottom], 0.6, FLOW_LINE_COLOR));
        }
      }
    },
    layout.page,
    sheet ? SHEET_GRID_PROPERTIES : undefined,
  );
}

function repeatHeader(table: TableFrame, cells: readonly PlacedCell[], height: number): void {
  const { layout, size, step } = table;
  drawFrame(table, cells, height, true);
  layout.artifact(() => {
    for (const { cell, x, width, lines } of cells) {
      for (const [index, tokens] of lines.entries()) {
        layout.showLine(tokens, x, layout.y - PADDING - size - index * step, size, cell.align, width);
      }
    }
  });
  layout.y -= height;
}

/** All cells side by side, page by page: a row may be taller than what is left, or than a page. */
function drawRow(
  table: TableFrame,
  cells: readonly PlacedCell[],
  parent: StructNode,
  isHeader: boolean,
  openings: Openings,
): void {
  const { layout, size, step } = table;
  const row = addNode(parent, 'TR');
  const drawn = cells.map(({ cell }) => {
    const header = isHeader || !!cell.header;
    const attrs = {
      O: 'Table',
      ...(header && { Scope: isHeader ? 'Column' : 'Row' }),
      ...(spanOf(cell) > 1 && { ColSpan: spanOf(cell) }),
    };
    const tag = header ? 'TH' : 'TD';
    const node = addNode(row, tag, Object.keys(attrs).length > 1 ? { attrs } : {});
    return { node, tag, links: new Map<string, StructNode>() };
  });
  const most = cells.reduce((lines, cell) => Math.max(lines, cell.lines.length), 1);
  for (let first = 0; first < most; ) {
    const fitting = Math.max(1, Math.floor((layout.room - 2 * PADDING) / step));
    const count = Math.min(most - first, fitting);
    const height = Math.max(heightOf(count, step), most === count ? LEAST_ROW : 0);
    const top = layout.y;
    const above = first === 0 && openings.above;
    drawFrame(table, cells, height, isHeader, { above, below: first + count < most ? undefined : openings.below });
    for (const [index, { cell, x, width, lines, pictures }] of cells.entries()) {
      const { node, tag, links } = drawn[index];
      layout.y = top - PADDING;
      if (first === 0) {
        for (const { image, picture, width: w, height } of pictures) {
          drawFigure(layout, node, image, picture.alt, [x, layout.y - height, w, height]);
          layout.y -= height + PICTURE_GAP;
        }
        layout.y = top - PADDING;
      }
      for (const tokens of lines.slice(first, first + count)) {
        layout.drawLine(tokens, x, size, node, tag, links, cell.align, width);
        layout.y -= step;
      }
    }
    layout.y = top - height;
    first += count;
    if (first < most) layout.newPage();
  }
}

/** The names of columns stand above their numbers. */
function alignedHeader([header, first = []]: readonly FlowCell[][]): FlowCell[] {
  return header.map((cell, index) =>
    cell.align || cell.span || !first[index]?.align ? cell : { ...cell, align: 'right' },
  );
}

export async function drawTable(
  layout: FlowLayout,
  { rows, size = 9.5, widths = [], sheet }: Omit<FlowTable, 'kind'>,
  parent: StructNode,
  x = FLOW_MARGIN,
  width = layout.width,
): Promise<void> {
  if (rows.length === 0) return;
  const edges = [x];
  const pictures = await readPictures(layout, rows);
  for (const column of columnWidths(layout, rows, size, width, widths, pictures)) edges.push(edges.at(-1)! + column);
  const table: TableFrame = { layout, size, step: size * LINE_STEP, edges, pictures, sheet };
  const hasHeader = rows[0].length > 0 && rows[0].every(({ header }) => header);
  const node = addNode(parent, 'Table');
  const tall = TALL_ROW * (layout.size[1] - 2 * FLOW_MARGIN);
  const place = (index: number) => {
    const isHeader = hasHeader && index === 0;
    const cells = placeRow(table, isHeader ? alignedHeader(rows) : rows[index], isHeader);
    const most = cells.reduce((lines, cell) => Math.max(lines, cell.lines.length), 1);
    return { cells, height: Math.max(LEAST_ROW, heightOf(most, table.step)) };
  };
  layout.onNewPage = undefined;
  let current = place(0);
  let page = -1;
  for (const index of rows.keys()) {
    await breathe();
    const next = index + 1 < rows.length ? place(index + 1) : undefined;
    const { cells, height } = current;
    const isHeader = hasHeader && index === 0;
    // The first row never stands alone at the foot of a page.
    const needed = index === 0 && next ? height + Math.min(next.height, tall) : height;
    const startsHere =
      !cells.some((cell) => cell.pictures.length > 0) && height > tall && layout.room > heightOf(4, table.step);
    if (!startsHere) layout.ensure(needed);
    const goesOn = next && layout.room - height >= next.height ? next.cells.filter(({ cell }) => cell.joined) : [];
    const below = new Set(goesOn.map(({ column }) => column));
    drawRow(table, cells, node, isHeader, { above: page === layout.pageIndex, below });
    page = layout.pageIndex;
    if (isHeader && height < tall && pictures.size === 0) layout.onNewPage = () => repeatHeader(table, cells, height);
    if (next) current = next;
  }
  layout.onNewPage = undefined;
  layout.y -= 10;
}

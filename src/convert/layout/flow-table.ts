/** Tables across pages: the header on every page, frames around what is there. */

import { sum } from '../../formats/arithmetic.ts';
import { breathe } from '../../pdf/pause.ts';
import { SHEET_GRID_PROPERTIES } from '../../pdf/text/tables/sheet-cells.ts';
import { area, frame, line } from '../../pdf/typesetting/page-ink.ts';
import type { LayoutToken } from '../../pdf/typesetting/typesetter.ts';
import type { FlowCell, FlowTable } from '../flow-document.ts';
import { drawFigure, pictureSize } from './document-parts.ts';
import { addNode, type FlowLayout, type StructNode } from './flow-layout.ts';
import { FLOW_HEADER_FILL, FLOW_LINE_COLOR, FLOW_MARGIN } from './flow-style.ts';
import { linesSideBySide, typedLines } from './lines-side-by-side.ts';
import { type CellPicture, type CellPictures, columnWidths, spanOf } from './table-columns.ts';

interface Room {
  /** Left and right of a cell's text. */
  padding: number;
  /** Above and below it. */
  gap: number;
  leastRow: number;
  /** From line to line, in text sizes. */
  step: number;
}

/** At full size; it shrinks with the text. */
const TEXT_ROOM: Room = { padding: 4, gap: 4, leastRow: 20, step: 1.42 };
/** As narrow as the spreadsheet itself, which would otherwise take more pages than people know it to have. */
const SHEET_ROOM: Room = { padding: 3, gap: 1.5, leastRow: 0, step: 1.25 };
/** Rows taller than this share of a page begin where they stand and run on. */
const TALL_ROW = 0.4;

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
  padding: number;
  gap: number;
  leastRow: number;
  /** The left edge of each column, and the right edge of the last. */
  edges: number[];
  pictures: CellPictures;
  sheet?: boolean;
}

async function readPictures(layout: FlowLayout, rows: readonly FlowCell[][]): Promise<CellPictures> {
  const read = new Map<FlowCell, CellPicture[]>();
  for (const cell of rows.flat()) {
    for (const picture of cell.pictures ?? []) {
      const image = await layout.picture(picture);
      if (image) read.set(cell, [...(read.get(cell) ?? []), { picture, image }]);
    }
  }
  return read;
}

const heightOf = (lines: number, { step, gap }: TableFrame) => Math.max(1, lines) * step + 2 * gap;

/** Pictures always fit together with a few lines, so that a row never has to break inside one. */
const TALLEST_PICTURES = 0.6;
const PICTURE_GAP = 4;

function placeRow(
  { layout, size, step, padding, edges, pictures }: TableFrame,
  row: readonly FlowCell[],
  bold: boolean,
): PlacedCell[] {
  let column = 0;
  const rooms = row.map((cell) => {
    const start = column;
    column = Math.min(column + spanOf(cell), edges.length - 1);
    return { column: start, x: edges[start] + padding, width: edges[column] - edges[start] - 2 * padding };
  });
  const texts = linesSideBySide(
    row.map((cell, index) => {
      const typed = typedLines(layout.tokens(cell.runs, size, bold || cell.header));
      return typed.map((tokens) => layout.lines(tokens, rooms[index].width, size));
    }),
  );
  const placed = row.map((cell, index): PlacedCell => {
    const lines = texts[index];
    const inside = pictures.get(cell) ?? [];
    const share = (TALLEST_PICTURES * (layout.size[1] - 2 * FLOW_MARGIN)) / inside.length;
    const sized = inside.map((one) => ({ ...one, ...pictureSize(one.image, one.picture, rooms[index].width, share) }));
    const above = sum(sized.map(({ height }) => height + PICTURE_GAP));
    for (let room = above; room > 0; room -= step) lines.unshift([]);
    return { ...rooms[index], cell, lines, pictures: sized };
  });
  for (; column < edges.length - 1; column++) {
    placed.push({ cell: { runs: [] }, column, x: edges[column] + padding, width: 0, lines: [], pictures: [] });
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

interface PlacedRow {
  cells: readonly PlacedCell[];
  height: number;
}

function repeatRow(table: TableFrame, { cells, height }: PlacedRow, filled: boolean): void {
  const { layout, size, step, gap } = table;
  drawFrame(table, cells, height, filled);
  layout.artifact(() => {
    for (const { cell, x, width, lines } of cells) {
      for (const [index, tokens] of lines.entries()) {
        layout.showLine(tokens, x, layout.y - gap - size - index * step, size, cell.align, width);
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
  const { layout, size, step, gap } = table;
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
    const fitting = Math.max(1, Math.floor((layout.room - 2 * gap) / step));
    const count = Math.min(most - first, fitting);
    const height = Math.max(heightOf(count, table), most === count ? table.leastRow : 0);
    const top = layout.y;
    const above = first === 0 && openings.above;
    drawFrame(table, cells, height, isHeader, { above, below: first + count < most ? undefined : openings.below });
    for (const [index, { cell, x, width, lines, pictures }] of cells.entries()) {
      const { node, tag, links } = drawn[index];
      layout.y = top - gap;
      if (first === 0) {
        for (const { image, picture, width: w, height } of pictures) {
          drawFigure(layout, node, image, picture.alt, [x, layout.y - height, w, height]);
          layout.y -= height + PICTURE_GAP;
        }
        layout.y = top - gap;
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

const isHeaderRow = (row: readonly FlowCell[]) => row.length > 0 && row.every(({ header }) => header);
const hasHeaderRow = ([first]: readonly FlowCell[][]) => isHeaderRow(first);

const MOST_REPEATED_ROWS = 3;

/** The names of columns may take several rows. Where all rows are marked as such, only the first one is meant. */
function repeatedRows(rows: readonly FlowCell[][]): number {
  const count = rows.findIndex((row) => !isHeaderRow(row));
  return count > 0 && count <= MOST_REPEATED_ROWS ? count : 1;
}

function measureRow(table: TableFrame, rows: readonly FlowCell[][], index: number): PlacedRow {
  const isHeader = index === 0 && hasHeaderRow(rows);
  const cells = placeRow(table, isHeader ? alignedHeader(rows) : rows[index], isHeader);
  const most = cells.reduce((lines, cell) => Math.max(lines, cell.lines.length), 1);
  return { cells, height: Math.max(table.leastRow, heightOf(most, table)) };
}

interface TableRoom {
  x: number;
  width: number;
  /** Infinite where the table may run on to further pages. */
  height: number;
}

const SCALE_STEP = 0.92;
/** In points. Words that don't fit at the first size are cut; rows would be lost, so they shrink further. */
const SMALLEST_FOR_WORDS = 4.5;
const SMALLEST_FOR_ROWS = 1;

/** The table at the largest size at which its words stay whole and its rows fit. */
function fittingFrame(
  layout: FlowLayout,
  { rows, size: fullSize = 9.5, widths = [], sheet }: Omit<FlowTable, 'kind'>,
  room: TableRoom,
  pictures: CellPictures,
): TableFrame {
  const full = sheet ? SHEET_ROOM : TEXT_ROOM;
  for (let scale = 1; ; scale *= SCALE_STEP) {
    const size = fullSize * scale;
    const [padding, gap, leastRow] = [full.padding, full.gap, full.leastRow].map((length) => length * scale * scale);
    const columns = columnWidths({ layout, size, padding, pictures }, rows, room.width, widths);
    if (columns.cutsWords && size * SCALE_STEP >= SMALLEST_FOR_WORDS) continue;
    const edges = [room.x];
    for (const width of columns.widths) edges.push(edges.at(-1)! + width);
    const table = { layout, size, step: size * full.step, padding, gap, leastRow, edges, pictures, sheet };
    if (room.height === Number.POSITIVE_INFINITY || size < SMALLEST_FOR_ROWS) return table;
    if (sum(rows.map((_, index) => measureRow(table, rows, index).height)) <= room.height) return table;
  }
}

export async function drawTable(
  layout: FlowLayout,
  content: Omit<FlowTable, 'kind'>,
  parent: StructNode,
  x = FLOW_MARGIN,
  width = layout.width,
  tallest = Number.POSITIVE_INFINITY,
): Promise<void> {
  const { rows } = content;
  if (rows.length === 0) return;
  const pictures = await readPictures(layout, rows);
  const table = fittingFrame(layout, content, { x, width, height: tallest }, pictures);
  const hasHeader = hasHeaderRow(rows);
  const node = addNode(parent, 'Table');
  const tall = TALL_ROW * (layout.size[1] - 2 * FLOW_MARGIN);
  const place = (index: number) => measureRow(table, rows, index);
  layout.onNewPage = undefined;
  let current = place(0);
  let page = -1;
  const headerRows = hasHeader ? repeatedRows(rows) : 0;
  const repeated: PlacedRow[] = [];
  for (const index of rows.keys()) {
    await breathe();
    const next = index + 1 < rows.length ? place(index + 1) : undefined;
    const { cells, height } = current;
    const isHeader = hasHeader && index === 0;
    // The first row never stands alone at the foot of a page.
    const needed = index === 0 && next ? height + Math.min(next.height, tall) : height;
    const startsHere =
      !cells.some((cell) => cell.pictures.length > 0) && height > tall && layout.room > heightOf(4, table);
    if (!startsHere) layout.ensure(needed);
    const goesOn = next && layout.room - height >= next.height ? next.cells.filter(({ cell }) => cell.joined) : [];
    const below = new Set(goesOn.map(({ column }) => column));
    drawRow(table, cells, node, isHeader, { above: page === layout.pageIndex, below });
    page = layout.pageIndex;
    if (index < headerRows && height < tall && pictures.size === 0) {
      repeated.push(current);
      layout.onNewPage = () => {
        for (const row of repeated) repeatRow(table, row, row === repeated[0]);
      };
    }
    if (next) current = next;
  }
  layout.onNewPage = undefined;
  layout.y -= 10;
}

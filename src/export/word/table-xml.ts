/** The rows of a table on a Word page: a real table, whose next rows make room for a text that grows. */

import type { LayoutParagraph } from '../layout/paragraphs/layout-paragraphs.ts';
import { roomOfNumber } from '../layout/paragraphs/layout-runs.ts';
import {
  lineEdges,
  paragraphBottom,
  paragraphLeft,
  paragraphLineHeight,
  paragraphRight,
  paragraphTop,
} from '../layout/paragraphs/paragraph-box.ts';
import { layoutParagraphXml, twips } from './paragraph-xml.ts';
import { joinLabels } from './tabbed-lines.ts';

/** Paragraphs below each other. */
type Cell = LayoutParagraph[];

export interface TableRow {
  /** From left to right; empty ones are left out. */
  cells: Cell[];
  /** Those of all columns of the table, in points from the page's left edge. */
  edges: readonly number[];
}

/** What two paragraphs may share of their height, in text sizes. */
const LARGEST_OVERLAP = 0.25;
/** Between edges that stand below each other, in points. The names of columns may have other margins than their values. */
const TOLERANCE = 2;
/** Between two rows of a table, in text sizes. */
const WIDEST_GAP = 5;
/** Between the edge of a column and its text, in points. */
const LARGEST_PADDING = 2;

const leftOf = (cell: Cell) => Math.min(...cell.map(paragraphLeft));
const rightOf = (cell: Cell) => Math.max(...cell.map(paragraphRight));
const middleOf = (cell: Cell) => (leftOf(cell) + rightOf(cell)) / 2;

/** A value that grows takes the labels below it along. */
function withJoinedLabels(cells: readonly Cell[]): Cell[] {
  const joined: Cell[] = [];
  for (const cell of cells) {
    const both = joined.length > 0 ? joinLabels(joined.at(-1)!, cell) : undefined;
    if (both) joined[joined.length - 1] = both;
    else joined.push(cell);
  }
  return joined;
}

/** `sorted` goes from top to bottom. Empty where texts cover each other or stand in columns of running text. */
function cellsOf(sorted: readonly LayoutParagraph[]): Cell[] {
  const cells: Cell[] = [];
  for (const paragraph of sorted) {
    const [above, ...others] = cells.filter(
      (cell) => leftOf(cell) < paragraphRight(paragraph) && rightOf(cell) > paragraphLeft(paragraph),
    );
    const shared = above ? paragraphBottom(above.at(-1)!) - paragraphTop(paragraph) : 0;
    if (paragraph.column !== undefined || others.length > 0 || shared > LARGEST_OVERLAP * paragraph.size) return [];
    if (above) above.push(paragraph);
    else cells.push([paragraph]);
  }
  return cells.length > 1 ? withJoinedLabels(cells.sort((a, b) => leftOf(a) - leftOf(b))) : [];
}

/** Paragraphs whose heights overlap. */
function byHeight(sorted: readonly LayoutParagraph[]): LayoutParagraph[][] {
  const groups: LayoutParagraph[][] = [];
  let bottom = Number.NEGATIVE_INFINITY;
  for (const paragraph of sorted) {
    if (bottom - paragraphTop(paragraph) > LARGEST_OVERLAP * paragraph.size) groups.at(-1)!.push(paragraph);
    else groups.push([paragraph]);
    bottom = Math.max(bottom, paragraphBottom(paragraph));
  }
  return groups;
}

/** In text sizes: the room above small print, and above a text that could also name the next rows. */
const [ABOVE_SMALL_PRINT, WITHIN_TEXT] = [0.6, 0.1];

/** Whether a text is the small print or the next line below one of some cells, and has nothing beside it. */
function goesOnBelow(cells: readonly Cell[], [paragraph, ...others]: readonly LayoutParagraph[]): boolean {
  const index = cells.findIndex((cell) => Math.abs(leftOf(cell) - paragraphLeft(paragraph)) < TOLERANCE);
  if (index < 0 || others.length > 0) return false;
  const [first] = cells[index];
  const isSmall = paragraph.size < first.size;
  if (!isSmall && paragraph.runs[0]?.bold !== first.runs[0]?.bold) return false;
  const gap = paragraphTop(paragraph) - paragraphBottom(cells[index].at(-1)!);
  const isBeside = index < cells.length - 1 && paragraphRight(paragraph) >= leftOf(cells[index + 1]);
  return Math.abs(gap) < (isSmall ? ABOVE_SMALL_PRINT : WITHIN_TEXT) * paragraph.size && !isBeside;
}

/**
 * The texts that stand alone on their lines and yet belong to the row of a table above them. `sorted` goes from top to
 * bottom.
 */
export function textsWithinRows(sorted: readonly LayoutParagraph[]): Set<LayoutParagraph> {
  const within = new Set<LayoutParagraph>();
  let [before, row]: Cell[][] = [[], []];
  let open: LayoutParagraph[] = [];
  const begin = (cells: Cell[]) => {
    // Only a table that goes on shows that they belong to it, or other small print in it.
    const isInTable = areInOneTable(row, cells);
    const isLikeOthers = ({ size }: LayoutParagraph) =>
      areInOneTable(before, row) && [...within].some((other) => other.size === size);
    for (const paragraph of open) if (isInTable || isLikeOthers(paragraph)) within.add(paragraph);
    [before, row, open] = [row, cells, []];
  };
  for (const group of byHeight(sorted)) {
    if (goesOnBelow(row, group)) {
      open.push(group[0]);
      row = cellsOf([...row.flat(), ...group].sort((a, b) => paragraphTop(a) - paragraphTop(b)));
    } else begin(cellsOf(group));
  }
  begin([]);
  return within;
}

const bottomOf = (cells: readonly Cell[]) => Math.max(...cells.flat().map(paragraphBottom));

/** At least two texts of each stand in the same columns. */
function areInOneTable(upper: readonly Cell[], lower: readonly Cell[]): boolean {
  const isNear = (a: number, b: number) => Math.abs(a - b) < TOLERANCE;
  const isBelow = (cell: Cell, other: Cell) =>
    [leftOf, rightOf, middleOf].some((placeOf) => isNear(placeOf(cell), placeOf(other)));
  const shared = upper.filter((cell) => lower.some((other) => isBelow(cell, other)));
  const [[first]] = lower.length > 0 ? lower : [[]];
  return shared.length > 1 && paragraphTop(first) - bottomOf(upper) < WIDEST_GAP * first.size;
}

/** Where columns meet: in as few places as possible, each between two texts of every row that has some on both sides. */
function columnEdges(rows: readonly (readonly Cell[])[]): number[] {
  const gaps = rows
    .flatMap((cells) => cells.slice(1).map((cell, index) => [rightOf(cells[index]), leftOf(cell)]))
    .sort((a, b) => a[1] - b[1]);
  const edges: number[] = [];
  for (const [from, to] of gaps) {
    if (!edges.some((edge) => edge >= from && edge <= to)) edges.push(Math.max((from + to) / 2, to - LARGEST_PADDING));
  }
  return edges.sort((a, b) => a - b);
}

interface Part {
  paragraphs: LayoutParagraph[];
  row?: TableRow;
}

/**
 * Parts texts that stand beside each other into the rows of tables and all others. `sorted` goes from top to bottom;
 * `left` and `right` are the edges of the page's text.
 */
export function partTableRows(sorted: readonly LayoutParagraph[], left: number, right: number): Part[] {
  const groups = byHeight(sorted).reduce<{ paragraphs: LayoutParagraph[]; cells: Cell[] }[]>((all, group) => {
    const above = all.at(-1);
    const paragraphs = above && goesOnBelow(above.cells, group) ? [...above.paragraphs, ...group] : group;
    return [...(paragraphs === group ? all : all.slice(0, -1)), { paragraphs, cells: cellsOf(paragraphs) }];
  }, []);
  const goesOn = groups.map(({ cells }, index) => index > 0 && areInOneTable(groups[index - 1].cells, cells));
  const parts: Part[] = [];
  for (let from = 0; from < groups.length; ) {
    let to = from + 1;
    while (goesOn[to]) to++;
    const table = groups.slice(from, to);
    const last = parts.at(-1);
    if (table.length > 1) {
      const edges = [left, ...columnEdges(table.map(({ cells }) => cells)), right];
      parts.push(...table.map(({ paragraphs, cells }) => ({ paragraphs, row: { cells, edges } })));
    } else if (last && !last.row) last.paragraphs.push(...table[0].paragraphs);
    else parts.push({ paragraphs: [...table[0].paragraphs] });
    from = to;
  }
  return parts;
}

/** A text that grows wraps at the edge of its cell, but one that fills it keeps a little room beyond. */
function withinCell(paragraph: LayoutParagraph, left: number, right: number): LayoutParagraph {
  const { lines, slack, width, size } = paragraph;
  const [start, end] = lineEdges(paragraph);
  const beyond = Math.max(left - start, end - right);
  const least = Math.max(0.04 * width + 0.3 * size, roomOfNumber(paragraph.runs));
  return lines > 1 || beyond <= 0
    ? paragraph
    : { ...paragraph, slack: Math.min(slack, Math.max(least, slack - beyond)) };
}

/** `top` is where its row begins. */
export function cellXml(cell: Cell, { left, right, top }: { left: number; right: number; top: number }): string {
  let cursor = top;
  const texts = cell.map((paragraph) => {
    const before = paragraphTop(paragraph) - cursor;
    cursor = paragraphBottom(paragraph);
    // A line that reaches into the one above it is made lower, so that it keeps its place.
    const lineHeight = paragraphLineHeight(paragraph) + Math.min(0, before) / paragraph.lines;
    return layoutParagraphXml(withinCell(paragraph, left, right), {
      left,
      right,
      before: Math.max(0, before),
      lineHeight,
    });
  });
  return texts.join('');
}

/** No higher than the texts beside it; `top` is where their row begins. */
function emptyCellXml({ cells }: TableRow, top: number): string {
  const [smallest] = cells.flat().toSorted((a, b) => paragraphLineHeight(a) - paragraphLineHeight(b));
  const lineHeight = Math.min(paragraphLineHeight(smallest), bottomOf(cells) - top);
  const empty = { ...smallest, align: 'left', tabs: [], runs: [], slack: 0, x: 0, first: 0, width: 0 } as const;
  return layoutParagraphXml({ ...empty, tabs: [], runs: [] }, { left: 0, right: 0, before: 0, lineHeight });
}

export const NO_MARGINS = ['top', 'left', 'bottom', 'right']
  .map((side) => `<w:${side} w:w="0" w:type="dxa"/>`)
  .join('');

/** Rows below each other, from `top` on. `margin` is the left edge of the page's text. */
export function tableXml(rows: readonly TableRow[], top: number, margin: number): string {
  const [{ edges }] = rows;
  const widthOf = (from: number, to: number) => twips(edges[to]) - twips(edges[from]);
  let cursor = top;
  const lines = rows.map((row) => {
    const isCrossed = (edge: number) => row.cells.some((cell) => leftOf(cell) < edge && rightOf(cell) > edge);
    const own = edges.flatMap((edge, index) => (index > 0 && index < edges.length - 1 && isCrossed(edge) ? [] : index));
    const cells = own.slice(1).map((to, index) => {
      const from = own[index];
      const [left, right] = [edges[from], edges[to]];
      const cell = row.cells.find((other) => leftOf(other) < right && rightOf(other) > left);
      const span = to - from > 1 ? `<w:gridSpan w:val="${to - from}"/>` : '';
      return `<w:tc><w:tcPr><w:tcW w:w="${widthOf(from, to)}" w:type="dxa"/>${span}</w:tcPr>\
${cell ? cellXml(cell, { left, right, top: cursor }) : emptyCellXml(row, cursor)}</w:tc>`;
    });
    cursor = bottomOf(row.cells);
    return `<w:tr><w:trPr><w:cantSplit/></w:trPr>${cells.join('')}</w:tr>`;
  });
  return `<w:tbl><w:tblPr><w:tblW w:w="${widthOf(0, edges.length - 1)}" w:type="dxa"/>\
<w:tblInd w:w="${twips(edges[0]) - twips(margin)}" w:type="dxa"/><w:tblLayout w:type="fixed"/>\
<w:tblCellMar>${NO_MARGINS}</w:tblCellMar></w:tblPr>\
<w:tblGrid>${edges
    .slice(1)
    .map((_, index) => `<w:gridCol w:w="${widthOf(index, index + 1)}"/>`)
    .join('')}</w:tblGrid>\
${lines.join('')}</w:tbl>`;
}

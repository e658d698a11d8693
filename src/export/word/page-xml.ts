/** One page as a Word section: what stands alone on its lines flows, everything else is pinned to its place. */

import { median } from '../../formats/arithmetic.ts';
import type { LayoutPage, LayoutParagraph } from '../layout/paragraphs/layout-paragraphs.ts';
import {
  paragraphBottom,
  paragraphLeft,
  paragraphLineHeight,
  paragraphRight,
  paragraphTop,
} from '../layout/paragraphs/paragraph-box.ts';
import { anchoredTextBoxXml, backgroundPictureXml, type PictureBand } from './anchor-xml.ts';
import { borderedTableXml } from './bordered-table-xml.ts';
import { type BorderedTable, borderedTables, extentOf } from './bordered-tables.ts';
import { footXml } from './foot-xml.ts';
import { layoutParagraphXml, twips } from './paragraph-xml.ts';
import { picturePieces } from './picture-pieces.ts';
import { ruledRows } from './ruled-rows.ts';
import { bottomOf, FOOT_TOP, SPACER_HEIGHT, type Stretch } from './stretches.ts';
import { canFollowTab, joinWithTab, withNumberedHeadings } from './tabbed-lines.ts';
import { partTableRows, type TableRow, tableXml, textsWithinRows } from './table-xml.ts';

/** In points. */
interface PageMargins {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** What two paragraphs may share of their height: in text sizes where one stands below the other, else in points. */
const LARGEST_OVERLAP = { below: 0.25, beside: 0.5 };

/**
 * Compares only the horizontal extents, so the order of the two doesn't matter, and paragraphs
 * whose sides merely touch don't count.
 */
const areBelow = (a: LayoutParagraph, b: LayoutParagraph) =>
  paragraphLeft(a) < paragraphRight(b) && paragraphLeft(b) < paragraphRight(a);

/** `sorted` goes from top to bottom. */
function overlappingParagraphs(sorted: readonly LayoutParagraph[]): Set<LayoutParagraph> {
  const overlapping = new Set<LayoutParagraph>();
  // The paragraph that reaches furthest down so far, which needn't be the previous one: a tall
  // paragraph has to be compared with everything that starts beside it. Without paragraphs the
  // loop doesn't run and this stays undefined.
  let lowest = sorted[0];
  for (const paragraph of sorted.slice(1)) {
    const shared = Math.min(paragraphBottom(lowest), paragraphBottom(paragraph)) - paragraphTop(paragraph);
    const { below, beside } = LARGEST_OVERLAP;
    // At 12 points, a paragraph may reach 3 points into the one above it, but only half a point
    // into one beside it. Beyond that, both are marked.
    if (shared > (areBelow(lowest, paragraph) ? below * paragraph.size : beside))
      overlapping.add(lowest).add(paragraph);
    if (paragraphBottom(paragraph) > paragraphBottom(lowest)) lowest = paragraph;
  }
  return overlapping;
}

/**
 * Text at the very edge has no room beside the spacers, and would begin a page of its own. What stands in a column that
 * has others beside it goes on in its box, where it moves with the text above it.
 */
function flowingParagraphs(upright: readonly LayoutParagraph[], page: LayoutPage): LayoutParagraph[] {
  const overlapping = overlappingParagraphs(upright);
  // Paragraphs without a column put undefined into this set, so the test below has to rule that
  // out; otherwise one overlap outside the columns would box every paragraph that has none.
  const columns = new Set([...overlapping].map(({ column }) => column));
  const isInBox = (paragraph: LayoutParagraph) =>
    overlapping.has(paragraph) || (paragraph.column !== undefined && columns.has(paragraph.column));
  const fits = (paragraph: LayoutParagraph) =>
    paragraphTop(paragraph) >= SPACER_HEIGHT && paragraphBottom(paragraph) <= page.height - 3 * SPACER_HEIGHT;
  const within = textsWithinRows(upright);
  // What is dropped here isn't lost: the caller turns it into stretches that don't flow, which
  // become table rows, text boxes or part of the foot.
  return upright.filter((paragraph) => !isInBox(paragraph) && fits(paragraph) && !within.has(paragraph));
}

/** `sorted` goes from top to bottom. */
function stretchesOf(
  sorted: readonly LayoutParagraph[],
  flowing: ReadonlySet<LayoutParagraph>,
  tables: ReadonlyMap<LayoutParagraph, BorderedTable>,
): Stretch[] {
  const stretches: Stretch[] = [];
  for (const paragraph of sorted) {
    const flows = flowing.has(paragraph);
    const table = tables.get(paragraph);
    const last = stretches.at(-1);
    // A flowing paragraph stays alone in its stretch, which footStart and pageBodyXml rely on when
    // they read just the first one. Others gather while they share a table, or while neither has
    // one.
    if (last && !flows && !last.flows && last.table === table) last.paragraphs.push(paragraph);
    else stretches.push({ paragraphs: [paragraph], flows, table });
  }
  return stretches;
}

function partRows({ paragraphs }: Stretch, { left, right }: PageMargins, { width }: LayoutPage): Stretch[] {
  // Rows are laid out between the page margins, so these have to be known before stretches are
  // parted.
  return partTableRows(paragraphs, left, width - right).map((part) => ({ ...part, flows: false }));
}

/** The rows of each table as one, where Word can draw its lines. */
function withRuledRows(stretches: readonly Stretch[], { areas = [] }: LayoutPage): Stretch[] {
  const joined: Stretch[] = [];
  for (let from = 0; from < stretches.length; ) {
    const edges = stretches[from].row?.edges;
    let to = from + 1;
    // Rows belong together if they hold the very same edges object; equal values in another object
    // start a new group. A stretch without edges stays a group of one.
    while (edges && stretches[to]?.row?.edges === edges) to++;
    const own = stretches.slice(from, to);
    const above = from > 0 ? bottomOf(stretches[from - 1]) : 0;
    const table =
      edges &&
      ruledRows(
        own.map(({ row }) => row!),
        areas,
        above,
      );
    // Where no ruled table comes out, the stretches stay as they were and are written as plain
    // rows or boxes later.
    if (table) joined.push({ paragraphs: own.flatMap(({ paragraphs }) => paragraphs), flows: false, table });
    else joined.push(...own);
    from = to;
  }
  return joined;
}

/** In text sizes. */
const GAP_ABOVE_FOOT = 2;
const SMALL_PRINT = 0.85;

/** The first stretch of the foot; their count where the page has none. */
function footStart(stretches: readonly Stretch[], { height }: LayoutPage): number {
  const sizes = stretches.filter(({ flows }) => flows).map(({ paragraphs: [{ size }] }) => size);
  // With flowing text of 10 points, anything below 8.5 counts as small print and is measured
  // against its own limit. Without flowing text the median falls back to 0, and nothing is small.
  const smallest = SMALL_PRINT * (median(sizes) ?? 0);
  const start = stretches.findIndex(({ paragraphs: [first] }, index) => {
    // Some flowing text has to come first, so a foot never starts at index 0 and the stretch
    // before it can be read safely.
    if (!stretches.slice(0, index).some(({ flows }) => flows)) return false;
    const above = bottomOf(stretches[index - 1]);
    const top = first.size < smallest ? FOOT_TOP.small : FOOT_TOP.usual;
    // Both have to hold: the place far enough down the page and a clear gap. Text of 10 points
    // needs more than 20 points of space above it.
    return paragraphTop(first) > top * height && paragraphTop(first) - above > GAP_ABOVE_FOOT * first.size;
  });
  return start < 0 ? stretches.length : start;
}

/** By the texts in them. What stands in the foot of a page keeps its place there. */
function bodyTables(page: LayoutPage): Map<LayoutParagraph, BorderedTable> {
  // Paragraphs of a table that starts outside this range are missing from the map, and are then
  // handled like text without a table.
  const tables = [...borderedTables(page)].filter(
    ([{ ys }]) => ys[0] >= SPACER_HEIGHT && ys[0] < FOOT_TOP.small * page.height,
  );
  return new Map(tables.flatMap(([table, paragraphs]) => paragraphs.map((paragraph) => [paragraph, table] as const)));
}

/** Texts beside each other in a column, such as a year and what happened then, are one paragraph with a tab. */
function withTabs(paragraphs: readonly LayoutParagraph[]): LayoutParagraph[] {
  const joined: LayoutParagraph[] = [];
  for (const paragraph of paragraphs) {
    const last = joined.at(-1);
    const isInColumn = last?.column !== undefined && last.column === paragraph.column;
    // The joined paragraph replaces the last one, so a third text on the same line is compared
    // with the result and can be added by another tab.
    if (isInColumn && canFollowTab(last, paragraph)) joined[joined.length - 1] = joinWithTab(last, paragraph);
    else joined.push(paragraph);
  }
  return joined;
}

/** The paragraphs of a column share a text box. */
function textBoxesOf(paragraphs: readonly LayoutParagraph[]): LayoutParagraph[][] {
  const boxes: LayoutParagraph[][] = [];
  for (const paragraph of withTabs(paragraphs)) {
    const last = boxes.at(-1)?.at(-1);
    // Only the latest box is looked at, so the paragraphs have to come in reading order. The next
    // one may overlap the last slightly, by less than 3 points at a size of 12; more than that
    // opens a new box.
    const goesOn =
      last &&
      paragraph.column !== undefined &&
      paragraph.column === last.column &&
      areBelow(last, paragraph) &&
      paragraphBottom(last) - paragraphTop(paragraph) < LARGEST_OVERLAP.below * paragraph.size;
    if (goesOn) boxes.at(-1)!.push(paragraph);
    else boxes.push([paragraph]);
  }
  return boxes;
}

function pageMargins(page: LayoutPage, upright: LayoutParagraph[], flowing: LayoutParagraph[]): PageMargins {
  // Takes the smallest of the usual margin, a quarter of the side and the room beside each
  // paragraph, but not less than 0. On a page 595 points wide, text that begins at 50 gives a left
  // margin of 49; without paragraphs it is 72.
  const margin = (most: number, side: number, rooms: number[]) =>
    Math.max(
      0,
      rooms.reduce((least, room) => Math.min(least, room), Math.min(most, side / 4)),
    );
  // Left and right look at all upright text, since rows and flowing text share these margins. Top
  // and bottom look only at flowing text, as text boxes and frames are placed from the page
  // itself.
  const rooms = {
    left: upright.map((paragraph) => paragraphLeft(paragraph) - 1),
    right: upright.map((paragraph) => page.width - paragraphRight(paragraph) - 12),
    top: flowing.map((paragraph) => paragraphTop(paragraph) - 2),
    bottom: flowing.map((paragraph) => page.height - paragraphBottom(paragraph) - 6),
  };
  return {
    left: margin(72, page.width, rooms.left),
    right: margin(72, page.width, rooms.right),
    top: margin(36, page.height, rooms.top),
    bottom: margin(28, page.height, rooms.bottom),
  };
}

function sectionXml({ width, height }: LayoutPage, { top, right, bottom, left }: PageMargins): string {
  return `<w:sectPr><w:type w:val="nextPage"/>\
<w:pgSz w:w="${twips(width)}" w:h="${twips(height)}"${width > height ? ' w:orient="landscape"' : ''}/>\
<w:pgMar w:top="${twips(top)}" w:right="${twips(right)}" w:bottom="${twips(bottom)}" w:left="${twips(left)}" \
w:header="0" w:footer="0" w:gutter="0"/></w:sectPr>`;
}

/**
 * The exact line height makes the paragraph as high as asked, whatever is anchored in it, so the
 * caller can add the same height to its cursor.
 */
function spacerParagraphXml(content: string, section = '', height = SPACER_HEIGHT): string {
  return `<w:p><w:pPr><w:spacing w:before="0" w:after="0" w:line="${twips(height)}" w:lineRule="exact"/>\
<w:rPr><w:sz w:val="2"/></w:rPr>${section}</w:pPr>${content}</w:p>`;
}

/**
 * `nextId` gives each drawing a number that no other one of the file has. Texts beside each other are boxes that move
 * with the text above them, and so do lines and pictures.
 */
export function pageBodyXml(source: LayoutPage, pageNumber: number, isLast: boolean, nextId: () => number): string {
  const isUpright = ({ center, pale }: LayoutParagraph) => !center && !pale;
  // Tables are looked up by paragraph object, so they are found on the source page and their texts
  // are pointed out to the heading step.
  const tables = bodyTables(source);
  const page = { ...source, paras: withNumberedHeadings(source.paras, (paragraph) => tables.has(paragraph)) };
  // All texts of a table sort by its upper edge. By their own tops, a text beside the table could
  // come between them and split the table into two stretches.
  const startOf = (paragraph: LayoutParagraph) => tables.get(paragraph)?.ys[0] ?? paragraphTop(paragraph);
  const upright = page.paras.filter(isUpright).toSorted((a, b) => startOf(a) - startOf(b) || a.x - b.x);
  const flowing = flowingParagraphs(
    upright.filter((paragraph) => !tables.has(paragraph)),
    page,
  );
  const margins = pageMargins(page, upright, flowing);
  const whole = stretchesOf(upright, new Set(flowing), tables);
  // The foot is found before rows are parted, so that its paragraphs stay out of tables. This
  // index counts in `whole` only; after parting and joining, the foot starts at the length of
  // `body`.
  const footOfWhole = footStart(whole, page);
  const parts = whole
    .slice(0, footOfWhole)
    .flatMap((stretch) => (stretch.flows || stretch.table ? stretch : partRows(stretch, margins, page)));
  const body = withRuledRows(parts, page);
  const foot = body.length;
  const stretches = [...body, ...whole.slice(footOfWhole)];
  const places = new Map(page.paras.map((paragraph, index) => [paragraph, index]));
  // Stretches are sorted by height on the page, but the texts in a box have to follow each other
  // as they are read. The lookup works by object, so it takes only paragraphs of `page.paras`.
  const asRead = (paragraphs: LayoutParagraph[]) => paragraphs.toSorted((a, b) => places.get(a)! - places.get(b)!);
  const pieces = page.background ? picturePieces(page, stretches, foot) : [];
  // Pieces belong to a stretch by its index in `stretches`, or to the page as a whole where the
  // owner is undefined. Each call draws its pieces anew with fresh numbers, so it should run once
  // per owner.
  const picturesOf = (owner: number | undefined, movesWith?: number) =>
    pieces
      .filter((piece) => piece.owner === owner)
      .map(({ from, to }): PictureBand => ({ from, to, id: nextId(), movesWith }))
      .map((band) => backgroundPictureXml(page, pageNumber, band))
      .join('');

  // These go into the first spacer of the page, along with the boxes of the first stretch, as
  // there is no text above them to move with.
  let drawings =
    picturesOf(undefined) +
    page.paras
      .filter((paragraph) => !isUpright(paragraph))
      .map((paragraph) => anchoredTextBoxXml([paragraph], page, nextId()))
      .join('');
  // Where the next paragraph will begin, in points from the top of the page, after the spacer that
  // opens it. Whatever is added to the flow has to move this on, or the spacing of everything
  // below it is wrong.
  let cursor = margins.top + SPACER_HEIGHT;
  const flow: string[] = [];
  let rows: TableRow[] = [];
  // Rows are collected until something else follows, then written as one table. It has to run
  // before anything else enters the flow, or the table would land below what comes after it;
  // without rows it does nothing.
  const closeTable = () => {
    if (rows.length === 0) return;
    flow.push(tableXml(rows, cursor, margins.left));
    cursor = Math.max(...rows.at(-1)!.cells.flat().map(paragraphBottom));
    rows = [];
  };
  const push = (moving: string, height = SPACER_HEIGHT) => {
    flow.push(spacerParagraphXml(moving, '', height));
    cursor += height;
  };
  for (const [index, { paragraphs, flows, row, table }] of body.entries()) {
    if (table) {
      closeTable();
      // The cursor is read before the spacer is pushed, since that spacer is the paragraph the
      // pictures are anchored in.
      const pictures = index > 0 ? picturesOf(index, cursor) : '';
      const [top, bottom] = extentOf(table);
      const room = top - cursor;
      // A spacer fills the room above the table: with the cursor at 100 and the table at 130, it
      // is 30 points high. After another table it is needed even without room, because Word joins
      // tables that touch.
      if (pictures || room >= SPACER_HEIGHT || body[index - 1]?.table || body[index - 1]?.row)
        push(pictures, Math.max(SPACER_HEIGHT, room));
      flow.push(borderedTableXml(table, margins.left));
      cursor = bottom;
      continue;
    }
    if (row) {
      const pictures = index > 0 && pieces.some(({ owner }) => owner === index);
      // Asks for the pieces without drawing them, so that no numbers are used up. A picture
      // between rows, other edges or a ruled table above ends the current table.
      if (pictures || (rows.length > 0 && rows[0].edges !== row.edges) || body[index - 1]?.table) {
        closeTable();
        // Tables that touch would become one.
        push(picturesOf(index, cursor));
      }
      rows.push(row);
      continue;
    }
    closeTable();
    const movesWith = index > 0 ? cursor : undefined;
    const boxes = flows ? [] : textBoxesOf(asRead(paragraphs));
    const texts = boxes.map((box) => anchoredTextBoxXml(box, page, nextId(), movesWith)).join('');
    const moving = index > 0 ? picturesOf(index, movesWith) + texts : '';
    // The first stretch has no text above it, so its boxes are pinned through the opening spacer
    // and need none of their own.
    if (index === 0) drawings += texts;
    if (moving) push(moving);
    // Boxes are complete at this point; the rest places the single paragraph of a flowing stretch.
    if (!flows) continue;
    const [paragraph] = paragraphs;
    const room = paragraphTop(paragraph) - cursor;
    const before = Math.max(0, room);
    // Wide spacing reaches up into a table right above the text, and would push this down.
    const shared = body[index - 1]?.table ? Math.min(0, room) / paragraph.lines : 0;
    // If a paragraph of 3 lines starts 6 points above the cursor right after a table, each line
    // gives up 2 points, so 14 becomes 12. Lines don't get lower than the text size, which would
    // cut off letters.
    const lineHeight = Math.max(paragraph.size, paragraphLineHeight(paragraph) + shared);
    // Counts the line height that is really written instead of the paragraph's bottom in the PDF,
    // so the next gap makes up for any difference. From 100, with 12 before and 3 lines of 14, it
    // moves to 154.
    cursor += before + lineHeight * paragraph.lines;
    const area = { left: margins.left, right: page.width - margins.right, before, lineHeight };
    flow.push(layoutParagraphXml(paragraph, area));
  }
  // A table at the end of the body has no later stretch to close it.
  closeTable();
  const footParagraphs = stretches.slice(foot).flatMap(({ paragraphs }) => paragraphs);
  const { frames, boxes } = footXml(footParagraphs, (box) => anchoredTextBoxXml(box, page, nextId()));
  // Boxes of overlapping foot texts need a paragraph to hang on, so they share a last spacer with
  // the pictures of the foot. The frames follow as paragraphs that carry their own place on the
  // page.
  const below = foot > 0 ? picturesOf(foot, cursor) + boxes : '';
  if (below) push(below);
  flow.push(frames);

  const section = sectionXml(page, margins);
  // Word keeps the properties of a section in its last paragraph, except for the final section,
  // where they stand by themselves at the end of the body. The closing spacer also keeps a table
  // from being the last thing on the page.
  const end = isLast ? spacerParagraphXml('') + section : spacerParagraphXml('', section);
  return spacerParagraphXml(drawings) + flow.join('') + end;
}

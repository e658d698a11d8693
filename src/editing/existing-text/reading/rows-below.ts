/** What stands below a text, as one block that can move down when the text needs more lines than there is room for. */

import { type PDFDict, PDFName } from '@cantoo/pdf-lib';
import { imageXObjectSizes } from '../../../pdf/content/image-placements.ts';
import { dictEntry } from '../../../pdf/content/operands.ts';
import type { Shape } from '../../../pdf/content/page-scene.ts';
import { STAMP_MARKER_KEY } from '../../../pdf/content/stamp-markers.ts';
import { transformPoint } from '../../../pdf/geometry/matrix.ts';
import { type Box, cornersOf } from '../../../pdf/geometry/rect.ts';
import { annotationsOfKind } from './followers.ts';
import type { OldParagraph } from './old-paragraph.ts';
import { boxInFrame, type PlacedGlyph, type TextPage } from './text-page.ts';
import { areTornApart, type Item, overlap } from './torn-rows.ts';

/**
 * The glyphs, shapes and annotations are the parts of one block and go down by the same distance;
 * there is no partial result, as one part that can't move makes findRowsBelow return undefined.
 */
export interface RowsBelow {
  glyphs: PlacedGlyph[];
  shapes: Shape[];
  annotations: PDFDict[];
  /** How far they move down. */
  by: number;
}

/** Shares of the text size. */
const LEAST_GAP = 0.5;
/**
 * With a text size of 10, the moved block must end at least 30 above the page's lower edge.
 */
const FOOT_MARGIN = 3;
const PROSE = 14;

/**
 * Marks of these kinds move along with the block, while a single one of the other kinds in it
 * rules out the move.
 */
const MOVABLE_MARKS = ['Link', 'Highlight', 'Underline', 'StrikeOut', 'Squiggly'].map((kind) => PDFName.of(kind));
const OTHER_MARKS = [
  'Ink',
  'FreeText',
  'Stamp',
  'Square',
  'Circle',
  'Line',
  'Polygon',
  'PolyLine',
  'Text',
  'Caret',
  'FileAttachment',
  'Watermark',
  'Redact',
].map((kind) => PDFName.of(kind));

/** The rows down to the next blank space that is high enough; `undefined` where something would be torn apart. */
export function findRowsBelow(
  paragraph: OldParagraph,
  by: number,
  column: Pick<Box, 'x1' | 'x2'>,
): RowsBelow | undefined {
  const { page, around, lines, followers } = paragraph;
  if (hasUnreadableDrawing(page)) return undefined;
  const { size, y: lastLine } = lines[lines.length - 1];
  // The empty array keeps undefined out of the set. Otherwise the filter below would drop plain
  // texts, which have neither a shape nor an annotation.
  const following = new Set(followers.flatMap(({ shape, annotation }) => shape ?? annotation ?? []));
  const marks = (kinds: PDFName[]) =>
    annotationsOfKind(page.page, ...kinds).map(({ annotation, rect }) => ({
      ...boxInFrame(page, cornersOf(rect)),
      annotation,
    }));
  const items: Item[] = [
    ...around.texts,
    ...page.scene.shapes.map((shape) => ({ ...boxInFrame(page, shape.points), shape })),
    ...marks(MOVABLE_MARKS),
    ...[...around.fixed, ...marks(OTHER_MARKS)].map((box) => ({ ...box, isFixed: true })),
  ].filter(({ shape, annotation }: Item) => !following.has((shape ?? annotation)!));
  // The order from the top down matters: blockBelow stops at the first wide gap and relies on
  // later items being no higher.
  const below = items.filter(({ y2 }) => y2 < lastLine).sort((a, b) => b.y2 - a.y2);
  const crossing = items.filter(({ y1, y2 }) => y2 >= lastLine && y1 < lastLine - 0.3 * size);

  // The gap must take up the move and still leave half a text size. With size 10 and a move of 12,
  // the block ends at the first gap of 17 or more.
  const block = blockBelow(below, column, by + LEAST_GAP * size, size);
  if (!block?.length || block.some(({ isFixed }) => isFixed)) return undefined;
  const [x1, x2] = [Math.min(...block.map((item) => item.x1)), Math.max(...block.map((item) => item.x2))];
  const bottom = Math.min(...block.map((item) => item.y1)) - by;
  let floor = around.page.y1 + FOOT_MARGIN * size;
  // What reaches from the last line into the space below must be a shape that encloses the block
  // on both sides. Its lower edge then raises the floor, so the block stays inside the frame.
  // Anything else that overlaps the block would be torn, so the search gives up.
  for (const item of crossing.filter((one) => overlap(one, { x1, x2 }))) {
    const isAround = item.x1 <= x1 + 0.5 && item.x2 >= x2 - 0.5 && item.shape;
    if (!isAround) return undefined;
    floor = Math.max(floor, item.y1 + LEAST_GAP * size);
  }
  const moving = new Set(block);
  // Looks for staying items in the strip that the block sweeps. If a part ends at 100 and moves by
  // 12, a staying item beneath it whose top is at 90 is in the way, one at 85 isn't.
  const isTaken = below.some(
    (item) => !moving.has(item) && block.some((one) => overlap(one, item) && item.y2 > one.y1 - by && item.y1 < one.y2),
  );
  const rows = block.filter((item) => overlap(item, column)).flatMap(({ y }) => y ?? []);
  /** What stands beside the text may go on further down than that, like the particulars of a letter. */
  const isTorn = block.some(
    (item) =>
      item.y !== undefined &&
      !rows.some((row) => Math.abs(row - item.y!) < 0.2 * size) &&
      around.texts.some(
        (text) => !moving.has(text) && text.y > item.y! && text.y < item.y! + 2 * size && overlap(text, item),
      ),
  );
  if (bottom < floor || isTaken || isTorn) return undefined;
  const staying = items.filter((item) => !moving.has(item));
  const foot = footOf(staying, size);
  // Refuses only a block that stood above the foot and would sink past its top. Without a foot the
  // value is negative infinity, and the test never holds.
  if (bottom < foot && bottom + by > foot) return undefined;
  if (areTornApart(paragraph, block, staying)) return undefined;

  const own = new Set(lines.flatMap(({ glyphs }) => glyphs));
  const ownRuns = new Set([...own].map(({ run }) => run));
  const texts = block.filter(({ y }) => y !== undefined);
  // The middle of the glyph decides, with 0.6 of the text size to spare at either end, so that
  // glyphs just outside the text's box still go with it.
  const isIn = ({ x, y, width }: PlacedGlyph, text: Item) =>
    y > text.y1 && y < text.y2 && x + width / 2 > text.x1 - 0.6 * size && x + width / 2 < text.x2 + 0.6 * size;
  const glyphs = page.glyphs.filter(
    (glyph) => glyph.isAlong && !own.has(glyph) && texts.some((text) => isIn(glyph, text)),
  );
  // A run with glyphs in both the paragraph and the block can't be split between them, so one such
  // glyph stops everything.
  if (glyphs.some((glyph) => ownRuns.has(glyph.run) || !mayMove(page, glyph, by))) return undefined;
  return {
    glyphs,
    shapes: block.flatMap(({ shape }) => shape ?? []),
    annotations: block.flatMap(({ annotation }) => annotation ?? []),
    by,
  };
}

/** The top of a page number or the like. Beside it, text would read as if they were one line. */
function footOf(staying: readonly Item[], size: number): number {
  const texts = staying.filter(({ y }) => y !== undefined);
  const lowest = Math.min(...texts.map(({ y = 0 }) => y));
  const foot = texts.filter(({ y = 0 }) => y < lowest + 0.2 * size);
  // With size 10 and the lowest baseline at 30, texts below 32 form the foot. Another text at 45
  // is too close for it to count as apart, one at 60 isn't.
  const isApart = texts.every((text) => foot.includes(text) || text.y! > lowest + 2 * size);
  return isApart ? Math.max(...foot.map(({ y2 }) => y2)) : Number.NEGATIVE_INFINITY;
}

/** Forms and shadings may paint anywhere. */
function hasUnreadableDrawing({ page, ops }: TextPage): boolean {
  const images = imageXObjectSizes(page);
  return ops.some(
    ({ operator, operands: [name] }) =>
      operator === 'sh' || (operator === 'Do' && name?.type === 'name' && !images.has(name.value)),
  );
}

/** From the top down; `undefined` beside running text, whose lines belong to another column. */
function blockBelow(
  below: readonly Item[],
  column: Pick<Box, 'x1' | 'x2'>,
  room: number,
  size: number,
): Item[] | undefined {
  // Each pass gathers the block anew within the current column, then widens the column to what it
  // found. The edges only move outwards and no further than the items reach, so the loop ends.
  let { x1, x2 } = column;
  for (;;) {
    const block: Item[] = [];
    // Comparisons with NaN are false, so the first item in the column is taken however far down it
    // begins; only gaps after it count.
    let bottom = Number.NaN;
    for (const item of below) {
      if (bottom - item.y2 >= room) break;
      if (!overlap(item, { x1, x2 })) continue;
      block.push(item);
      bottom = Math.min(item.y1, bottom || item.y1);
    }
    const known = new Set(block);
    const rows = block.flatMap(({ y }) => y ?? []);
    // Bullets, numbers and prices stand beside their rows.
    const isBeside = ({ y, y1, y2 }: Item) =>
      rows.some((row) =>
        y === undefined ? y2 - y1 < size && y1 > row - 0.2 * size && y2 < row + size : Math.abs(y - row) < 0.2 * size,
      );
    const beside = below.filter((item) => !known.has(item) && isBeside(item));
    if (beside.some((item) => item.x2 - item.x1 > PROSE * size)) return undefined;
    const [left, right] = [x1, x2];
    // Items beside a row aren't added here but widen the column for the next pass. With a column
    // from 50 to 300, a price from 350 to 380 stretches it to 380.
    for (const item of [...block, ...beside]) [x1, x2] = [Math.min(x1, item.x1), Math.max(x2, item.x2)];
    if (x1 === left && x2 === right) return block;
  }
}

/** Text that the program itself has added knows its place, and a clip would cut off what leaves it. */
function mayMove({ scene, toPage }: TextPage, { x, y, run }: PlacedGlyph, by: number): boolean {
  const setting = scene.settings.get(run.index);
  const isOwn = setting?.marks.some(
    ({ operands: [, properties] }) => properties?.type === 'dict' && dictEntry(properties.entries, STAMP_MARKER_KEY),
  );
  // The move is subtracted in the text's own frame before the conversion, because the clip is
  // compared in page coordinates. A run without settings or clip passes.
  const [pageX, pageY] = transformPoint(toPage, [x, y - by]);
  const clip = setting?.clip;
  return !isOwn && (!clip || (pageX >= clip[0] - 1 && pageX <= clip[2] + 1 && pageY >= clip[1] && pageY <= clip[3]));
}

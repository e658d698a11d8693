/** What stands around a text on its page, and how much room it has. */

import { PDFName } from '@cantoo/pdf-lib';
import { findImagePlacements, imageXObjectSizes } from '../../../pdf/content/image-placements.ts';
import { isBlankGlyph, isInvisible } from '../../../pdf/content/page-glyphs.ts';
import type { Shape } from '../../../pdf/content/page-scene.ts';
import { cropRect } from '../../../pdf/geometry/crop-rect.ts';
import type { Point } from '../../../pdf/geometry/matrix.ts';
import { type Box, boundingRect, cornersOf } from '../../../pdf/geometry/rect.ts';
import { LIST_MARKER_PATTERN } from '../../../pdf/text/paragraphs.ts';
import { seenSize } from '../run-tools.ts';
import { annotationsOfKind, type Follower } from './followers.ts';
import type { OldLine } from './line-letters.ts';
import { boxInFrame, type PlacedGlyph, type TextPage } from './text-page.ts';

/** Text on one baseline without a wide gap. */
export interface Stretch extends Box {
  y: number;
  text: string;
}

/** A column of the page whose text is apart from what stands beside it. */
export interface OwnColumn {
  x1: number;
  x2: number;
  /** The last baseline of the columns beside it. */
  endBeside: number;
}

export interface Surroundings {
  /** The other text of the page. */
  texts: Stretch[];
  /** Lines, frames, coloured areas, pictures and form fields: text must not cross their edges. */
  frames: Box[];
  /** Of these, the form fields: text can't stand in them either. */
  fields: Box[];
  /** Areas that hide what was drawn before the operation. */
  covers: (Box & { op: number })[];
  page: Box;
  /** Where a column of running text beside the lines begins. */
  beside?: number;
  /** The column that can move without the rest of the page. */
  column?: OwnColumn;
  /** In text sizes: how far the lines keep off the text beside them. */
  clearance?: number;
}

/** Shares of the text size. */
export const ASCENT = 0.68;
export const DESCENT = 0.16;

export function readSurroundings(
  page: TextPage,
  own: ReadonlySet<PlacedGlyph>,
  followers: readonly Follower[],
  size: number,
): Surroundings {
  const following = new Set<Shape | undefined>(followers.map(({ shape }) => shape));
  const shapes = page.scene.shapes
    .filter((shape) => !following.has(shape))
    .map((shape) => ({ shape, box: boxInFrame(page, shape.points) }));
  const pictures = findImagePlacements(page.ops, imageXObjectSizes(page.page)).map(({ op, corners }) => ({
    ...boxInFrame(page, corners),
    op,
  }));
  const fields = annotationsOfKind(page.page, PDFName.of('Widget')).map(({ rect }) =>
    boxInFrame(page, cornersOf(rect)),
  );
  // The bounds of large artwork say nothing about where it paints.
  const colored = shapes.filter(({ shape }) => shape.filled && !shape.isBlank && isPlain(shape));
  const coloredAreas = colored.map(({ shape, box }) => ({ ...box, op: shape.last }));
  /** White on white is no box for a reader, but on a coloured ground it is. A gradient is made of many stripes. */
  const isSeen = ({ shape, box: { x1, x2, y1, y2 } }: (typeof shapes)[0]) => {
    if (!shape.isBlank) return true;
    const [x, y] = [(x1 + x2) / 2, (y1 + y2) / 2];
    // A picture may be of white paper, where lines with white behind each aren't in boxes.
    const isPanel = y2 - y1 > 2 * size;
    const grounds = [...coloredAreas, ...(isPanel ? pictures : [])].filter(({ op }) => op < shape.first);
    const isColored = ([x, y]: Point) => grounds.some((box) => box.x1 < x && box.x2 > x && box.y1 < y && box.y2 > y);
    const beside: Point[] = [
      [x1 - 1, y],
      [x2 + 1, y],
      [x, y1 - 1],
      [x, y2 + 1],
    ];
    return beside.every(isColored);
  };
  const drawn = shapes.filter((one) => isSeen(one) && (isPlain(one.shape) || one.box.y2 - one.box.y1 < 6 * size));
  const areas = shapes.filter(({ shape }) => shape.filled && isPlain(shape));
  const frames = [...drawn.map(({ box }) => box), ...pictures, ...fields];
  return {
    texts: readStretches(page, own, size, frames),
    frames,
    fields,
    covers: [...areas.map(({ shape, box }) => ({ ...box, op: shape.last })), ...pictures],
    page: boxInFrame(page, cornersOf(cropRect(page.page))),
  };
}

/** A share of the shorter side. */
const ROUNDEST_CORNER = 0.35;

/**
 * Whether it is a box, with sharp or with round corners. Some programs begin a rectangle in the middle of a side, and so
 * give it a point more.
 */
export function isPlain({ points, isCurved }: Shape): boolean {
  const [x1, y1, x2, y2] = boundingRect(points);
  if (isCurved) {
    const radius = ROUNDEST_CORNER * Math.min(x2 - x1, y2 - y1);
    const isAtEnd = (value: number, from: number, to: number) => Math.min(value - from, to - value) < radius;
    return points.every(([x, y]) => isAtEnd(x, x1, x2) && isAtEnd(y, y1, y2));
  }
  if (points.length <= 5) return true;
  const isOn = (value: number, ...sides: number[]) => sides.some((side) => Math.abs(value - side) < 0.01);
  return points.every(([x, y]) => isOn(x, x1, x2) || isOn(y, y1, y2));
}

function readStretches(
  page: TextPage,
  own: ReadonlySet<PlacedGlyph>,
  lineSize: number,
  frames: readonly Box[],
): Stretch[] {
  const stretches: Stretch[] = [];
  // A number and its unit may stand close together, each in a cell of its own.
  const uprights = frames.filter(({ y1, y2 }) => y2 - y1 > lineSize);
  const isDivided = (from: number, to: number, y: number) =>
    uprights.some(({ x1, x2, y1, y2 }) => y1 < y && y2 > y && [x1, x2].some((edge) => edge > from && edge < to));
  for (const glyph of page.glyphs) {
    if (!glyph.isAlong || own.has(glyph) || isBlankGlyph(glyph) || isInvisible(glyph.run)) continue;
    const { x, y, width, text = '' } = glyph;
    const size = seenSize(glyph.run, lineSize);
    const last = stretches.at(-1);
    const isNext = last && Math.abs(last.y - y) < 0.35 * size && x > last.x2 - 0.6 * size && x < last.x2 + 0.9 * size;
    const isApart = isNext && x > last.x2 + 0.15 * size;
    if (isNext && !(isApart && isDivided(last.x2, x, y))) {
      last.text += isApart ? ` ${text}` : text;
      last.x2 = Math.max(last.x2, x + width);
    } else stretches.push({ x1: x, x2: x + width, y1: y - DESCENT * size, y2: y + ASCENT * size, y, text });
  }
  return stretches;
}

export type Extent = Pick<OldLine, 'left' | 'right' | 'y' | 'size'>;

/** In text sizes, with wide line spacing. Lines of one text are further apart. */
const HALF_A_LINE = 0.82;

/** In text sizes: the least distance from a text beside it, unless more is asked for. */
const OFF_TEXT = 0.3;

/** In text sizes above the baseline: text may stand on such a line, like on the drawn dots that lead to a price. */
const ON_LINE = 0.2;

/** How far text on this baseline may reach beyond its extent. */
export function freeRoom(
  { texts, frames, page, beside = Infinity, clearance = OFF_TEXT }: Surroundings,
  { left, right, y, size }: Extent,
): [number, number] {
  const end = Math.min(page.x2 - size, beside - OFF_TEXT * size);
  let [from, to] = [Math.min(left, page.x1 + size), Math.max(right, end)];
  /** An amount in the middle beside two lines stands half a line off each of them, and letters would touch it. */
  const onOneHeight = (text: Stretch): Stretch => {
    const isAsLarge = text.y2 - text.y1 > 0.8 * (ASCENT + DESCENT) * size;
    return isAsLarge && Math.abs(text.y - y) < HALF_A_LINE * size ? { ...text, y1: y, y2: y + size } : text;
  };
  const keepOff = (boxes: readonly Box[], gap: number) => {
    for (const { x1, y1, x2, y2 } of boxes) {
      const isLine = y2 - y1 < 0.15 * size;
      if (y1 > y + 0.55 * size || y2 < y + (isLine ? ON_LINE : 0.05) * size) continue;
      for (const edge of [x1, x2]) {
        if (edge > right - 0.2 * size && x2 > right - 0.05 * size) to = Math.min(to, Math.max(right, edge - gap));
        if (edge < left + 0.2 * size && x1 < left + 0.05 * size) from = Math.max(from, Math.min(left, edge + gap));
      }
    }
  };
  // An accent or a raised letter at its end may stand over the text that follows.
  const behind = texts.filter(({ x1, x2 }) => x1 > right - size && x2 > right).map(onOneHeight);
  const before = texts.filter(({ x2 }) => x2 < left + 0.2 * size).map(onOneHeight);
  keepOff([...behind.map((text) => ({ ...text, x1: Math.max(text.x1, right) })), ...before], clearance * size);
  keepOff(frames, 0.12 * size);
  return [from, to];
}

/** Whether a new line beneath the old last one would touch something, or leave the page. */
export function isTaken({ texts, frames, fields, page }: Surroundings, line: Extent, last: Extent): boolean {
  const [bottom, top] = [line.y - 1.3 * DESCENT * line.size, last.y - 1.5 * DESCENT * last.size];
  const crosses = ({ x1, x2, y1, y2 }: Box) =>
    x1 < line.right && x2 > line.left && [y1, y2].some((edge) => edge > bottom && edge < top);
  // A table's border may lie as close under its text as a line that underlines a word, but is longer on both sides.
  const isBorder = ({ x1, x2, y1, y2 }: Box) =>
    y2 - y1 < 0.15 * last.size && x1 < last.left - 1 && x2 > last.right + 1 && y1 > bottom && y2 < last.y;
  const hides = ({ x1, x2, y1, y2 }: Box) =>
    x1 < line.right && x2 > line.left && y1 < line.y + ASCENT * line.size && y2 > bottom && y2 < last.y + last.size / 2;
  return (
    bottom < page.y1 ||
    frames.some((frame) => crosses(frame) || isBorder(frame)) ||
    fields.some(hides) ||
    texts.some((text) => text.y < top && crosses(text))
  );
}

/** Whether other text stands on the line's height, as in a table's row. */
export const hasNeighbours = ({ texts }: Surroundings, { y, size }: Pick<Extent, 'y' | 'size'>) =>
  texts.some((text) => Math.abs(text.y - y) < 0.3 * size);

/** In text sizes. Columns of running text are wider. */
const SHORT_CELL = 10;

/** Whether the lines are the wrapped text of a table's cell: beside them stands a short text, or several. */
export function standsInRow(
  { texts }: Pick<Surroundings, 'texts'>,
  lines: readonly Pick<Extent, 'y' | 'size'>[],
): boolean {
  const [{ y: top, size }] = lines;
  const bottom = lines[lines.length - 1].y;
  const beside = texts.filter(({ y }) => y < top + 0.3 * size && y > bottom - 0.3 * size);
  const onOneLine = beside.filter(({ y }) => Math.abs(y - beside[0].y) < 0.3 * size);
  if (onOneLine.length > 1 || beside.length === 0) return onOneLine.length > 1;
  // Cells whose text stands in the middle of the row's height have it on different lines.
  const isShort = beside.every(({ x1, x2 }) => x2 - x1 < SHORT_CELL * size);
  return isShort && (beside.length === 1 || beside.some(({ x1 }) => x1 > Math.min(...beside.map(({ x2 }) => x2))));
}

/** Points: how far the sides of a cell may end from the middle of its other borders. */
const BORDER = 2;

/**
 * The last baseline of the table's row, where lines drawn around its cells say which texts are in it, and the lines have
 * their cell to themselves.
 */
export function endOfDrawnRow({ texts, frames }: Surroundings, lines: readonly Extent[]): number | undefined {
  const [{ y: top, size }, { y: bottom }] = [lines[0], lines[lines.length - 1]];
  const [left, right] = [Math.min(...lines.map((line) => line.left)), Math.max(...lines.map((line) => line.right))];
  const edges = frames.filter(({ x1, x2 }) => x1 < right && x2 > left).flatMap(({ y1, y2 }) => [y1, y2]);
  const ceiling = Math.min(...edges.filter((edge) => edge > top + size / 2));
  const floor = Math.max(...edges.filter((edge) => edge < bottom));
  // Boxes to tick between two lines make no cells.
  const sides = frames.filter(({ y1, y2 }) => y1 < floor + BORDER && y2 > ceiling - BORDER);
  const row = texts.filter(({ y }) => y > floor && y < ceiling);
  /** A box beside the lines that has an end of its own: its text would be torn apart, or moved without need. */
  const goesOnBelow = (box: Box) => {
    if (box.y1 > floor - BORDER || box.y2 < floor + BORDER) return false;
    const inBox = texts.filter(({ x1, x2, y }) => x1 > box.x1 && x2 < box.x2 && y > box.y1 && y < box.y2);
    const [above, below] = [inBox.filter(({ y }) => y > floor), inBox.filter(({ y }) => y < floor)];
    if (below.length === 0) return false;
    const isJoined = sides
      .filter((side) => side !== box)
      .flatMap(({ x1, x2 }) => [x1, x2])
      .some((edge) => Math.min(Math.abs(edge - box.x1), Math.abs(edge - box.x2)) < BORDER);
    if (above.length === 0) return !isJoined;
    const [from, to] = [Math.max(...below.map(({ y }) => y)) + size / 2, Math.min(...above.map(({ y }) => y))];
    const isDivided = frames.some(
      ({ x1, x2, y1, y2 }) => x1 < box.x2 && x2 > box.x1 && [y1, y2].some((edge) => edge > from && edge < to),
    );
    return !isDivided;
  };
  const isBeside = ({ x1, x2 }: Box) =>
    sides
      .flatMap((side) => [side.x1, side.x2])
      .some((side) => (side > x2 - 1 && side < left + 1) || (side > right - 1 && side < x1 + 1));
  /** Running text alone in its frame is a table of one cell. A single line may be the entry in a form's printed box. */
  const isFramed = lines.length > 1 && sides.some(({ x1 }) => x1 < left) && sides.some(({ x2 }) => x2 > right);
  const isDrawn = Number.isFinite(ceiling - floor) && (row.length > 0 ? row.every(isBeside) : isFramed);
  if (isDrawn && frames.some((box) => (box.x1 > right || box.x2 < left) && goesOnBelow(box))) return undefined;
  return isDrawn ? Math.min(bottom, ...row.map(({ y }) => y)) : undefined;
}

/** In text sizes. Lines further apart than this are paragraphs. */
const [CLOSEST_LINES, WIDEST_LINES] = [1.05, 1.6];

/** How far apart the lines around a single one are, which has no distance of its own; `undefined` in a table. */
export function lineDistance({ texts }: Surroundings, { left, y, size }: Extent): number | undefined {
  const near = texts.filter((text) => Math.abs(text.y - y) < 30 * size);
  // The rows of a table are further apart than the lines in it.
  const isInRow = (text: { y: number }) =>
    near.some((other) => {
      const isBeside = other !== text && Math.abs(other.y - text.y) < 0.3 * size;
      return isBeside && !LIST_MARKER_PATTERN.test(`${other.text} `);
    });
  if (isInRow({ y })) return undefined;
  const isAlike = ({ y1, y2 }: Box) => Math.abs(y2 - y1 - (ASCENT + DESCENT) * size) < 0.03 * size;
  const lines = near.filter((text) => isAlike(text) && !isInRow(text));
  const distances = [...lines, { x1: left, y }].flatMap((upper) =>
    lines.filter(({ x1 }) => Math.abs(x1 - upper.x1) < 0.1 * size).map((lower) => Math.abs(upper.y - lower.y)),
  );
  const usual = distances.filter((distance) => distance > CLOSEST_LINES * size && distance < WIDEST_LINES * size);
  return usual.length > 0 ? Math.min(...usual) : undefined;
}

/** The right edge of the text above and below that starts where this does. */
export function columnEdge({ texts }: Surroundings, lines: readonly OldLine[]): number {
  const [{ size, y }] = lines;
  const left = Math.min(...lines.map((line) => line.left));
  const column = texts.filter((text) => Math.abs(text.x1 - left) < 3 * size && Math.abs(text.y - y) < 30 * size);
  return Math.max(...lines.map(({ right }) => right), ...column.map(({ x2 }) => x2));
}

/** Share of the page's width. */
const SLIM_MARGIN = 0.1;

/**
 * The right edge of the column in whose middle the lines stand. Where other centred lines end says nothing about it, only
 * text that begins at one edge; a flyer without any has the page's width.
 */
export function edgeAroundMiddle({ texts, page }: Surroundings, lines: readonly OldLine[]): number {
  const [{ size }] = lines;
  const widest = lines.reduce((best, line) => (line.right - line.left > best.right - best.left ? line : best));
  const columns = texts.map(({ x1 }) => {
    const members = texts.filter((text) => Math.abs(text.x1 - x1) < 0.1 * size);
    return { x1, x2: Math.max(...members.map(({ x2 }) => x2)), count: members.length };
  });
  const around = columns.find(
    ({ x1, x2, count }) => count > 2 && Math.abs(x1 + x2 - widest.left - widest.right) < 4 * size && x2 > widest.right,
  );
  return around?.x2 ?? Math.max(widest.right, page.x2 - SLIM_MARGIN * (page.x2 - page.x1));
}

/** Whether the line is an item of a list whose bullet or number stands apart, as a letter or as a small drawing. */
export function hasMarker({ texts, frames }: Surroundings, { left, y, size }: OldLine): boolean {
  const isBefore = ({ x1, x2 }: Box) => x2 < left && x2 > left - 3 * size && x2 - x1 < 2.5 * size;
  const isDot = ({ x1, x2, y1, y2 }: Box) =>
    Math.max(x2 - x1, y2 - y1) < 0.8 * size &&
    Math.min(x2 - x1, y2 - y1) > 0.1 * size &&
    y1 > y - 0.1 * size &&
    y2 < y + size;
  return (
    texts.some(
      (text) => isBefore(text) && Math.abs(text.y - y) < 0.2 * size && LIST_MARKER_PATTERN.test(`${text.text} `),
    ) || frames.some((frame) => isBefore(frame) && isDot(frame))
  );
}

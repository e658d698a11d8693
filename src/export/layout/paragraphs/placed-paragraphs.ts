/** The paragraphs of a page, measured along and across the direction of their text, and the runs they are made of. */

import type { Box } from '../../../pdf/geometry/rect.ts';
import { joinBrokenLines } from '../../../pdf/text/broken-lines.ts';
import { withItemStarts, withMarkersInLine } from '../../../pdf/text/item-starts.ts';
import { findPanels, standInLines } from '../../../pdf/text/panels.ts';
import {
  CLAUSE_NUMBER,
  findParagraphLines,
  LIST_MARKER_PATTERN,
  partAbbreviation,
} from '../../../pdf/text/paragraphs.ts';
import { placeLine } from '../../../pdf/text/placed-lines.ts';
import { withMarksInLine } from '../../../pdf/text/raised-marks.ts';
import { readingOrder } from '../../../pdf/text/reading-order.ts';
import type { Barriers, RulingLine } from '../../../pdf/text/tables/rulings.ts';
import { textWidthFractions } from '../../../pdf/text/text-item-quad.ts';
import { groupTextLines, type TextLine } from '../../../pdf/text/text-lines.ts';
import { findWideLines } from '../../../pdf/text/wide-lines.ts';
import { type ExportFont, fontFamilyClass } from '../fonts/export-fonts.ts';
import type { LayoutTarget, TextFit } from '../fonts/text-fit.ts';
import type { InkedItem } from '../inked-items.ts';
import { itemSize } from '../seen-page.ts';
import { hasOwnLines, type Room, roomOf, surroundingsOf } from './block-room.ts';
import { partingSeams } from './parting-seams.ts';
import { firstWordWidth, type PlacedBlock, type PlacedLine } from './placed-lines.ts';
import { linesByCell } from './ruled-cells.ts';

export interface StyledRun extends ExportFont, TextFit {
  /** A line feed stands for a line that was ended on purpose. */
  text: string;
  /** RRGGBB. */
  color: string;
  /** Above the baseline, in points. */
  rise?: number;
  struck?: boolean;
}

export interface PlacedParagraph extends PlacedBlock {
  /** Each was ended on purpose, as in an address. */
  hasOwnLines: boolean;
  /** How far its lines could reach. */
  room: Room;
  /** Which column of running text it stands in, where the page has some. */
  column?: number;
}

export interface PageArea {
  width: number;
  height: number;
  /** Small filled ones, which may be bullets. */
  shapes?: readonly Box[];
  /** All that is painted, of which some are areas behind text. */
  strokes?: readonly Box[];
  /** Larger ones, and pictures. */
  pictures?: readonly Box[];
  /** Where the texts of close columns meet. */
  seams?: readonly RulingLine[];
}

function placeParagraph(members: TextLine[], dir: TextLine['dir'], items: readonly InkedItem[]): PlacedBlock {
  const [dx, dy] = dir;
  const along = (x: number, y: number) => dx * x + dy * y;
  const placeItem = (item: InkedItem) => ({ ...item, start: along(item.transform[4], item.transform[5]) });
  const lines = members
    .map(({ origin: [x, y], width, size, items: indexes }) => ({
      start: along(x, y),
      end: along(x, y) + width,
      across: dx * y - dy * x,
      size,
      items: indexes.map((index) => placeItem(items[index])),
    }))
    .sort((a, b) => b.across - a.across);
  const size = Math.max(...lines.map((line) => line.size));
  const [first, last] = [lines[0].across, lines.at(-1)!.across];
  return {
    lines,
    dir,
    size,
    leading: lines.length > 1 ? (first - last) / (lines.length - 1) : 1.2 * size,
    start: Math.min(...lines.map((line) => line.start)),
    end: Math.max(...lines.map((line) => line.end)),
    top: first + 0.92 * size,
    bottom: last - 0.28 * size,
    pale: lines.every((line) => line.items.every((item) => item.pale)),
  };
}

const WIDEST_PITCH = 1.75;
/** How far above a line its paragraph may begin, in text sizes. */
const FARTHEST_START = 20;
/** Closer than this, lines stand beside each other. */
const SAME_HEIGHT = 0.2;

/** Where the text of a list item or clause begins, behind its number or bullet; `undefined` for other text. */
function itemTextStart({ text, origin, width, items: own }: TextLine, items: readonly InkedItem[]): number | undefined {
  const marker = (LIST_MARKER_PATTERN.exec(text) ?? CLAUSE_NUMBER.exec(text))?.[0];
  if (!marker) return undefined;
  const isApart = own.length > 1 && items[own[0]].str.trim() === marker.trim();
  const next = isApart && own.slice(1).find((index) => items[index].str.trim());
  return next ? items[next].transform[4] : origin[0] + width * textWidthFractions(text)[marker.length];
}

/** The further lines of a list item stand below its text, and not below its number. There may be more than a blank between the two. */
function withHangingLines(
  paragraphs: readonly TextLine[][],
  items: readonly InkedItem[],
  rulings?: Barriers,
): TextLine[][] {
  const hanging = new Map<TextLine[], TextLine[]>();
  for (const lines of paragraphs) {
    const [first] = lines;
    if (first.startsItem || first.dir[0] < 0.999) continue;
    const hasMarker = LIST_MARKER_PATTERN.test(`${first.text} `);
    const item = paragraphs.find(([above, ...others]) => {
      if (hasMarker && !partAbbreviation(above.text, first.text)) return false;
      const start = others.length === 0 && above.dir[0] > 0.999 ? itemTextStart(above, items) : undefined;
      const distance = above.origin[1] - first.origin[1];
      return (
        start !== undefined &&
        first.origin[0] - start > -0.4 * first.size &&
        first.origin[0] - start < first.size &&
        Math.abs(above.size - first.size) < 0.1 * first.size &&
        distance > 0.8 * first.size &&
        distance < WIDEST_PITCH * first.size &&
        above.width > 0.7 * first.width &&
        !rulings?.horizontal.some(
          ({ at, from, to }) => at < above.origin[1] - 2 && at > first.origin[1] + 2 && from < start && to > start,
        )
      );
    });
    if (item) hanging.set(item, lines);
  }
  const joined = new Set(hanging.values());
  return paragraphs.flatMap((lines) => (joined.has(lines) ? [] : [[...lines, ...(hanging.get(lines) ?? [])]]));
}

/**
 * The lines of an address or a table's cell follow each other, though texts beside them stand on heights between
 * theirs. A line that has something beside itself begins a row of its own.
 */
function withInterruptedLines(paragraphs: readonly TextLine[][], rulings?: Barriers): TextLine[][] {
  const sorted = paragraphs.filter(([{ dir }]) => dir[0] > 0.999).sort((a, b) => b[0].origin[1] - a[0].origin[1]);
  const lines = sorted.flat().sort((a, b) => b.origin[1] - a.origin[1]);
  const isAlone = (line: TextLine, index: number) =>
    [lines[index - 1], lines[index + 1]].every(
      (other) => !other || Math.abs(other.origin[1] - line.origin[1]) > SAME_HEIGHT * line.size,
    );
  const alone = new Set(lines.filter(isAlone));
  const whole = new Map(sorted.map((members) => [members, members]));
  for (const [index, lower] of sorted.entries()) {
    const [{ origin, size }] = lower;
    if (!alone.has(lower[0])) continue;
    for (let at = index - 1; at >= 0 && sorted[at][0].origin[1] - origin[1] < FARTHEST_START * size; at--) {
      const upper = whole.get(sorted[at]);
      const last = upper?.at(-1);
      const distance = last ? last.origin[1] - origin[1] : 0;
      if (!upper || !last || distance <= 0 || distance > WIDEST_PITCH * size) continue;
      if (Math.abs(last.origin[0] - origin[0]) > 0.4 * size || Math.abs(last.size - size) > 0.1 * size) continue;
      const isBetween = (line: TextLine) =>
        line !== last &&
        line.origin[1] < last.origin[1] + SAME_HEIGHT * size &&
        line.origin[1] > origin[1] + SAME_HEIGHT * size;
      const joined = [...upper, ...lower];
      if (!lines.some(isBetween) || findParagraphLines(joined, last, rulings).length < joined.length) continue;
      whole.set(sorted[at], joined);
      whole.delete(lower);
      break;
    }
  }
  return paragraphs
    .flatMap((members) => (members[0].dir[0] > 0.999 ? [whole.get(members) ?? []] : [members]))
    .filter(({ length }) => length > 0);
}

/** The lines as they are read, each with its column; what stands on a coloured area beside them follows as a whole. */
function linesAsRead(lines: readonly TextLine[], items: readonly InkedItem[], strokes: readonly Box[]) {
  const blocks = findPanels(strokes, items).flatMap(({ area, items: own }) => {
    const inside = lines.filter((line) => line.items.every((index) => own.has(items[index])));
    return inside.length > 0 ? { inside, standIns: standInLines(area, inside[0].size) } : [];
  });
  const free = lines.filter((line) => !blocks.some(({ inside }) => inside.includes(line)));
  const order = readingOrder([...free.map((line) => placeLine(line)), ...blocks.flatMap(({ standIns }) => standIns)]);
  return order.flatMap(({ lines: read, isColumn }, index) =>
    read.flatMap((placed) => {
      const block = blocks.find(({ standIns }) => standIns.includes(placed));
      if (!block) return { line: placed.line, column: isColumn ? index : undefined };
      if (block.standIns[0] !== placed) return [];
      const own = readingOrder(block.inside.map((line) => placeLine(line))).flatMap((stretch) => stretch.lines);
      return own.map(({ line }) => ({ line, column: undefined }));
    }),
  );
}

/** The paragraphs as they are read, each with its column. Text in other directions comes last. */
function inReadingOrder(
  paragraphs: readonly TextLine[][],
  items: readonly InkedItem[],
  strokes: readonly Box[],
): { members: TextLine[]; column?: number }[] {
  const upright = paragraphs.flat().filter(({ dir }) => dir[0] > 0.999);
  const read = linesAsRead(upright, items, strokes);
  const places = new Map(read.map(({ line, column }, at) => [line, { at, column }]));
  const placeOf = ([first]: TextLine[]) => places.get(first) ?? { at: Number.POSITIVE_INFINITY, column: undefined };
  return paragraphs
    .map((members) => ({ members, ...placeOf(members) }))
    .sort((a, b) => (a.at === b.at ? 0 : a.at - b.at))
    .map(({ members, column }) => ({ members, column }));
}

export function placeParagraphs(
  inked: readonly InkedItem[],
  { width, shapes = [], strokes = [], pictures = [], seams = [] }: PageArea,
  rulings?: Barriers,
): PlacedParagraph[] {
  const items = withMarksInLine(inked);
  const parting = partingSeams(seams, items);
  const parted =
    parting.length > 0 ? { horizontal: [], ...rulings, vertical: [...(rulings?.vertical ?? []), ...parting] } : rulings;
  const pieces = joinBrokenLines(groupTextLines(items, parted), parted);
  const lines = withMarkersInLine(withItemStarts(pieces, shapes), parted);
  const used = new Set<TextLine>();
  const cells = rulings && linesByCell(lines, rulings);
  const paragraphs = lines.flatMap((line) => {
    if (used.has(line)) return [];
    const near = findParagraphLines(cells?.get(line) ?? lines, line, rulings);
    const found = near.length > 1 ? near : findWideLines(cells?.get(line) ?? lines, line, rulings);
    // Only its unused neighbours: a paragraph can't step over a line that belongs to another.
    const at = found.indexOf(line);
    const from = found.findLastIndex((other, index) => index < at && used.has(other)) + 1;
    const to = found.findIndex((other, index) => index > at && used.has(other));
    const members = found.slice(from, to < 0 ? undefined : to);
    for (const member of members) used.add(member);
    return [members];
  });
  const whole = withHangingLines(withInterruptedLines(paragraphs, rulings), items, rulings);
  const blocks = inReadingOrder(whole, items, strokes).map(({ members, column }) => ({
    ...placeParagraph(members, members[0].dir, items),
    column,
  }));
  const surroundings = surroundingsOf(blocks, { width, pictures, rulings });
  return blocks.map((block) => {
    const room = roomOf(block, surroundings);
    return { ...block, room, hasOwnLines: hasOwnLines(block, room) };
  });
}

/** Clockwise, in degrees. */
export function rotationOf({ dir: [dx, dy] }: PlacedParagraph): number {
  return Math.round((-Math.atan2(dy, dx) * 18000) / Math.PI) / 100 || 0;
}

/** The middle of a box of this width that begins with the paragraph, measured from the page's top left corner. */
export function centerOf(paragraph: PlacedParagraph, width: number, pageHeight: number): [x: number, y: number] {
  const [dx, dy] = paragraph.dir;
  const [along, across] = [paragraph.start + width / 2, (paragraph.top + paragraph.bottom) / 2];
  return [dx * along - dy * across, pageHeight - (dy * along + dx * across)];
}

/**
 * Lines become this much narrower than they were when sizes and distances are rounded, as a share of their width.
 * Programs for slides also measure text their own way, and its boxes have room for that.
 */
const NARROWING = { word: 0.02, slides: 0.04 };

/** How much wider the paragraph may become before the line's next word moves up; below 0 when it has room already. */
export function roomBeforeNextWord(
  { lines, start, end }: PlacedParagraph,
  index: number,
  hasNoIndent: boolean,
): number | undefined {
  const [line, next] = [lines[index], lines[index + 1]];
  const room = end - line.end + (index > 0 || hasNoIndent ? line.start - start : 0);
  return next && firstWordWidth(next) - room;
}

/** The next word has room, or nearly so. Left to wrap, the two lines would run together. */
export function endsEarly(room: number, { start, end, size }: PlacedLine, target: LayoutTarget): boolean {
  return room < Math.max(-0.1 * size, NARROWING[target] * (end - start) - 0.05 * size);
}

/**
 * How much wider a line of running text is written in Word, so that it needs no break of its own before a word that
 * nearly fits. 0 when a break is better: the word had all its room, or the line has none to grow.
 */
export function wideningBefore(room: number, line: PlacedLine, { end }: PlacedParagraph): number {
  const blank = 0.3 * line.size;
  const wanted = 1.5 * NARROWING.word * (line.end - line.start) - room;
  return room > -blank && line.end + wanted < end ? wanted : 0;
}

/** Letters of one width mostly are a program's text, whose lines stay as they are. Their numbers can be in another font. */
export function isCode({ items }: PlacedLine): boolean {
  const letters = (some: PlacedLine['items']) => some.reduce((sum, { str }) => sum + str.length, 0);
  return letters(items.filter(({ font }) => fontFamilyClass(font.font) === 'modern')) > 0.7 * letters(items);
}

export function runOf(item: InkedItem, text: string): StyledRun {
  const inHalves = (points: number) => Math.round(points * 2) / 2;
  const rise = inHalves(item.mark?.rise ?? 0);
  const size = Math.max(0.5, inHalves(item.mark?.size ?? itemSize(item)));
  return { text, size, color: item.color, ...item.font, ...(rise && { rise }), ...(item.struck && { struck: true }) };
}

/** The run joins the last one when it looks the same. */
export function appendRun(runs: StyledRun[], run: StyledRun): void {
  const last = runs.at(-1);
  const looksSame =
    last &&
    (['font', 'bold', 'italic', 'size', 'color', 'scale', 'rise', 'struck'] as const).every(
      (key) => last[key] === run[key],
    ) &&
    last.spacing === run.spacing;
  if (looksSame) last.text += run.text;
  else runs.push(run);
}

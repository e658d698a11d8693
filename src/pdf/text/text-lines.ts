/**
 * Lines of text from the engine's text items, which come in content order, are often split in the middle of words and
 * have no blanks between them. All distances are measured along and across the text direction, so that turned text
 * works like any other. Paragraphs and reading order are left to others.
 */

import { LOOSE_ACCENTS } from './loose-accents.ts';
import type { PageTextItem } from './page-text-items.ts';
import type { Barriers } from './tables/rulings.ts';
import { areTwoValues } from './touching-values.ts';
import { wordBlanks } from './word-blanks.ts';

export interface TextLine {
  text: string;
  /** Where the baseline starts on the page. */
  origin: [number, number];
  /** Unit vector of the text direction. */
  dir: [number, number];
  /** From the origin to the end of the last item, along `dir`. */
  width: number;
  /** The largest text size in the line, without single letters that only make up for a smaller typeface. */
  size: number;
  /** Indices of the items in the list that was grouped, in line order. */
  items: number[];
  /** The engine's font name of the first item. */
  fontName: string;
  /** All its fonts, the one with most letters first. */
  fonts?: readonly string[];
  /** What the file calls `fonts`, where that is known: one typeface may come in several fonts. */
  typefaces?: readonly string[];
  /** A bullet or a number stands apart before it, as text of its own or as a drawing. */
  startsItem?: boolean;
  /** Points between its letters, where these are set apart. */
  letterGap?: number;
}

export interface NormalizedTextItem {
  /** Position in the list that was grouped. */
  index: number;
  str: string;
  x: number;
  y: number;
  ux: number;
  uy: number;
  width: number;
  size: number;
  fontName: string;
  /** The width of the blank that belongs to it beyond `width`; none for most text. */
  blank?: number;
  /** Counts the rows in the order in which they were written: a line that is taken up again has several. */
  row?: number;
}

/** Nothing for items that show no text. */
export function normalizeTextItem(item: PageTextItem, index: number): NormalizedTextItem | null {
  if (!item.transform || item.width === undefined || !item.str?.trim()) return null;
  const [a, b, c, d, x, y] = item.transform;
  const scale = Math.hypot(a, b);
  if (!scale) return null;
  const size = Math.hypot(c, d) || item.height || scale;
  const { str, width, fontName } = item;
  return { index, str, x, y, ux: a / scale, uy: b / scale, width, size, fontName };
}

/** The lines of a page in the order in which they begin in its content. Text on both sides of a border stays apart. */
export function groupTextLines(items: readonly PageTextItem[], barriers?: Barriers): TextLine[] {
  const lines: NormalizedTextItem[][] = [];
  const openEnds = new LineEnds();
  const blankOf = wordBlanks(items);
  let before: NormalizedTextItem | undefined;
  let row = 0;
  items.forEach((item, index) => {
    const next = normalizeTextItem(item, index);
    if (!next) return;
    next.blank = blankOf(item);
    if (before && isOnOtherRow(before, next)) row++;
    next.row = row;
    before = next;
    let line = openEnds.firstLineAt(next.x, next.y, (last) => continues(last, next, barriers));
    if (line === undefined) {
      line = lines.length;
      lines.push([]);
    }
    lines[line].push(next);
    openEnds.set(line, next);
  });
  return lines.map(toTextLine);
}

/** Whether a vertical border lies strictly between two positions and spans the height of text at baseline `y`. */
export function crossesVerticalRuling(
  barriers: Barriers | undefined,
  x1: number,
  x2: number,
  y: number,
  size: number,
): boolean {
  if (!barriers) return false;
  const low = Math.min(x1, x2) + 0.5;
  const high = Math.max(x1, x2) - 0.5;
  return barriers.vertical.some(
    ({ at, from, to }) => low < at && at < high && from <= y + 0.6 * size && to >= y - 0.2 * size,
  );
}

const ENDS_WITH_ACCENT = new RegExp(`[${LOOSE_ACCENTS}]$`, 'u');

/**
 * In text sizes. What goes back to a line after others were written is often the next column, whose gap is hardly wider
 * than the blanks of justified text.
 */
const [WIDEST_BLANK, WIDEST_BLANK_BACK] = [0.9, 0.6];

/** Raised and lowered signs belong to the row that they stand in. */
const isOnOtherRow = ({ x, y, ux, uy, size }: NormalizedTextItem, next: NormalizedTextItem) =>
  Math.abs(ux * (next.y - y) - uy * (next.x - x)) > 0.8 * Math.max(size, next.size);

function continues(last: NormalizedTextItem, next: NormalizedTextItem, barriers: Barriers | undefined): boolean {
  if (last.ux * next.ux + last.uy * next.uy < 0.99) return false;
  const dx = next.x - last.x;
  const dy = next.y - last.y;
  if (!(Math.abs(last.ux * dy - last.uy * dx) < 0.35 * last.size)) return false;
  const gap = last.ux * dx + last.uy * dy - last.width - (last.blank ?? 0);
  // A letter stands below the accent that was drawn before it.
  const furthestBack = ENDS_WITH_ACCENT.test(last.str) ? 1 : 0.5;
  const widest = last.row === next.row ? WIDEST_BLANK : WIDEST_BLANK_BACK;
  if (!(gap > -furthestBack * last.size && gap < widest * last.size)) return false;
  if (Math.max(last.size, next.size) / Math.min(last.size, next.size) > 1.3) return false;
  const horizontal = Math.abs(last.uy) < 0.01;
  return !(horizontal && crossesVerticalRuling(barriers, last.x + last.width, next.x, next.y, next.size));
}

function toTextLine(items: NormalizedTextItem[]): TextLine {
  const first = items[0];
  const last = items[items.length - 1];
  const along = (from: NormalizedTextItem, to: NormalizedTextItem) =>
    first.ux * (to.x - from.x) + first.uy * (to.y - from.y);
  let text = first.str;
  for (let i = 1; i < items.length; i++) {
    const previous = items[i - 1];
    const gap = along(previous, items[i]) - previous.width;
    const isParted = gap > 0.15 * previous.size || areTwoValues(previous.str, items[i].str);
    if (isParted && !/\s$/.test(text) && !/^\s/.test(items[i].str)) text += ' ';
    text += items[i].str;
  }
  return {
    text: text.trimEnd(),
    origin: [first.x, first.y],
    dir: [first.ux, first.uy],
    width: along(first, last) + last.width,
    size: largestSize(items),
    items: items.map((item) => item.index),
    fontName: first.fontName,
    fonts: fontsByUse(items),
  };
}

/** A letter that the text's font lacks may be drawn in another one by so much larger, to be as high as its neighbours. */
const LARGEST_FIT = 1.13;

function largestSize(items: readonly NormalizedTextItem[]): number {
  const longest = items.reduce((best, item) => (item.str.length > best.str.length ? item : best));
  const isFitted = ({ size, fontName }: NormalizedTextItem) =>
    fontName !== longest.fontName && size < LARGEST_FIT * longest.size;
  return items.reduce((largest, item) => (isFitted(item) ? largest : Math.max(largest, item.size)), longest.size);
}

function fontsByUse(items: readonly NormalizedTextItem[]): string[] {
  const letters = new Map<string, number>();
  for (const { fontName, str } of items) letters.set(fontName, (letters.get(fontName) ?? 0) + str.length);
  return [...letters].sort(([, a], [, b]) => b - a).map(([fontName]) => fontName);
}

/** Squares of this many points; most text reaches into one to four of them. */
const SQUARE = 16;
/** Text that would fill more squares than this is looked at for every item instead. */
const MOST_SQUARES = 64;

/**
 * Where the lines end so far, in a grid of squares: an item only has to be compared with the few lines that end close
 * by, not with every line of the page.
 */
class LineEnds {
  private readonly squares = new Map<number, Set<number>>();
  private readonly large = new Set<number>();
  private readonly lastItems: NormalizedTextItem[] = [];

  set(line: number, last: NormalizedTextItem): void {
    const before = this.lastItems[line];
    if (before) for (const square of this.around(before)) square.delete(line);
    this.lastItems[line] = last;
    for (const square of this.around(last)) square.add(line);
  }

  /** The line that began first among those that accept an item starting here. */
  firstLineAt(x: number, y: number, accepts: (last: NormalizedTextItem) => boolean): number | undefined {
    let found: number | undefined;
    for (const lines of [this.squares.get(squareKey(Math.floor(x / SQUARE), Math.floor(y / SQUARE))), this.large]) {
      for (const line of lines ?? []) {
        if ((found === undefined || line < found) && accepts(this.lastItems[line])) found = line;
      }
    }
    return found;
  }

  /** All places from which an item may continue this one. */
  private around(last: NormalizedTextItem): Set<number>[] {
    const x = last.x + last.ux * last.width;
    const y = last.y + last.uy * last.width;
    const reach = last.size;
    const [left, right] = [Math.floor((x - reach) / SQUARE), Math.floor((x + reach) / SQUARE)];
    const [bottom, top] = [Math.floor((y - reach) / SQUARE), Math.floor((y + reach) / SQUARE)];
    if (!((right - left + 1) * (top - bottom + 1) <= MOST_SQUARES)) return [this.large];
    const found: Set<number>[] = [];
    for (let column = left; column <= right; column++) {
      for (let row = bottom; row <= top; row++) {
        const key = squareKey(column, row);
        const square = this.squares.get(key) ?? new Set<number>();
        this.squares.set(key, square);
        found.push(square);
      }
    }
    return found;
  }
}

/** Two squares far apart may share a key: whatever is found there is still compared. */
function squareKey(column: number, row: number): number {
  return column * 100_003 + row;
}

/** Every run of white space becomes one blank. Most are one already, and aren't touched. */
export function withSingleBlanks(text: string): string {
  return text.replace(/\s\s+|[^\S ]/g, ' ');
}

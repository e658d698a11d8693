/** Finds words with a line through them, which flowing text shows as if they still counted: an old price, a clause. */

import type { Box } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { Barriers, RulingLine } from '../../pdf/text/tables/rulings.ts';
import { letterStops } from '../../pdf/text/text-item-quad.ts';
import { itemSize } from '../layout/seen-page.ts';

/** Of the text's size: how high the line stands above the baseline, how thick it may be, and how short. */
const [LOWEST, HIGHEST, THICKEST, SHORTEST] = [0.15, 0.45, 0.15, 0.45];
/** In points; TeX strikes out each word and each blank by itself. */
const SAME_LINE = 0.3;
/** A line of a table or a drawing reaches beyond the words that it happens to cross. */
const LEAST_COVERED = 0.6;
/** Of the text's size: the "un" alone may be struck out of "unwiderruflich". */
const PART_OF_WORD = 0.8;
/** Of the text's size: how far from a letter's edge a line that strikes out part of a word may end. */
const AT_EDGE = 0.1;

export interface StruckWord {
  item: PageTextItem;
  /** In the item's text. */
  start: number;
  end: number;
  x: number;
  /** By the line, in points. */
  covered: number;
}

/**
 * The letters of a word that a line strikes out alone. Where a price was changed in Word, the new one follows the old
 * without a blank: the line ends between two letters, and what is behind it still counts.
 */
function partThrough(
  item: PageTextItem,
  [start, end]: readonly [number, number],
  { x1, x2 }: Box,
): readonly [number, number] | undefined {
  const edges = item.letterStops?.slice(start, end + 1).map((stop) => item.transform[4] + stop * item.width);
  if (!edges) return;
  const edge = AT_EDGE * itemSize(item);
  const from = x1 < edges[0] + edge ? 0 : edges.findIndex((x) => Math.abs(x - x1) < edge);
  const to = x2 > edges[edges.length - 1] - edge ? edges.length - 1 : edges.findIndex((x) => Math.abs(x - x2) < edge);
  const isPart = from >= 0 && to > from && to - from < edges.length - 1;
  return isPart ? [start + from, start + to] : undefined;
}

/** Of level texts, from the left; none if the line only crosses them. */
function wordsThrough(level: readonly PageTextItem[], { x1, y1, x2, y2 }: Box): StruckWord[] {
  const words: StruckWord[] = [];
  for (const item of level) {
    const size = itemSize(item);
    const [x, y] = item.transform.slice(4);
    const height = (y1 + y2) / 2 - y;
    if (y2 - y1 > THICKEST * size || x2 - x1 < SHORTEST * size) continue;
    if (height < LOWEST * size || height > HIGHEST * size || x2 < x || x1 > x + item.width) continue;
    const stops = letterStops(item);
    for (const { 0: text, index: start } of item.str.matchAll(/\S+/g)) {
      const last = start + text.length - 1;
      // The comma behind a struck word still counts.
      const isMarkFree = text.length > 1 && /[.,;:!?]$/.test(text) && x + stops[last] * item.width > x2 - 0.05 * size;
      const end = isMarkFree ? last : last + 1;
      const [from, to] = [stops[start] * item.width, stops[end] * item.width];
      const covered = Math.min(x + to, x2) - Math.max(x + from, x1);
      const part = covered > 0 && partThrough(item, [start, end], { x1, y1, x2, y2 });
      if (part) words.push({ item, start: part[0], end: part[1], x: x + stops[part[0]] * item.width, covered });
      else if (covered > Math.min((to - from) / 2, PART_OF_WORD * size))
        words.push({ item, start, end, x: x + from, covered });
    }
  }
  const covered = words.reduce((sum, word) => sum + word.covered, 0);
  return covered > LEAST_COVERED * (x2 - x1) ? words.sort((a, b) => a.x - b.x) : [];
}

const levelTexts = (items: readonly PageTextItem[]) =>
  items.filter(({ str, transform: [a, b] }) => str.trim() && a > 0 && Math.abs(b) < 0.01 * a);

/** The words of each line that runs through some, from the left. */
export function struckLines(items: readonly PageTextItem[], strokes: readonly Box[]): StruckWord[][] {
  const level = levelTexts(items);
  return strokes.map((stroke) => wordsThrough(level, stroke)).filter(({ length }) => length > 0);
}

/** A line through an old price parts no rows: its cell would fall into two, and the new price would stand in neither. */
export function withoutStrikes(rulings: Barriers, items: readonly PageTextItem[]): Barriers {
  const level = levelTexts(items);
  const isStrike = ({ at, from, to }: RulingLine) =>
    wordsThrough(level, { x1: from, y1: at, x2: to, y2: at }).some(({ item, start, end }) =>
      /[\p{L}\p{N}]/u.test(item.str.slice(start, end)),
    );
  return { ...rulings, horizontal: rulings.horizontal.filter((ruling) => !isStrike(ruling)) };
}

/** Lines that are drawn one after the other and touch as one. */
function joinStrokes(strokes: readonly Box[]): Box[] {
  const joined: Box[] = [];
  for (const stroke of strokes) {
    const last = joined.at(-1);
    const isLevel = last && Math.abs(last.y1 - stroke.y1) < SAME_LINE && Math.abs(last.y2 - stroke.y2) < SAME_LINE;
    if (isLevel && stroke.x1 > last.x1 && stroke.x1 < last.x2 + SAME_LINE) last.x2 = Math.max(last.x2, stroke.x2);
    else joined.push({ ...stroke });
  }
  return joined;
}

/** An underline runs through the small figures below the line, as in "H₂O". */
function isLowered({ item, x }: StruckWord, items: readonly PageTextItem[]): boolean {
  const size = itemSize(item);
  return items.some((other) => {
    const [left, baseline] = other.transform.slice(4);
    const isBeside = x - left - other.width < size && left - x - item.width < size;
    return (
      isBeside && itemSize(other) > 1.1 * size && baseline > item.transform[5] && baseline < item.transform[5] + size
    );
  });
}

interface Strike {
  /** A line, in pieces or as a whole. */
  line: Box;
  words: StruckWord[];
}

/** The lines through words that no longer count. The lines of a drawn "€" run through it alone. */
export function findStrikes(items: readonly PageTextItem[], strokes: readonly Box[]): Strike[] {
  const level = levelTexts(items);
  return joinStrokes(strokes).flatMap((line) => {
    const words = wordsThrough(level, line);
    const text = words.map(({ item, start, end }) => item.str.slice(start, end)).join('');
    const letters = text.match(/[\p{L}\p{N}\p{Sc}]/gu) ?? [];
    const isStruck = letters.length > 1 || (/^[^C€]$/i.test(letters[0] ?? '') && !isLowered(words[0], items));
    return isStruck ? [{ line, words }] : [];
  });
}

export function struckWords(items: readonly PageTextItem[], strokes: readonly Box[]): string[] {
  return findStrikes(items, strokes).map(({ words }) =>
    words.map(({ item, start, end }) => item.str.slice(start, end)).join(' '),
  );
}

/** The words of a page as boxes: what stands in a cell, beside a line or above a column, and how large it is written. */

import type { Box } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';

export interface WordBox extends Box {
  str: string;
  baseline: number;
  size: number;
  /** The engine's name of it. */
  font?: string;
}

/** The text of words that are only seen. */
export const UNREAD = '\u{fffc}';

/** Runs of these are drawn to be written on. */
const FILL_RUNS = /_{3,}|\.{4,}|…/g;
const FIRST_FILL_RUN = /_{3,}|(?:_ {1,3}){4,}|(?:\. ?){4,}|…{2,}/;

/** Turned, slanted and mirrored text gives no box. */
export function wordBoxes(items: readonly PageTextItem[]): WordBox[] {
  return items.flatMap(({ str, transform, width, height, fontName: font }) => {
    if (!transform || width === undefined || !str?.trim()) return [];
    const [a, b, c, d, x, baseline] = transform;
    if (Math.abs(b) > 0.01 || Math.abs(c) > 0.01 || a <= 0) return [];
    const size = Math.abs(d) || height || a;
    return [{ str, x1: x, x2: x + width, y1: baseline - 0.2 * size, y2: baseline + 0.75 * size, baseline, size, font }];
  });
}

/** Edges belong to the box. */
export function boxContains(box: Box, x: number, y: number): boolean {
  return box.x1 <= x && x <= box.x2 && box.y1 <= y && y <= box.y2;
}

export function boxArea(box: Box): number {
  return (box.x2 - box.x1) * (box.y2 - box.y1);
}

export function overlapArea(a: Box, b: Box): number {
  const width = Math.min(a.x2, b.x2) - Math.max(a.x1, b.x1);
  const height = Math.min(a.y2, b.y2) - Math.max(a.y1, b.y1);
  return width > 0 && height > 0 ? width * height : 0;
}

/** Dots and underscores to write on are no text. */
export function isRealWord(word: Pick<WordBox, 'str'>): boolean {
  return /[^\s_.…]/.test(word.str.replace(FILL_RUNS, ''));
}

/** Whether the word holds a place to write on. */
export function hasFill({ str }: Pick<WordBox, 'str'>): boolean {
  return FIRST_FILL_RUN.test(str);
}

export function centreIn(box: Box, word: Box): boolean {
  return boxContains(box, (word.x1 + word.x2) / 2, (word.y1 + word.y2) / 2);
}

export function isFilled(words: readonly WordBox[], box: Box): boolean {
  return words.some((word) => centreIn(box, word) && isRealWord(word));
}

export function isCheckCell(box: Box): boolean {
  const [width, height] = [box.x2 - box.x1, box.y2 - box.y1];
  return width >= 5 && width <= 22 && Math.abs(width - height) < 2.5;
}

/** The nearest word above a cell, in its column. */
export function headerAbove(words: readonly WordBox[], cell: Box): WordBox | undefined {
  const above = words.filter((word) => {
    const middle = (word.x1 + word.x2) / 2;
    return word.y1 >= cell.y2 - 1 && middle > cell.x1 && middle < cell.x2 && isRealWord(word);
  });
  return smallest(above, (word) => word.y1);
}

/** Text sizes are offered in half points. */
export function halfPoint(size: number): number {
  return Math.round(size * 2) / 2;
}

/** The size in which most of the page is written. */
export function dominantTextSize(words: readonly WordBox[]): number {
  const counts = new Map<number, number>();
  for (const word of words.filter(isRealWord)) {
    const size = halfPoint(word.size);
    counts.set(size, (counts.get(size) ?? 0) + 1);
  }
  const [most] = [...counts].sort(([sizeA, a], [sizeB, b]) => b - a || sizeA - sizeB);
  return most?.[0] ?? 11;
}

/** The size of the text around a point; words on the same line count as nearer. */
export function nearbyTextSize(words: readonly WordBox[], x: number, y: number): number {
  const distance = (word: WordBox) => Math.max(word.x1 - x, x - word.x2, 0) + 3 * Math.max(word.y1 - y, y - word.y2, 0);
  const near = smallest(
    words.filter((word) => isRealWord(word) && distance(word) < 60),
    distance,
  );
  return near ? halfPoint(near.size) : dominantTextSize(words);
}

/** Small print at the top of a box that says what belongs below it; nothing when there is no room for more. */
export function labelInside(words: readonly WordBox[], box: Box, dominant: number): WordBox | undefined {
  const inside = words.filter((word) => centreIn(box, word) && isRealWord(word));
  const lowest = smallest(inside, (word) => word.y1);
  const isSmallPrint = inside.every((word) => word.size <= 0.85 * dominant && word.y1 > (box.y1 + box.y2) / 2);
  return lowest && isSmallPrint && lowest.y1 - box.y1 >= 1.2 * dominant ? lowest : undefined;
}

/** In points. */
const LARGEST_CAPTION = 8.5;

/** The words that name a box at its top, in smaller print than the entries beneath them, if there are any yet. */
export function smallPrintAbove(
  words: readonly WordBox[],
  box: Box,
): { caption: WordBox[]; entries: WordBox[] } | undefined {
  const inside = words.filter((word) => centreIn(box, word) && isRealWord(word));
  const top = smallest(inside, ({ baseline }) => -baseline);
  if (!top || top.size > LARGEST_CAPTION || box.y2 - top.y2 > top.size) return undefined;
  const caption = inside.filter(({ size }) => size <= top.size + 0.25);
  const entries = inside.filter((word) => !caption.includes(word));
  const foot = Math.min(...caption.map(({ baseline }) => baseline));
  const isBeneath = entries.every(({ size, baseline }) => top.size <= 0.85 * size && baseline < foot);
  return isBeneath && top.baseline - foot < 3 * top.size ? { caption, entries } : undefined;
}

export function wordLeftOf(words: readonly WordBox[], x: number, baseline: number): WordBox | undefined {
  const left = words.filter((word) => Math.abs(word.baseline - baseline) <= word.size / 2 && word.x1 < x - 1);
  return smallest(left, (word) => -word.x1);
}

export function labelLeftOf(words: readonly WordBox[], x: number, baseline: number): string | undefined {
  return wordLabel(wordLeftOf(words, x, baseline));
}

/** What a word says before its underscores or dots, without the colon. */
export function wordLabel(word: Pick<WordBox, 'str'> | undefined): string | undefined {
  return (
    word?.str
      .split(FIRST_FILL_RUN)[0]
      .replace(/(?<![:\s])[:\s]+$/, '')
      .trimStart() || undefined
  );
}

/** From top to bottom; boxes on nearly the same height from left to right, as are those that stand on one line. */
export function readingOrder(a: Box, b: Box): number {
  if (Math.abs(a.y1 - b.y1) < 1) return a.x1 - b.x1;
  const difference = (b.y1 + b.y2) / 2 - (a.y1 + a.y2) / 2;
  const lower = Math.min(a.y2 - a.y1, b.y2 - b.y1);
  return Math.abs(difference) > lower / 2 ? difference : a.x1 - b.x1;
}

/** The first one with the smallest measure. */
export function smallest<T>(items: readonly T[], measure: (item: T) => number): T | undefined {
  return items.reduce<T | undefined>((best, item) => (best && measure(best) <= measure(item) ? best : item), undefined);
}

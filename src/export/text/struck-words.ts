/** Finds words with a line through them, which flowing text shows as if they still counted: an old price, a clause. */

import type { Box } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { Barriers, RulingLine } from '../../pdf/text/tables/rulings.ts';
import { letterStops } from '../../pdf/text/text-item-quad.ts';
import { itemSize } from '../layout/seen-page.ts';

/** Of the text's size: how high the line stands above the baseline, how thick it may be, and how short. */
const [LOWEST, HIGHEST, THICKEST, SHORTEST] = [0.15, 0.45, 0.15, 0.5];
/** A line of a table or a drawing reaches beyond the words that it happens to cross. */
const LEAST_COVERED = 0.6;
/** Of the text's size: the "un" alone may be struck out of "unwiderruflich". Where letters stand is only known roughly. */
const PART_OF_WORD = 0.8;

export interface StruckWord {
  item: PageTextItem;
  /** In the item's text. */
  start: number;
  end: number;
  x: number;
  /** By the line, in points. */
  covered: number;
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
      const end = start + text.length;
      const [from, to] = [stops[start] * item.width, stops[end] * item.width];
      const covered = Math.min(x + to, x2) - Math.max(x + from, x1);
      if (covered > Math.min((to - from) / 2, PART_OF_WORD * size))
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

export function struckWords(items: readonly PageTextItem[], strokes: readonly Box[]): string[] {
  return struckLines(items, strokes).flatMap((words) => {
    const text = words.map(({ item, start, end }) => item.str.slice(start, end)).join(' ');
    // An underline runs through the small figures below the line, as in "H₂O".
    return /[\p{L}\p{N}].*[\p{L}\p{N}]/u.test(text) ? [text] : [];
  });
}

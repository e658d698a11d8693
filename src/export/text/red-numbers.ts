/**
 * Spreadsheets can show a minus by a red colour alone. The cells of a table are plain texts, so the red numbers of a page
 * are told by reading it a second time with another last digit in each of them: where a cell differs, it is red.
 */

import { colorToRgb, type TextRun } from '../../pdf/content/text-runs.ts';
import { type Matrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { letterStops } from '../../pdf/text/text-item-quad.ts';
import { itemSize } from '../layout/seen-page.ts';

/** Red, green and blue from 0 to 1: neither orange nor pink. */
const LEAST_RED = 0.5;
const LEAST_LEAD = 0.35;
const MOST_TINT = 0.25;

/** What is drawn in red, without hidden text. */
export const redRuns = (runs: readonly TextRun[]) =>
  runs.filter((run) => {
    const [red, green, blue] = colorToRgb(run.fill);
    const isRed = red >= LEAST_RED && red - Math.max(green, blue) >= LEAST_LEAD && Math.abs(green - blue) <= MOST_TINT;
    return isRed && run.renderMode !== 3 && run.glyphs > 0;
  });

interface Stretch {
  left: number;
  right: number;
  baseline: number;
}

/** The last digit of each number. */
const NUMBER = /\d(?:[\d.,'’ \u00a0\u2009\u202f]*\d)?/g;
const otherDigit = (digit: string) => (digit === '9' ? '8' : String(Number(digit) + 1));

/** The same items where none is red. `matrix` leads from the page's own coordinates to the items'. */
export function withOtherRedDigits<Item extends PageTextItem>(
  items: readonly Item[],
  runs: readonly TextRun[],
  matrix: Matrix,
): readonly Item[] {
  const stretches = runs.map(({ origin, end }): Stretch => {
    const [[x1, y1], [x2]] = [transformPoint(matrix, origin), transformPoint(matrix, end)];
    return { left: Math.min(x1, x2), right: Math.max(x1, x2), baseline: y1 };
  });
  if (stretches.length === 0) return items;
  let isChanged = false;
  const changed = items.map((item) => {
    const [x, y] = item.transform.slice(4);
    const size = itemSize(item);
    const near = stretches.filter(
      ({ left, right, baseline }) =>
        Math.abs(baseline - y) < size / 4 && right > x - size / 4 && left < x + item.width + size / 4,
    );
    if (near.length === 0 || !/\d/.test(item.str)) return item;
    const stops = letterStops(item);
    const str = item.str.replace(NUMBER, (number, start: number) => {
      const last = start + number.length - 1;
      const middle = x + ((stops[last] + stops[last + 1]) / 2) * item.width;
      const isRed = near.some(({ left, right }) => middle > left && middle < right);
      return isRed ? number.slice(0, -1) + otherDigit(number.slice(-1)) : number;
    });
    if (str === item.str) return item;
    isChanged = true;
    return { ...item, str, letterStops: item.letterStops };
  });
  return isChanged ? changed : items;
}

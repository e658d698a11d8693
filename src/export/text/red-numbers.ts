/**
 * Spreadsheets can show a minus by a red colour alone. The cells of a table are plain texts, so the red numbers of a page
 * are told by reading it a second time with another last digit in each of them: where a cell differs, it is red.
 */

import { colorToRgb, type TextRun } from '../../pdf/content/text-runs.ts';
import { type Matrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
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

/** Where a line of text begins and ends on its baseline, in the coordinates of the items. */
export type Stretch = readonly [from: Point, to: Point];

/** Without blanks: behind one, the number of the next column can follow in the same item. */
export const NUMBER = /\d(?:[\d.,'’]*\d)?/g;
const otherDigit = (digit: string) => (digit === '9' ? '8' : String(Number(digit) + 1));

/** `matrix` leads from the page's own coordinates to the items'. */
export const stretchesOf = (runs: readonly TextRun[], matrix: Matrix) =>
  runs.map(({ origin, end }): Stretch => [transformPoint(matrix, origin), transformPoint(matrix, end)]);

/** Of the text's size: how far a number is from the line that it belongs to. */
const NEAR = 0.25;

function isOn([[x1, y1], [x2, y2]]: Stretch, [x, y]: Point, size: number): boolean {
  const length = Math.hypot(x2 - x1, y2 - y1) || 1;
  const along = ((x - x1) * (x2 - x1) + (y - y1) * (y2 - y1)) / length;
  const beside = ((x - x1) * (y2 - y1) - (y - y1) * (x2 - x1)) / length;
  return along > 0 && along < length && Math.abs(beside) < NEAR * size;
}

/** From the start of an item along its baseline. */
export function pointAlong({ transform: [a, b, , , x, y], width }: PageTextItem, share: number): Point {
  const length = Math.hypot(a, b) || 1;
  return [x + (share * width * a) / length, y + (share * width * b) / length];
}

/** The same items where none is red. */
export function withOtherRedDigits<Item extends PageTextItem>(
  items: readonly Item[],
  stretches: readonly Stretch[],
): readonly Item[] {
  if (stretches.length === 0) return items;
  let isChanged = false;
  const changed = items.map((item) => {
    if (!/\d/.test(item.str)) return item;
    const size = itemSize(item);
    const stops = letterStops(item);
    const str = item.str.replace(NUMBER, (number, start: number) => {
      const last = start + number.length - 1;
      const middle = pointAlong(item, (stops[last] + stops[last + 1]) / 2);
      const isRed = stretches.some((stretch) => isOn(stretch, middle, size));
      return isRed ? number.slice(0, -1) + otherDigit(number.slice(-1)) : number;
    });
    if (str === item.str) return item;
    isChanged = true;
    return { ...item, str, letterStops: item.letterStops };
  });
  return isChanged ? changed : items;
}

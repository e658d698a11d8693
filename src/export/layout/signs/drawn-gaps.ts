/** Lines to write on that are drawn into a sentence: text alone reads on as if nothing were missing there. */

import type { Box } from '../../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { itemSize } from '../seen-page.ts';
import { joinedLines, meetsUpright } from './drawn-lines.ts';

/** In text sizes. */
const SHORTEST = 1.5;
const FARTHEST_TEXT = 1;
const SIGN_WIDTH = 0.5;
/** Of the line, from the text's baseline. */
const LOWEST = -0.35;
const HIGHEST = 0.12;

const endOf = ({ transform, width }: PageTextItem) => transform[4] + width;

/** Both measured as the page is seen. A line counts when text stands right beside it and none on it. */
export function withDrawnGaps<Item extends PageTextItem>(items: readonly Item[], strokes: readonly Box[]): Item[] {
  const result = [...items];
  const straight = items.filter(({ str, transform }) => str.trim() && Math.abs(transform[1]) < 0.01);
  for (const line of joinedLines(strokes)) {
    const near = straight.filter((item) => Math.abs(line.y1 - item.transform[5]) < itemSize(item));
    const isOn = (item: Item) =>
      Math.min(endOf(item), line.x2) - Math.max(item.transform[4], line.x1) > 0.3 * itemSize(item);
    const row = near.filter((item) => {
      const [height, width] = [line.y1 - item.transform[5], line.x2 - line.x1].map((value) => value / itemSize(item));
      return height > LOWEST && height < HIGHEST && width > SHORTEST;
    });
    const isBeside = (gap: number, item: Item) => gap > -0.3 * itemSize(item) && gap < FARTHEST_TEXT * itemSize(item);
    const left = row.find((item) => isBeside(line.x1 - endOf(item), item));
    const found = left ?? row.find((item) => isBeside(item.transform[4] - line.x2, item));
    if (!found || near.some(isOn) || meetsUpright(line, strokes)) continue;

    const at = result.findIndex(({ transform }) => transform === found.transform) + (left ? 1 : 0);
    const signs = '_'.repeat(Math.max(3, Math.round((line.x2 - line.x1) / (SIGN_WIDTH * itemSize(found)))));
    const isLast = left?.hasEOL || /^(\s|$)/.test(result[at]?.str ?? '');
    const str = `${left && !/\s$/.test(left.str) ? ' ' : ''}${signs}${isLast ? '' : ' '}`;
    const place = { transform: found.transform.with(4, line.x1), width: line.x2 - line.x1 };
    result.splice(at, 0, {
      ...found,
      ...place,
      str,
      letterStops: undefined,
      letterEnds: undefined,
      hasEOL: left?.hasEOL,
    });
    if (left?.hasEOL) result[at - 1] = { ...left, hasEOL: false };
  }
  return result;
}

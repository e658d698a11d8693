/** Struck words of pages that keep their look: a line in the picture behind them would stay where it is when the text moves. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { partOfItem } from '../../pdf/text/part-of-item.ts';
import { findStrikes, type StruckWord } from '../text/struck-words.ts';
import type { Raster } from './ink-sample.ts';
import type { SeenItem } from './seen-page.ts';

/** An item for each stretch that is struck, or is not. */
function partItem(item: SeenItem, words: readonly StruckWord[]): SeenItem[] {
  const isStruck = Array.from(item.str, () => false);
  for (const { start, end } of words) isStruck.fill(true, start, end);
  // The blank between two struck words is struck too.
  for (const { index, 0: blank } of item.str.matchAll(/\s+/g))
    if (isStruck[index - 1] && isStruck[index + blank.length]) isStruck.fill(true, index, index + blank.length);
  const starts = isStruck.flatMap((struck, index) => (index === 0 || struck !== isStruck[index - 1] ? index : []));
  return starts.map((start, index) => {
    const end = starts[index + 1] ?? item.str.length;
    return {
      ...partOfItem(item, start, end),
      hasEOL: item.hasEOL && end === item.str.length,
      struck: isStruck[start],
    };
  });
}

/** `lines` are those through the words; the text strikes itself out instead. */
export function withStruckItems(
  items: readonly SeenItem[],
  strokes: readonly Box[],
): { items: SeenItem[]; lines: Box[] } {
  const strikes = findStrikes(items, strokes);
  const words = strikes.flatMap((strike) => strike.words);
  const parted = items.flatMap((item) => {
    const own = words.filter((word) => word.item === item);
    return own.length > 0 ? partItem(item, own) : item;
  });
  return { items: parted, lines: strikes.map(({ line }) => line) };
}

/** In points, around a line: half its thickness and its soft edge. */
const EDGE = 1;

export const isOnLine = (box: Box, line: Box) =>
  box.y1 > line.y1 - EDGE && box.y2 < line.y2 + EDGE && box.x1 > line.x1 - EDGE && box.x2 < line.x2 + EDGE;

/** Paints over a line with what is above it. */
export function eraseLine(
  line: Box,
  { data, width, height }: Raster,
  pageHeight: number,
  pixelsPerPoint: number,
): void {
  const row = (y: number) => Math.min(height, Math.max(0, Math.round((pageHeight - y) * pixelsPerPoint)));
  const column = (x: number) => Math.min(width, Math.max(0, Math.round(x * pixelsPerPoint)));
  const [top, bottom] = [row(line.y2 + EDGE), row(line.y1 - EDGE)];
  const [left, right] = [column(line.x1 - EDGE), column(line.x2 + EDGE)];
  const above = 4 * width * Math.max(0, top - 1);
  for (let at = top; at < bottom; at++) data.copyWithin(4 * (at * width + left), above + 4 * left, above + 4 * right);
}

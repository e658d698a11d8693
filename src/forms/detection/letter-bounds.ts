/** Where some letters of a text item stand. */

import { measureEncoded } from '../../editing/existing-text/run-tools.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { quadRect } from '../../pdf/geometry/quad.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { indexTextItems, rangeQuads } from '../../pdf/text/text-index.ts';

/** As exactly as the font allows: what is estimated for words may reach into the underscores behind them. */
export function letterBounds(
  item: PageTextItem,
  start: number,
  end: number,
  runs: readonly TextRun[],
): Rect | undefined {
  const quad = rangeQuads(indexTextItems([item]), start, end)[0];
  if (!quad) return undefined;
  const bounds = quadRect(quad);
  const isWhole = start === 0 && end === item.str.length;
  const [x1, x2] = (!isWhole && measureLetters(runs, item, start, end)) || [bounds[0], bounds[2]];
  return [x1, bounds[1], x2, bounds[3]];
}

/**
 * The exact x positions at which characters of an item start and end, from the font they are set in. Null when that
 * font doesn't give the width that the engine reports.
 */
function measureLetters(
  runs: readonly TextRun[],
  item: PageTextItem,
  start: number,
  end: number,
): [number, number] | null {
  const [x, y] = item.transform.slice(4);
  const onLine = runs.filter(
    ({ info, origin, dir }) => info && origin[0] - x < 0.5 && Math.abs(origin[1] - y) < 0.5 && dir[0] > 0.999,
  );
  // After several blanks the engine begins another item, though the file writes on.
  const run = onLine.find(({ origin }) => x - origin[0] < 0.5) ?? onLine.find(({ end }) => x < end[0]);
  if (!run) return null;
  const widthOf = (text: string) => {
    const bytes = run.info?.encode(text);
    return bytes ? measureEncoded(run, bytes) : Number.NaN;
  };
  if (!(Math.abs(widthOf(item.str) - item.width) <= 1)) return null;
  return [x + widthOf(item.str.slice(0, start)), x + widthOf(item.str.slice(0, end))];
}

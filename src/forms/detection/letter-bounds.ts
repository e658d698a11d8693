/** Where some letters of a text item stand. */

import type { ContentOperand } from '../../pdf/content/content-lexer.ts';
import { type TextRun, walkShownCodes } from '../../pdf/content/text-runs.ts';
import { quadRect } from '../../pdf/geometry/quad.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { indexTextItems, rangeQuads } from '../../pdf/text/text-index.ts';

/** A run on a page as it is read. */
export interface FormRun extends TextRun {
  shown: ContentOperand | undefined;
}

/** As exactly as the font allows: what is estimated for words may reach into the underscores behind them. */
export function letterBounds(
  item: PageTextItem,
  start: number,
  end: number,
  runs: readonly FormRun[],
): Rect | undefined {
  const quad = rangeQuads(indexTextItems([item]), start, end)[0];
  if (!quad) return undefined;
  const bounds = quadRect(quad);
  const isWhole = start === 0 && end === item.str.length;
  const [x1, x2] = (!isWhole && measureLetters(runs, item, start, end)) || [bounds[0], bounds[2]];
  return [x1, bounds[1], x2, bounds[3]];
}

const lettersOf = (text: string) =>
  Array.from(text.replace(/\s/g, '').replace(/[\ufb00-\ufb06]/g, (joined) => joined.normalize('NFKC')));

/**
 * The x positions at which letters of an item start and end. Null when the page doesn't show as many of them there as
 * the engine reports. Office programs show words and the underscores behind them in several runs, which the engine joins.
 */
function measureLetters(
  runs: readonly FormRun[],
  item: PageTextItem,
  start: number,
  end: number,
): [number, number] | null {
  const [x, y] = item.transform.slice(4);
  const letters: [number, number][] = [];
  for (const run of runs) {
    const { info, origin, dir, matrix, shown } = run;
    if (!info || Math.abs(origin[1] - y) >= 0.5 || dir[0] <= 0.999) continue;
    const scale = Math.hypot(matrix[0], matrix[1]);
    walkShownCodes(shown, run, (from, width, _advance, code) => {
      const [left, size] = [origin[0] + from * scale, width * scale];
      const middle = left + size / 2;
      if (middle < x || middle > x + item.width) return;
      // The letters of a ligature share its room.
      const count = lettersOf(info.decode(code) ?? '?').length;
      for (let part = 0; part < count; part++) {
        letters.push([left + (part / count) * size, left + ((part + 1) / count) * size]);
      }
    });
  }
  if (letters.length !== lettersOf(item.str).length) return null;
  letters.sort((a, b) => a[0] - b[0]);
  const before = lettersOf(item.str.slice(0, start)).length;
  const measured = letters.slice(before, before + lettersOf(item.str.slice(start, end)).length);
  return measured.length > 0 ? [measured[0][0], measured[measured.length - 1][1]] : null;
}

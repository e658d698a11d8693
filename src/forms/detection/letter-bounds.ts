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

interface ShownRun {
  letters: string[];
  places: [left: number, right: number][];
}

/**
 * The runs that an item was read from. Whoever has typed over the underscores left runs at the same place that belong to
 * other items.
 */
function runsOfItem(shown: readonly ShownRun[], letters: readonly string[]): ShownRun[] {
  let done = 0;
  return shown.filter((run) => {
    const isNext = run.letters.every((letter, index) => letter === letters[done + index]);
    if (isNext) done += run.letters.length;
    return isNext;
  });
}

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
  const onLine = runs.flatMap((run): ShownRun[] => {
    const { info, origin, dir, matrix, shown } = run;
    if (!info || Math.abs(origin[1] - y) >= 0.5 || dir[0] <= 0.999) return [];
    const scale = Math.hypot(matrix[0], matrix[1]);
    const found: ShownRun = { letters: [], places: [] };
    walkShownCodes(shown, run, (from, width, _advance, code) => {
      const [left, size] = [origin[0] + from * scale, width * scale];
      const middle = left + size / 2;
      if (middle < x || middle > x + item.width) return;
      // The letters of a ligature share its room.
      const letters = lettersOf(info.decode(code) ?? '?');
      for (const [part, letter] of letters.entries()) {
        found.letters.push(letter);
        found.places.push([left + (part / letters.length) * size, left + ((part + 1) / letters.length) * size]);
      }
    });
    return [found];
  });
  const own = lettersOf(item.str);
  const placesOf = (shown: readonly ShownRun[]) => shown.flatMap(({ places }) => places);
  // A font may name its letters otherwise than the engine does, so their number is asked first.
  const places = [onLine, runsOfItem(onLine, own)].map(placesOf).find(({ length }) => length === own.length);
  if (!places) return null;
  places.sort((a, b) => a[0] - b[0]);
  const before = lettersOf(item.str.slice(0, start)).length;
  const measured = places.slice(before, before + lettersOf(item.str.slice(start, end)).length);
  return measured.length > 0 ? [measured[0][0], measured[measured.length - 1][1]] : null;
}

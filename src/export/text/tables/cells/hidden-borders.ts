/**
 * Texts of neighbouring columns can nearly touch, and then pass for one line. A border is drawn between them where the
 * second begins exactly below or above other lines.
 */

import type { PageTextItem } from '../../../../pdf/text/page-text-items.ts';
import type { Barriers, RulingLine } from '../../../../pdf/text/tables/rulings.ts';
import type { TextLine } from '../../../../pdf/text/text-lines.ts';

/** In text sizes: wider than most blanks. */
const SMALLEST_GAP = 0.33;
const FEWEST_STARTS = 3;
const LIST_MARK = /^(?:[^\p{L}\d]{1,2}|o|\d{1,3}|\(?\w{1,4}[.)]+)$/u;
/** In text sizes. */
const FARTHEST_START = 20;
/** In points. */
const TOLERANCE = 0.3;

export function withHiddenBorders<T extends Barriers>(
  rulings: T,
  lines: readonly TextLine[],
  items: readonly PageTextItem[],
): T {
  const upright = lines.filter(({ dir }) => dir[0] === 1);
  const starts = new Map<number, TextLine[]>();
  for (const line of upright) {
    const key = Math.round(line.origin[0]);
    starts.set(key, [...(starts.get(key) ?? []), line]);
  }
  const startsAt = (x: number, y: number, size: number) =>
    [-1, 0, 1]
      .flatMap((step) => starts.get(Math.round(x) + step) ?? [])
      .filter(({ origin }) => Math.abs(origin[0] - x) < TOLERANCE && Math.abs(origin[1] - y) < FARTHEST_START * size);
  const borders = upright.flatMap((line): RulingLine[] => {
    const { origin, size } = line;
    let text = '';
    return line.items.flatMap((index, at) => {
      const { str, transform } = items[index];
      const before = items[line.items[at - 1]];
      const end = before ? before.transform[4] + before.width : 0;
      const [x, y] = [transform[4], origin[1]];
      // Behind the mark of a list item its text is indented.
      const isParted =
        before &&
        !LIST_MARK.test(text.trim()) &&
        x - end > SMALLEST_GAP * size &&
        startsAt(x, y, size).length >= FEWEST_STARTS;
      text = `${isParted ? '' : text}${str}`;
      return isParted ? { at: (x + end) / 2, from: y, to: y + 0.5 * size } : [];
    });
  });
  return borders.length > 0 ? { ...rulings, vertical: [...rulings.vertical, ...borders] } : rulings;
}

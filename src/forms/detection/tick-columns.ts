/** Boxes to tick in rows and columns without lines around them, named to the left and above: "Essen: gut". */

import type { Rect } from '../../pdf/geometry/rect.ts';
import { joinNames } from './joined-text.ts';
import type { TickName, TickRow } from './tick-rows.ts';
import { isRealWord, smallest, type WordBox, wordLabel } from './word-boxes.ts';

/** In points: boxes of one column stand as exactly below each other, and follow each other as closely. */
const [SAME_COLUMN, NEXT_ROW] = [4, 60];
/** In points: how far the name of a column stands above its first box, and beside it. */
const [TO_HEAD, BESIDE] = [45, 3];

/** Of the boxes with nothing between them but blanks. */
export function findColumnAnswers(rows: readonly TickRow[], words: readonly WordBox[]): Map<Rect, TickName> {
  const open = rows.filter(({ ticks, words }) => ticks.length > 1 && words.slice(1, -1).every(({ length }) => !length));
  const ticks = open.flatMap((row) => row.ticks);
  const top = (tick: Rect): Rect => {
    const above = ticks.filter(
      ([x1, y1, x2]) =>
        Math.abs(x1 + x2 - tick[0] - tick[2]) < 2 * SAME_COLUMN && y1 > tick[3] && y1 - tick[3] < NEXT_ROW,
    );
    const next = smallest(above, ([, y1]) => y1);
    return next ? top(next) : tick;
  };
  const headOf = (tick: Rect) => {
    const [x1, , x2, y2] = top(tick);
    const above = words.filter(
      (word) =>
        isRealWord(word) &&
        word.baseline > y2 - 2 &&
        word.baseline - y2 < TO_HEAD &&
        word.x1 < x2 + BESIDE &&
        word.x2 > x1 - BESIDE,
    );
    return smallest(above, ({ baseline }) => baseline);
  };
  return new Map(
    open.flatMap((row) => {
      const span = row.words[0].at(-1);
      const heads = row.ticks.map(headOf);
      // A sentence above all of them names none.
      if (!span || !/\p{L}{2}/u.test(span.text) || new Set(heads).size < heads.length || heads.includes(undefined))
        return [];
      return row.ticks.map((tick, index): [Rect, TickName] => [
        tick,
        { answer: joinNames(span.text, wordLabel(heads[index]!) ?? ''), span },
      ]);
    }),
  );
}

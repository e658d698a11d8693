/** Lines with short strokes on them that part the letters of an entry, as for a date. */

import type { Rect } from '../../pdf/geometry/rect.ts';
import type { Barriers, RulingLine } from '../../pdf/text/tables/rulings.ts';

export interface CombField {
  rect: Rect;
  letters: number;
}

/** In points: how high the strokes are, and how wide a letter's place is. */
const [LOWEST_STROKE, HIGHEST_STROKE] = [4, 24];
const [NARROWEST, WIDEST] = [8, 24];
const FEWEST_LETTERS = 4;
const LOWEST_FIELD = 14;

export function findCombLines({ horizontal, vertical }: Barriers): CombField[] {
  const strokes = vertical
    .filter(({ from, to }) => to - from >= LOWEST_STROKE && to - from <= HIGHEST_STROKE)
    .sort((a, b) => a.at - b.at);
  if (strokes.length < FEWEST_LETTERS - 1) return [];
  return horizontal.flatMap((line): CombField[] => {
    const width = line.to - line.from;
    if (width < FEWEST_LETTERS * NARROWEST) return [];
    const standing = strokes.filter(
      ({ at, from }) => Math.abs(from - line.at) <= 1.5 && at >= line.from - 1.5 && at <= line.to + 1.5,
    );
    const inner = standing.filter(({ at }) => at > line.from + 3 && at < line.to - 3).filter(isFirstAt);
    const letters = inner.length + 1;
    const place = width / letters;
    const isEven = inner.every(({ at }, index) => Math.abs(at - line.from - (index + 1) * place) < 0.2 * place);
    if (letters < FEWEST_LETTERS || place < NARROWEST || place > WIDEST || !isEven) return [];
    const height = Math.max(LOWEST_FIELD, ...standing.map(({ from, to }) => to - from));
    return [{ rect: [line.from, line.at, line.to, line.at + height], letters }];
  });
}

/** Strokes may be drawn twice. */
function isFirstAt({ at }: RulingLine, index: number, all: readonly RulingLine[]): boolean {
  return index === 0 || at - all[index - 1].at > 1.5;
}

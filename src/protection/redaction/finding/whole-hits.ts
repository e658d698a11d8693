/** Where a page is read in several orders, the same hit may come twice, or a part of it beside the whole. */

import { type Quad, quadRect } from '../../../pdf/geometry/quad.ts';
import type { Rect } from '../../../pdf/geometry/rect.ts';

/** In points. */
const HAIR = 0.5;

const isWithin = ([x1, y1, x2, y2]: Rect, [left, bottom, right, top]: Rect) =>
  x1 > left - HAIR && y1 > bottom - HAIR && x2 < right + HAIR && y2 < top + HAIR;

/** `hits` are those of one page. Of equal ones the first stays. */
export function withoutParts<Hit extends { quads: readonly Quad[] }>(hits: readonly Hit[]): Hit[] {
  const areas = hits.map(({ quads }) => quads.map(quadRect));
  const covers = (whole: readonly Rect[], part: readonly Rect[]) =>
    part.every((area) => whole.some((other) => isWithin(area, other)));
  return hits.filter((_, index) => {
    const own = areas[index];
    const isPart = (other: readonly Rect[], at: number) =>
      at !== index && covers(other, own) && (at < index || !covers(own, other));
    return own.length > 0 && !areas.some(isPart);
  });
}

/** What can be seen of the areas of several marks: where they overlap or touch, nobody can tell one from the other. */

import type { Rect } from '../../pdf/geometry/rect.ts';

/** In points; marks on the lines of a paragraph overlap by less. */
const HIGHEST_SEAM = 6;

const height = ([, y1, , y2]: Rect) => y2 - y1;

/** A thin strip between two lines of different length. */
function isSeam(area: Rect, areas: readonly Rect[]): boolean {
  const [x1, y1, x2, y2] = area;
  const meets = (other: Rect) => other[0] < x2 && other[2] > x1 && height(other) > 2 * height(area);
  return (
    height(area) <= HIGHEST_SEAM &&
    areas.some((other) => other[3] === y1 && meets(other)) &&
    areas.some((other) => other[1] === y2 && meets(other))
  );
}

/**
 * In whole points, which is coarser than the picture: an exact width would tell which names fit. The same black gives the
 * same areas, however many marks it is made of.
 */
export function seenAreas(areas: readonly Rect[]): Rect[] {
  const whole = areas
    .map(([x1, y1, x2, y2]): Rect => [Math.floor(x1), Math.floor(y1), Math.ceil(x2), Math.ceil(y2)])
    .sort((a, b) => a[0] - b[0]);
  const edges = [...new Set(whole.flatMap(([, y1, , y2]) => [y1, y2]))].sort((a, b) => a - b);
  const seen: Rect[] = [];
  for (const [index, high] of edges.entries()) {
    const low = edges[index - 1];
    const strip: Rect[] = [];
    for (const [x1, y1, x2, y2] of whole) {
      if (!(y1 <= low && y2 >= high)) continue;
      const last = strip.at(-1);
      if (last && x1 <= last[2]) last[2] = Math.max(last[2], x2);
      else strip.push([x1, low, x2, high]);
    }
    for (const part of strip) {
      const below = seen.find((other) => other[3] === low && other[0] === part[0] && other[2] === part[2]);
      if (below) below[3] = high;
      else seen.push(part);
    }
  }
  return seen.filter((area) => !isSeam(area, seen));
}

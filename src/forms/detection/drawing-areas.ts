/** Plans and sketches on a page, told by their dimension lines. Nothing in them is a place to write. */

import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import { type BoxesAndSegments, type RulingLine, rulingsOf, type Segment } from '../../pdf/text/tables/rulings.ts';

/** In points: the strokes across the ends of a dimension are this wide and high. */
const [SMALLEST_TICK, LARGEST_TICK] = [1.5, 16];
/** In points: a stroke's middle lies on its line. */
const ON_LINE = 0.6;
/** A dimension has one at both ends. */
const FEWEST_TICKS = 2;
/** In points: dimensions stand this far from what they measure, and from each other. */
const REACH = 60;
/** In points: a drawing goes on so far beyond its dimensions. */
const RIM = 12;

interface Point {
  x: number;
  y: number;
}

/** The middle of a short stroke at about 45°. */
function tickAt({ x1, y1, x2, y2 }: Segment): Point[] {
  const [width, height] = [Math.abs(x2 - x1), Math.abs(y2 - y1)];
  const isTick =
    Math.min(width, height) >= SMALLEST_TICK &&
    Math.max(width, height) <= LARGEST_TICK &&
    Math.max(width, height) < 2 * Math.min(width, height);
  return isTick ? [{ x: (x1 + x2) / 2, y: (y1 + y2) / 2 }] : [];
}

/** The lines that such strokes cross, from the first to the last stroke. */
function dimensionLines(lines: readonly RulingLine[], ticks: readonly Point[], isUpright: boolean): Box[] {
  // Sorted, so that a drawing with thousands of lines takes no longer than its lines.
  const across = (tick: Point) => (isUpright ? tick.x : tick.y);
  const along = (tick: Point) => (isUpright ? tick.y : tick.x);
  const sorted = [...ticks].sort((a, b) => across(a) - across(b));
  return lines.flatMap(({ at, from, to }): Box[] => {
    const places = new Set<number>();
    for (let index = firstFrom(sorted, at - ON_LINE, across); index < sorted.length; index++) {
      if (across(sorted[index]) > at + ON_LINE) break;
      const place = along(sorted[index]);
      if (place >= from - ON_LINE && place <= to + ON_LINE) places.add(Math.round(place));
    }
    if (places.size < FEWEST_TICKS) return [];
    return [isUpright ? { x1: at, y1: from, x2: at, y2: to } : { x1: from, y1: at, x2: to, y2: at }];
  });
}

function firstFrom(ticks: readonly Point[], least: number, across: (tick: Point) => number): number {
  let [low, high] = [0, ticks.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (across(ticks[middle]) < least) low = middle + 1;
    else high = middle;
  }
  return low;
}

const isNear = (a: Box, b: Box, reach = REACH) =>
  a.x1 <= b.x2 + reach && b.x1 <= a.x2 + reach && a.y1 <= b.y2 + reach && b.y1 <= a.y2 + reach;

/** Boxes that stand near each other become one, which may then reach further ones. */
function joinNear(boxes: readonly Box[]): Box[] {
  const joined: Box[] = [];
  for (const box of boxes) {
    let whole = box;
    for (let index = joined.findIndex((other) => isNear(other, whole)); index >= 0; ) {
      const [{ x1, y1, x2, y2 }] = joined.splice(index, 1);
      whole = boundingBox([
        [x1, y1],
        [x2, y2],
        [whole.x1, whole.y1],
        [whole.x2, whole.y2],
      ]);
      index = joined.findIndex((other) => isNear(other, whole));
    }
    joined.push(whole);
  }
  return joined;
}

/** Dimensions end in short strokes across their line or in `arrowHeads`. */
export function findDrawingAreas(shapes: BoxesAndSegments, arrowHeads: readonly Box[]): Box[] {
  const middles = arrowHeads.map(({ x1, y1, x2, y2 }): Point => ({ x: (x1 + x2) / 2, y: (y1 + y2) / 2 }));
  const ticks = [...shapes.segments.flatMap(tickAt), ...middles];
  if (ticks.length < FEWEST_TICKS) return [];
  const { horizontal, vertical } = rulingsOf(shapes);
  const [flat, upright] = [dimensionLines(horizontal, ticks, false), dimensionLines(vertical, ticks, true)];
  // What is measured in one direction only may be a scale to tick, as for pain.
  return joinNear([...flat, ...upright]).filter((area) =>
    [flat, upright].every((lines) => lines.some((line) => isNear(area, line, 0))),
  );
}

/** A frame around the drawing isn't in it, nor is the table with its name. */
export function isInDrawing({ x1, y1, x2, y2 }: Segment, areas: readonly Box[]): boolean {
  return areas.some(
    (area) =>
      Math.min(x1, x2) >= area.x1 - RIM &&
      Math.max(x1, x2) <= area.x2 + RIM &&
      Math.min(y1, y2) >= area.y1 - RIM &&
      Math.max(y1, y2) <= area.y2 + RIM,
  );
}

/** The bars and curves that a page draws. What stands beside them are labels, however well these form rows. */

import { type Box, boundingBox } from '../../geometry/rect.ts';

/** The shapes that belong together: the bars that begin on one line, or one curve. */
export type ChartShapes = readonly Box[];

interface FilledBox extends Box {
  filled: boolean;
  ground?: string;
}

/** From (x1, y1) to (x2, y2), as drawn. */
type Stroke = Readonly<Box>;

/** In points. */
const THINNEST_BAR = 2.5;
const SHORTEST_STEP = 8;
const FEWEST_BARS = 3;
const FEWEST_STEPS = 5;
/** In thicknesses of a bar; what stands further apart is shaded in several tables. */
const WIDEST_ROOM = 6;
/** More shapes are a map or a drawing. */
const MOST_SHAPES = 20_000;

/** Where a box goes on in its own colour at the next one, as the cells of a striped row do. */
function findCells(boxes: readonly FilledBox[], isUpright: boolean): (box: FilledBox) => boolean {
  const edges = ({ x1, y1, x2, y2, ground }: FilledBox) => {
    const [across, start, end] = isUpright ? [[x1, x2], y1, y2] : [[y1, y2], x1, x2];
    return [start, end].map((at) => [...[...across, at].map(Math.round), ground].join(' '));
  };
  const starts = new Set(boxes.map((box) => edges(box)[0]));
  return (box) => starts.has(edges(box)[1]);
}

/** Whether a box ends where another in its colour begins, which is wider: the name of a column below that of several. */
function findNames(boxes: readonly FilledBox[], isUpright: boolean): (box: FilledBox) => boolean {
  const starts = new Map<string, FilledBox[]>();
  const keyOf = (at: number, { ground }: FilledBox) => `${Math.round(at)} ${ground}`;
  for (const box of boxes) {
    const key = keyOf(isUpright ? box.y1 : box.x1, box);
    const found = starts.get(key) ?? [];
    starts.set(key, found);
    found.push(box);
  }
  return (box) =>
    (starts.get(keyOf(isUpright ? box.y2 : box.x2, box)) ?? []).some(
      ({ x1, y1, x2, y2 }) =>
        (isUpright ? x1 : y1) < (isUpright ? box.x1 : box.y1) + 1 &&
        (isUpright ? x2 : y2) > (isUpright ? box.x2 : box.y2) - 1,
    );
}

/** Bars are equally thick and begin on one line, but differ in length. The cells of a table never do all three. */
function barsOf(boxes: readonly FilledBox[], isUpright: boolean): ChartShapes[] {
  const groups = new Map<string, FilledBox[]>();
  const isCell = findCells(boxes, isUpright);
  const isName = findNames(boxes, isUpright);
  const sizeOf = ({ x1, y1, x2, y2 }: Box) => (isUpright ? [x2 - x1, y2 - y1] : [y2 - y1, x2 - x1]);
  for (const box of boxes) {
    const [thickness, length] = sizeOf(box);
    if (!box.filled || thickness < THINNEST_BAR || length < 1 || isCell(box)) continue;
    const key = `${Math.round(isUpright ? box.y1 : box.x1)} ${Math.round(thickness)}`;
    const group = groups.get(key) ?? [];
    groups.set(key, group);
    group.push(box);
  }
  const count = (numbers: readonly number[]) => new Set(numbers.map(Math.round)).size;
  const areBars = (bars: readonly Box[]) =>
    count(bars.map(({ x1, y1 }) => (isUpright ? x1 : y1))) >= FEWEST_BARS &&
    count(bars.map((bar) => sizeOf(bar)[1])) >= FEWEST_BARS;
  const startOf = ({ x1, y1 }: Box) => (isUpright ? x1 : y1);
  const neighbours = (bars: readonly FilledBox[]) => {
    const parts: FilledBox[][] = [];
    for (const bar of bars.toSorted((a, b) => startOf(a) - startOf(b))) {
      const last = parts.at(-1)?.at(-1);
      const room = last ? startOf(bar) - startOf(last) - sizeOf(last)[0] : 0;
      if (!last || room > WIDEST_ROOM * sizeOf(last)[0]) parts.push([bar]);
      else parts[parts.length - 1].push(bar);
    }
    return parts;
  };
  // The shaded rows of tables below each other: as long as their neighbours, up to the next table.
  const areStripes = (bars: readonly FilledBox[]) => {
    const lengths = bars.map((bar) => Math.round(sizeOf(bar)[1]));
    const runs = lengths.filter((length, index) => length !== lengths[index - 1]).length;
    return bars.length >= 2 * runs && runs === new Set(lengths).size;
  };
  return [...groups.values()]
    .flatMap(neighbours)
    .filter((bars) => areBars(bars) && areBars(bars.filter((bar) => !isName(bar))) && !areStripes(bars));
}

/** Strokes that go on from each other towards the right, up and down. */
function curvesOf(segments: readonly Stroke[]): ChartShapes[] {
  const runs: Stroke[][] = [];
  for (const step of segments) {
    if (step.x2 - step.x1 < SHORTEST_STEP) continue;
    const last = runs.at(-1)?.at(-1);
    if (last?.x2 === step.x1 && last.y2 === step.y1) runs.at(-1)!.push(step);
    else runs.push([step]);
  }
  const isCurve = (run: readonly Stroke[]) =>
    run.length >= FEWEST_STEPS && run.filter(({ y1, y2 }) => Math.abs(y1 - y2) > 1).length > 0.5 * run.length;
  return runs.filter(isCurve).map((run) => [
    boundingBox(
      run.flatMap(({ x1, y1, x2, y2 }) => [
        [x1, y1],
        [x2, y2],
      ]),
    ),
  ]);
}

export function findCharts(boxes: readonly FilledBox[], segments: readonly Stroke[]): ChartShapes[] {
  if (boxes.length + segments.length > MOST_SHAPES) return [];
  return [...barsOf(boxes, true), ...barsOf(boxes, false), ...curvesOf(segments)];
}

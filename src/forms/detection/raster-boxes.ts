/** Boxes and lines in the picture of a scanned page. */

import type { BoxesAndSegments, Segment, ShapeBox } from '../../pdf/text/rulings.ts';

/** One byte per pixel, row by row; 0 is black. */
export interface GrayImage {
  data: Uint8Array | Uint8ClampedArray;
  width: number;
  height: number;
}

/** Dark pixels in a row (or column) `at`, from the first to the last one. */
export interface DarkRun {
  at: number;
  from: number;
  to: number;
}

export interface RasterLine extends DarkRun {
  /** How many rows (or columns) of pixels it takes. */
  thickness: number;
}

/** A pixel darker than this is ink. */
const DARK_LEVEL = 140;

/** Runs of dark pixels of at least a length; single light pixels don't part them. */
function findDarkRuns({ data, width, height }: GrayImage, alongRows: boolean, minimumLength: number): DarkRun[] {
  const [lines, length, lineStep, step] = alongRows ? [height, width, width, 1] : [width, height, 1, width];
  const runs: DarkRun[] = [];
  for (let at = 0; at < lines; at++) {
    let from = -1;
    let to = -1;
    const close = () => {
      if (from >= 0 && to - from + 1 >= minimumLength) runs.push({ at, from, to });
      from = -1;
    };
    for (let i = 0, pixel = at * lineStep; i < length; i++, pixel += step) {
      if (data[pixel] < DARK_LEVEL) {
        if (from < 0) from = i;
        to = i;
      } else if (from >= 0 && i - to >= 2) {
        close();
      }
    }
    close();
  }
  return runs;
}

/** Runs in neighbouring rows that lie over each other make a line; what is thicker than a line is dropped. */
function groupDarkRuns(runs: readonly DarkRun[], maximumThickness: number): RasterLine[] {
  interface OpenLine {
    last: number;
    sum: number;
    from: number;
    to: number;
    thickness: number;
  }
  const closed: OpenLine[] = [];
  let open: OpenLine[] = [];
  for (const run of [...runs].sort((a, b) => a.at - b.at || a.from - b.from)) {
    const stillOpen: OpenLine[] = [];
    for (const line of open) (line.last < run.at - 1 ? closed : stillOpen).push(line);
    open = stillOpen;
    const line = open.find((candidate) => {
      const shared = Math.min(candidate.to, run.to) - Math.max(candidate.from, run.from);
      return shared >= 0.8 * Math.min(candidate.to - candidate.from, run.to - run.from);
    });
    if (line) {
      line.last = run.at;
      line.sum += run.at;
      line.thickness++;
      line.from = Math.min(line.from, run.from);
      line.to = Math.max(line.to, run.to);
    } else {
      open.push({ last: run.at, sum: run.at, from: run.from, to: run.to, thickness: 1 });
    }
  }
  return [...closed, ...open]
    .filter((line) => line.thickness <= maximumThickness)
    .map(({ sum, from, to, thickness }) => ({ at: sum / thickness, from, to, thickness }));
}

/** What `findBoxesAndSegments` gives for drawn pages, in page coordinates, from a picture. */
export function findRasterBoxes(image: GrayImage, pixelsPerPoint: number, pageHeight: number): BoxesAndSegments {
  const tolerance = 2.5 * pixelsPerPoint;
  const linesAlong = (rows: boolean) =>
    groupDarkRuns(findDarkRuns(image, rows, 5 * pixelsPerPoint), 3 * pixelsPerPoint).sort((a, b) => a.at - b.at);
  const horizontals = linesAlong(true);
  const verticals = linesAlong(false);
  const isNear = (a: number, b: number) => Math.abs(a - b) <= tolerance;
  const hasSide = (x: number, top: number, bottom: number) => {
    for (let i = firstFrom(verticals, x - tolerance); i < verticals.length && verticals[i].at <= x + tolerance; i++) {
      if (verticals[i].from <= top + tolerance && verticals[i].to >= bottom - tolerance) return true;
    }
    return false;
  };

  const toX = (x: number) => x / pixelsPerPoint;
  const toY = (y: number) => pageHeight - y / pixelsPerPoint;
  const boxes: ShapeBox[] = [];
  const used = new Set<RasterLine>();
  const found: { top: number; left: number; right: number }[] = [];
  const startingNear = groupByStart(horizontals, tolerance);
  for (const upper of horizontals) {
    const candidates = startingNear(upper);
    for (let i = firstFrom(candidates, upper.at + 5 * pixelsPerPoint); i < candidates.length; i++) {
      const lower = candidates[i];
      if (lower.at - upper.at > 300 * pixelsPerPoint) break;
      if (lower.at - upper.at <= 5 * pixelsPerPoint) continue;
      if (!isNear(upper.from, lower.from) || !isNear(upper.to, lower.to)) continue;
      const [left, right] = [Math.min(upper.from, lower.from), Math.max(upper.to, lower.to)];
      if (!hasSide(left, upper.at, lower.at) || !hasSide(right, upper.at, lower.at)) continue;
      if (found.some((box) => isNear(box.top, upper.at) && isNear(box.left, left) && isNear(box.right, right)))
        continue;
      found.push({ top: upper.at, left, right });
      used.add(upper).add(lower);
      boxes.push({ x1: toX(left), y1: toY(lower.at), x2: toX(right), y2: toY(upper.at), stroked: true, filled: false });
    }
  }
  const segments: Segment[] = horizontals
    .filter((line) => !used.has(line) && line.to - line.from >= 40 * pixelsPerPoint)
    .map((line) => ({ x1: toX(line.from), y1: toY(line.at), x2: toX(line.to), y2: toY(line.at) }));
  return { boxes, segments };
}

/** Only lines that start at nearly the same place can be top and bottom of a box: a scanned text has thousands. */
function groupByStart(lines: readonly RasterLine[], tolerance: number): (line: RasterLine) => readonly RasterLine[] {
  const slotOf = (line: RasterLine) => Math.floor(line.from / tolerance);
  const slots = new Map<number, RasterLine[]>();
  for (const line of lines) {
    for (const slot of [slotOf(line) - 1, slotOf(line), slotOf(line) + 1]) {
      const members = slots.get(slot) ?? [];
      members.push(line);
      slots.set(slot, members);
    }
  }
  return (line) => slots.get(slotOf(line)) ?? [];
}

/** The first line at this position or behind it. */
function firstFrom(lines: readonly RasterLine[], at: number): number {
  let low = 0;
  let high = lines.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (lines[middle].at < at) low = middle + 1;
    else high = middle;
  }
  return low;
}

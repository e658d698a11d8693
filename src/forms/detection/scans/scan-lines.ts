/** The straight lines in the ink of a scanned page. A scan breaks them, and draws them thicker and thinner. */

import { type Ink, transpose } from './scan-ink.ts';

/** Along the middle of a line: `at` is its row (or column), `from` and `to` are its ends. In pixels. */
export interface ScanLine {
  at: number;
  from: number;
  to: number;
  /** How many rows (or columns) of pixels it takes. */
  thickness: number;
  /** The ink that it was found by, row by row (or column by column). */
  runs?: Run[];
}

export interface ScanLines {
  horizontal: ScanLine[];
  vertical: ScanLine[];
}

/** In points. */
const THICKEST = 3;
const SHORTEST_RUN = 3;
/** What is shorter stands for itself only where it meets another line: letters have short strokes, too. */
const SHORTEST_ALONE = 20;
/** Gaps that a scan tears into lines. */
const [LARGEST_GAP, GAP_IN_LONG_LINE] = [2.5, 6];
const LONG = 25;
/** Lines that end this close to another one meet it. */
const [REACH, REACH_OF_SHORT] = [2.5, 1.2];
/** In points: so far letters may touch a long line, as those of a caption right below it do. */
const LONGEST_TOUCH = 20;
/** Some of what runs along a line is thicker than it: what crosses it, or touches it. */
const THIN_SHARE = 0.7;

/** Marks the ink that is thin from top to bottom. */
function thinInk({ data, width, height }: Ink, thickest: number): Uint8Array {
  const thin = new Uint8Array(data.length);
  const starts = new Int32Array(width).fill(-1);
  for (let y = 0; y <= height; y++) {
    for (let x = 0, at = y * width; x < width; x++, at++) {
      if (y < height && data[at]) {
        if (starts[x] < 0) starts[x] = y;
      } else if (starts[x] >= 0) {
        if (y - starts[x] <= thickest) for (let row = starts[x]; row < y; row++) thin[row * width + x] = 1;
        starts[x] = -1;
      }
    }
  }
  return thin;
}

interface Run {
  at: number;
  from: number;
  to: number;
}

function findRuns(ink: Ink, scale: number, shortest: number): Run[] {
  const { data, width, height } = ink;
  const thin = thinInk(ink, Math.max(2, THICKEST * scale));
  const [mostWhite, mostThick] = [Math.max(1, 0.5 * scale), THICKEST * scale];
  const runs: Run[] = [];
  for (let y = 0, at = 0; y < height; y++) {
    let [from, to, thins, thick, white] = [-1, -1, 0, 0, 0];
    const close = () => {
      const length = to - from + 1;
      if (from >= 0 && length >= shortest * scale && thins >= THIN_SHARE * length) runs.push({ at: y, from, to });
      from = -1;
    };
    for (let x = 0; x < width; x++, at++) {
      if (thin[at]) {
        if (from < 0) [from, thins] = [x, 0];
        [to, thick, white] = [x, 0, 0];
        thins++;
      } else if (from >= 0) {
        if (data[at]) thick++;
        else white++;
        const isLong = to - from >= LONG * scale;
        if (white > mostWhite || thick > (isLong ? LONGEST_TOUCH * scale : mostThick)) close();
      }
    }
    close();
  }
  return runs;
}

/** Runs in neighbouring rows that touch make a line; one that is a little askew steps from row to row. */
function joinRuns(runs: readonly Run[], scale: number): ScanLine[] {
  interface Open {
    runs: Run[];
    top: number;
    sum: number;
    count: number;
    from: number;
    to: number;
  }
  const lines = new Set<Open>();
  let above: { run: Run; line: Open }[] = [];
  let current: { run: Run; line: Open }[] = [];
  let row = -1;
  for (const run of runs) {
    if (run.at !== row) {
      above = run.at === row + 1 ? current : [];
      current = [];
      row = run.at;
    }
    const length = run.to - run.from + 1;
    let line: Open | undefined;
    for (const entry of above) {
      if (entry.run.from > run.to + 1 || entry.run.to < run.from - 1) continue;
      const other = entry.line;
      if (!line) line = other;
      else if (line !== other) {
        line.sum += other.sum;
        line.count += other.count;
        line.from = Math.min(line.from, other.from);
        line.to = Math.max(line.to, other.to);
        line.top = Math.min(line.top, other.top);
        for (const known of other.runs) line.runs.push(known);
        lines.delete(other);
        for (const entry of [...above, ...current]) if (entry.line === other) entry.line = line;
      }
    }
    if (!line) {
      line = { runs: [], top: run.at, sum: 0, count: 0, from: run.from, to: run.to };
      lines.add(line);
    }
    line.sum += run.at * length;
    line.count += length;
    line.from = Math.min(line.from, run.from);
    line.to = Math.max(line.to, run.to);
    line.runs.push(run);
    current.push({ run, line });
  }
  return [...lines]
    .map(({ sum, count, from, to, runs }) => ({ at: sum / count, from, to, thickness: count / (to - from + 1), runs }))
    .filter(({ thickness }) => thickness <= THICKEST * scale + 1);
}

/** Joins what a scan has torn apart. */
function joinPieces(lines: readonly ScanLine[], scale: number): ScanLine[] {
  const joined: ScanLine[] = [];
  const lengthOf = ({ from, to }: ScanLine) => to - from;
  for (const line of [...lines].sort((a, b) => a.from - b.from)) {
    const before = joined.findLast((other) => {
      const isLong = Math.min(lengthOf(other), lengthOf(line)) >= LONG * scale;
      const gap = (isLong ? GAP_IN_LONG_LINE : LARGEST_GAP) * scale;
      return Math.abs(other.at - line.at) <= 1.2 * scale && line.from - other.to <= gap;
    });
    if (!before) {
      joined.push({ ...line });
      continue;
    }
    const [a, b] = [lengthOf(before) + 1, lengthOf(line) + 1];
    before.at = (before.at * a + line.at * b) / (a + b);
    before.thickness = Math.max(before.thickness, line.thickness);
    before.to = Math.max(before.to, line.to);
    for (const run of line.runs ?? []) before.runs?.push(run);
  }
  return joined;
}

/**
 * `scale` is pixels per point. The edges of areas make lines in one direction only, and so have an ink for each. Whoever
 * looks for long lines alone names the shortest piece of them, in points: on rough paper the others take seconds. With
 * fewer long ones across than `fewestAcross` none are looked for down the page, and none given.
 */
export function findScanLines(
  across: Ink,
  down: Ink,
  scale: number,
  shortest = SHORTEST_RUN,
  fewestAcross = 0,
): ScanLines {
  const linesOf = (rows: Ink) => joinPieces(joinRuns(findRuns(rows, scale, shortest), scale), scale);
  const isLong = ({ from, to }: ScanLine) => to - from >= SHORTEST_ALONE * scale;
  const horizontal = linesOf(across);
  if (horizontal.filter(isLong).length < fewestAcross) return { horizontal: [], vertical: [] };
  const all = { horizontal, vertical: linesOf(transpose(down)) };
  /** The line that another one ends at, or passes. The strokes of letters come near, but seldom touch. */
  const metBy = (line: ScanLine, end: number, others: readonly ScanLine[]) => {
    const reach = (isLong(line) ? REACH : REACH_OF_SHORT) * scale;
    return others.find(
      ({ at, from, to }) => Math.abs(at - end) <= reach && from - reach <= line.at && line.at <= to + reach,
    );
  };
  const meeting = (lines: readonly ScanLine[], others: readonly ScanLine[]) =>
    lines.flatMap((line) => {
      const [start, end] = [metBy(line, line.from, others), metBy(line, line.to, others)];
      return isLong(line) || start || end ? [{ ...line, from: start?.at ?? line.from, to: end?.at ?? line.to }] : [];
    });
  const long = { horizontal: all.horizontal.filter(isLong), vertical: all.vertical.filter(isLong) };
  return {
    horizontal: meeting(all.horizontal, long.vertical),
    vertical: meeting(all.vertical, long.horizontal),
  };
}

/** Leaves only what is printed beside the lines. */
export function withoutLines({ data, width, height }: Ink, { horizontal, vertical }: ScanLines, scale: number): Ink {
  const rest = data.slice();
  const margin = Math.ceil(0.4 * scale);
  const clear = (left: number, top: number, right: number, bottom: number) => {
    for (let y = Math.max(0, top); y <= Math.min(height - 1, bottom); y++) {
      rest.fill(0, y * width + Math.max(0, left), y * width + Math.min(width, right + 1));
    }
  };
  const sides = ({ at, thickness }: ScanLine) =>
    [Math.floor(at - thickness / 2) - margin, Math.ceil(at + thickness / 2) + margin] as const;
  for (const line of horizontal) {
    const [top, bottom] = sides(line);
    clear(Math.floor(line.from) - margin, top, Math.ceil(line.to) + margin, bottom);
  }
  for (const line of vertical) {
    const [left, right] = sides(line);
    clear(left, Math.floor(line.from) - margin, right, Math.ceil(line.to) + margin);
  }
  return { data: rest, width, height };
}

/** Lines drawn dot by dot, or dash by dash, as the lines they look like. */

import type { BoxesAndSegments, Segment } from '../../pdf/text/tables/rulings.ts';

/** In points. */
const [LONGEST_DASH, THICKEST_DASH] = [9, 1.7];
const FEWEST_DASHES = 6;

/** `at` is where a dash stands across the line, `from` and `to` are its ends along it. */
interface Dash {
  at: number;
  from: number;
  to: number;
}

function joinDashes(dashes: readonly Dash[]): Dash[] {
  const sorted = dashes
    .filter(({ from, to }) => to - from <= LONGEST_DASH)
    .sort((a, b) => Math.round(4 * a.at) - Math.round(4 * b.at) || a.from - b.from);
  const lines: (Dash & { count: number })[] = [];
  for (const dash of sorted) {
    const line = lines.at(-1);
    // Dots and the gaps between them are about equally wide.
    const widestGap = 2 * Math.max(1, dash.to - dash.from) + 0.5;
    if (line && Math.abs(line.at - dash.at) < 0.3 && dash.from >= line.from && dash.from - line.to <= widestGap) {
      line.to = Math.max(line.to, dash.to);
      line.count++;
    } else lines.push({ ...dash, count: 1 });
  }
  return lines.filter(({ count }) => count >= FEWEST_DASHES);
}

export function joinDots({ boxes, segments }: BoxesAndSegments): Segment[] {
  const all = [...boxes.filter(({ stroked, filled }) => stroked || filled), ...segments].map((one) => ({
    x1: Math.min(one.x1, one.x2),
    x2: Math.max(one.x1, one.x2),
    y1: Math.min(one.y1, one.y2),
    y2: Math.max(one.y1, one.y2),
  }));
  const across = all
    .filter(({ y1, y2 }) => y2 - y1 <= THICKEST_DASH)
    .map(({ x1, x2, y1, y2 }): Dash => ({ at: (y1 + y2) / 2, from: x1, to: x2 }));
  const down = all
    .filter(({ x1, x2 }) => x2 - x1 <= THICKEST_DASH)
    .map(({ x1, x2, y1, y2 }): Dash => ({ at: (x1 + x2) / 2, from: y1, to: y2 }));
  return [
    ...joinDashes(across).map(({ at, from, to }): Segment => ({ x1: from, x2: to, y1: at, y2: at })),
    ...joinDashes(down).map(({ at, from, to }): Segment => ({ x1: at, x2: at, y1: from, y2: to })),
  ];
}

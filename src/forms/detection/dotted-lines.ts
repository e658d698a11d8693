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
  const sorted = dashes.toSorted((a, b) => Math.round(4 * a.at) - Math.round(4 * b.at) || a.from - b.from);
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
  const across: Dash[] = [];
  const down: Dash[] = [];
  const add = (one: Segment) => {
    const [width, height] = [Math.abs(one.x2 - one.x1), Math.abs(one.y2 - one.y1)];
    if (height <= THICKEST_DASH && width <= LONGEST_DASH) {
      across.push({ at: (one.y1 + one.y2) / 2, from: Math.min(one.x1, one.x2), to: Math.max(one.x1, one.x2) });
    }
    if (width <= THICKEST_DASH && height <= LONGEST_DASH) {
      down.push({ at: (one.x1 + one.x2) / 2, from: Math.min(one.y1, one.y2), to: Math.max(one.y1, one.y2) });
    }
  };
  for (const box of boxes) if (box.stroked || box.filled) add(box);
  segments.forEach(add);
  return [
    ...joinDashes(across).map(({ at, from, to }): Segment => ({ x1: from, x2: to, y1: at, y2: at })),
    ...joinDashes(down).map(({ at, from, to }): Segment => ({ x1: at, x2: at, y1: from, y2: to })),
  ];
}

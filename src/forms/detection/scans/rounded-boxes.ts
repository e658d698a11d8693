/** Boxes with round corners in a scan: their sides end before they meet. */

import type { Ink } from './scan-ink.ts';
import type { ScanLine, ScanLines } from './scan-lines.ts';

/** In points. */
const [LOWEST, HIGHEST] = [10, 200];
const LARGEST_CORNER = 12;
const SAME_END = 2.5;
/** Of the height: the part of a side that is straight also between large corners. */
const [STRAIGHT_FROM, STRAIGHT_TO] = [0.4, 0.6];

/** The column near `end` that is inked over the middle of the height, going outwards by `step`. */
function sideAt({ data, width }: Ink, end: number, step: 1 | -1, top: number, bottom: number, scale: number) {
  const [first, last] = [top + STRAIGHT_FROM * (bottom - top), top + STRAIGHT_TO * (bottom - top)].map(Math.round);
  for (let away = Math.round(-SAME_END * scale); away <= LARGEST_CORNER * scale; away++) {
    const x = Math.round(end) + step * away;
    if (x < 1 || x > width - 2) return undefined;
    let inked = 0;
    for (let y = first; y <= last; y++) if (data[y * width + x] || data[y * width + x + step]) inked++;
    if (inked > 0.9 * (last - first + 1)) return x;
  }
  return undefined;
}

/** Draws the sides of such boxes out to their corners. `ink` is what may be an upright side. */
export function closeRoundedBoxes({ horizontal, vertical }: ScanLines, ink: Ink, scale: number): ScanLines {
  const rows = horizontal.map((line) => ({ ...line })).sort((a, b) => a.at - b.at);
  const sides: ScanLine[] = [];
  for (const [index, upper] of rows.entries()) {
    const lower = rows.slice(index + 1).find(({ at, from, to }) => {
      const isSame = Math.abs(from - upper.from) < SAME_END * scale && Math.abs(to - upper.to) < SAME_END * scale;
      return isSame && at - upper.at >= LOWEST * scale;
    });
    if (!lower || lower.at - upper.at > HIGHEST * scale) continue;
    const isClosed = [upper.from, upper.to].every((end) =>
      vertical.some(
        ({ at, from, to }) =>
          Math.abs(at - end) < scale && from < upper.at + LOWEST * scale && to > lower.at - LOWEST * scale,
      ),
    );
    if (isClosed) continue;
    const left = sideAt(ink, Math.min(upper.from, lower.from), -1, upper.at, lower.at, scale);
    const right = sideAt(ink, Math.max(upper.to, lower.to), 1, upper.at, lower.at, scale);
    if (left === undefined || right === undefined) continue;
    for (const side of [left, right]) sides.push({ at: side, from: upper.at, to: lower.at, thickness: 1 });
    for (const line of [upper, lower]) [line.from, line.to] = [left, right];
  }
  return { horizontal: rows, vertical: [...vertical, ...sides] };
}

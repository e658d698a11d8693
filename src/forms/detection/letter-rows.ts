/** Rows of small boxes that take one letter each, as for an IBAN. A single one looks just like a tick box. */

import type { Box } from '../../pdf/geometry/rect.ts';

/** Fewer boxes side by side are choices. */
const SHORTEST_ROW = 4;

const widthOf = ({ x1, x2 }: Box) => x2 - x1;
const isSmall = (box: Box) =>
  widthOf(box) >= 7 && widthOf(box) <= 22 && box.y2 - box.y1 < 2 * widthOf(box) && box.y2 - box.y1 > 0.8 * widthOf(box);

/** For each box of such a row, the middles of it and of those behind it. */
export function findLetterRows(cells: readonly Box[]): Map<Box, number[]> {
  const boxes = cells.filter(isSmall).sort((a, b) => a.x1 - b.x1);
  const rows: Box[][] = [];
  for (const box of boxes) {
    // Groups of digits stand a little apart, but too close for a label between them.
    const follows = (last: Box) =>
      Math.abs(last.y1 - box.y1) <= 1 && Math.abs(last.y2 - box.y2) <= 1 && box.x1 - last.x2 < 0.7 * widthOf(box);
    const row = rows.find((boxes) => follows(boxes[boxes.length - 1]));
    if (row) row.push(box);
    else rows.push([box]);
  }
  // Short rows on top of each other are a table of ratings.
  const isRating = (row: Box[]) =>
    row.length <= 7 &&
    rows.some(
      ([first]) =>
        first !== row[0] &&
        Math.abs(first.x1 - row[0].x1) <= 1 &&
        Math.abs(first.y1 - row[0].y1) < 1.5 * (first.y2 - first.y1),
    );
  return new Map(
    rows
      .filter((row) => row.length >= SHORTEST_ROW && !isRating(row))
      .flatMap((row) => row.map((box, index) => [box, row.slice(index).map(({ x1, x2 }) => (x1 + x2) / 2)] as const)),
  );
}

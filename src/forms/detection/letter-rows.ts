/** Rows of small boxes that take one letter each, as for an IBAN. A single one looks just like a tick box. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { centreIn, isRealWord, type WordBox } from './word-boxes.ts';

/** Fewer boxes side by side are choices. */
const SHORTEST_ROW = 4;

const widthOf = ({ x1, x2 }: Box) => x2 - x1;
const isSmall = (box: Box) =>
  widthOf(box) >= 7 && widthOf(box) <= 22 && box.y2 - box.y1 < 2 * widthOf(box) && box.y2 - box.y1 > 0.8 * widthOf(box);

function rowsOfBoxes(cells: readonly Box[]): Box[][] {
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
  return rows.filter((row) => row.length >= SHORTEST_ROW && !isRating(row));
}

/** For each box of such a row, the middles of it and of those behind it. */
export function findLetterRows(cells: readonly Box[]): Map<Box, number[]> {
  return new Map(
    rowsOfBoxes(cells).flatMap((row) =>
      row.map((box, index) => [box, row.slice(index).map(({ x1, x2 }) => (x1 + x2) / 2)] as const),
    ),
  );
}

/** A single box may hold a printed "DE" or "+49". */
const FEWEST_HEADS = 3;
/** Points between the borders of two cells that touch. */
const TOUCHING = 1.5;

/** Small boxes in the columns of a table, as for the days of a month: each takes a text of its own, such as initials. */
export function findNarrowCells(cells: readonly Box[], words: readonly WordBox[]): Set<Box> {
  const isNear = (a: number, b: number) => Math.abs(a - b) <= TOUCHING;
  const texts = words.filter(isRealWord);
  const known = new Map<Box, string[]>();
  /** What stands in the box and in those above it. */
  const columnOf = (box: Box): string[] => {
    const column = known.get(box) ?? [
      ...texts.filter((word) => widthOf(word) < widthOf(box) + 2 && centreIn(box, word)).map(({ str }) => str.trim()),
      ...headsOf(box),
    ];
    known.set(box, column);
    return column;
  };
  const headsOf = (box: Box): string[] => {
    const above = cells.find(
      (other) =>
        isNear(other.y1, box.y2) &&
        other.y2 > box.y2 + TOUCHING &&
        isNear(other.x1, box.x1) &&
        isNear(other.x2, box.x2),
    );
    return above ? columnOf(above) : [];
  };
  // The names of the rows may stand in a box as small as the others.
  const hasHead = (box: Box, index: number) =>
    headsOf(box).some((head) => head === `${index}` || head === `${index + 1}`) ||
    columnOf(box).some(({ length }) => length > 1);
  return new Set(
    rowsOfBoxes(cells)
      .filter((row) => row.filter(hasHead).length >= FEWEST_HEADS)
      .flat(),
  );
}

/** The columns of a list without lines between its rows, as for the goods on a waybill: each is written down at length. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { TALLEST_FIELD } from '../../pdf/text/tables/table-cells.ts';
import { centreIn, isRealWord, smallPrintAbove, type WordBox } from './word-boxes.ts';

/** In points. */
export const TALLEST_COLUMN = 300;
const TOLERANCE = 1.5;
/** The names of columns stand at most so far above them. */
const HEAD_REACH = 16;

const isNear = (a: number, b: number) => Math.abs(a - b) <= TOLERANCE;

/** Those of `cells` that stand side by side beneath their names. What else is so tall is a frame or a layout. */
export function findTallColumns(cells: readonly Box[], words: readonly WordBox[]): Box[] {
  const tall = cells.filter(({ y1, y2 }) => y2 - y1 > TALLEST_FIELD);
  const isNamed = (column: Box) => {
    const above = { ...column, y1: column.y2, y2: column.y2 + HEAD_REACH };
    const hasWords = words.some((word) => centreIn(column, word) && isRealWord(word));
    if (hasWords) return smallPrintAbove(words, column) !== undefined;
    return words.some((word) => centreIn(above, word) && /\p{L}{2}/u.test(word.str));
  };
  return tall.filter((column) => {
    const row = tall.filter(({ y1, y2 }) => isNear(y1, column.y1) && isNear(y2, column.y2));
    const hasNeighbour = row.some(({ x1, x2 }) => isNear(x1, column.x2) || isNear(x2, column.x1));
    return hasNeighbour && row.every(isNamed);
  });
}

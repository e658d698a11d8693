/** How the entries in the columns of a table stand. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { centreIn, isRealWord, smallest, type WordBox } from '../detection/word-boxes.ts';
import type { SlotAlign } from './slot.ts';

/** How the entries of a cell's column stand: as most of them do, else as the header does. */
export function columnAlignments(
  cells: readonly Box[],
  words: readonly WordBox[],
): (cell: Box) => SlotAlign | undefined {
  const known = new Map<string, SlotAlign | undefined>();
  const realWords = words.filter(isRealWord);
  return (cell) => {
    const key = `${cell.x1} ${cell.x2}`;
    if (!known.has(key)) {
      const column = cells.filter(
        (other) => Math.abs(other.x1 - cell.x1) <= 1.5 && Math.abs(other.x2 - cell.x2) <= 1.5,
      );
      known.set(key, column.length < 2 ? undefined : alignmentOf(column, realWords));
    }
    return known.get(key);
  };
}

function alignmentOf(column: readonly Box[], words: readonly WordBox[]): SlotAlign | undefined {
  const top = Math.max(...column.map((cell) => cell.y2));
  const mostOf = (cells: readonly Box[]): SlotAlign | undefined => {
    const votes = { left: 0, center: 0, right: 0 };
    for (const cell of cells)
      for (const word of words) if (centreIn(cell, word) && !fills(cell, word)) votes[alignmentIn(cell, word)]++;
    const best = smallest(['left', 'center', 'right'] as const, (align) => -votes[align]);
    return best && votes[best] ? best : undefined;
  };
  const isHeader = (cell: Box) => top - cell.y2 <= 1;
  return mostOf(column.filter((cell) => !isHeader(cell))) ?? mostOf(column.filter(isHeader));
}

/** A text as wide as its cell doesn't tell where shorter ones stand. */
const fills = (cell: Box, word: Box) => word.x2 - word.x1 > 0.8 * (cell.x2 - cell.x1);

function alignmentIn(cell: Box, word: Box): SlotAlign {
  const [left, right] = [word.x1 - cell.x1, cell.x2 - word.x2];
  if (Math.abs(left - right) < Math.max(3, 0.12 * (cell.x2 - cell.x1))) return 'center';
  return right < 0.5 * left ? 'right' : 'left';
}

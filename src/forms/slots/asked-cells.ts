/** Table cells that name what they ask for, as "Name:", and take the answer beneath or behind it. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { centreIn, isRealWord, type WordBox, wordLabel } from '../detection/word-boxes.ts';
import { type Slot, textSize } from './slot.ts';

/** In points. */
const SHORTEST_ROOM = 40;
/** Of a text's size: what it needs beneath the question. */
const LINE = 1.2;
const GAP_BEHIND = 2;
const LONGEST_QUESTION = 60;

/** In points: coloured cells have white lines between them. */
const WIDEST_BORDER = 4;

const isNear = (a: number, b: number) => Math.abs(a - b) <= WIDEST_BORDER;
const isBeside = (a: Box, b: Box) =>
  (isNear(a.x2, b.x1) || isNear(a.x1, b.x2)) && Math.min(a.y2, b.y2) - Math.max(a.y1, b.y1) > 1.5;
const isBelow = (a: Box, b: Box) => isNear(a.y2, b.y1) && Math.min(a.x2, b.x2) - Math.max(a.x1, b.x1) > 1.5;

/** The words of the first line up to the colon, and what else stands in the cell. */
function questionIn(cell: Box, words: readonly WordBox[]): { question: WordBox[]; others: WordBox[] } | null {
  const inside = words.filter((word) => isRealWord(word) && centreIn(cell, word));
  const top = Math.max(...inside.map(({ baseline }) => baseline));
  const line = inside.filter(({ baseline }) => top - baseline < 1).sort((a, b) => a.x1 - b.x1);
  const question = line.slice(0, line.findIndex(({ str }) => /:\s*$/.test(str)) + 1);
  const text = question.map(({ str }) => str).join('');
  if (!/\p{L}{2}/u.test(text) || text.length > LONGEST_QUESTION) return null;
  return { question, others: inside.filter((word) => !question.includes(word)) };
}

/**
 * The rooms for answers in such cells. Beside an empty cell, "Name:" asks for what belongs there, and above one it is the
 * name of the column; beside a text it has its answer. `cells` are all of the page.
 */
export function findAnswerRooms(cells: readonly Slot[], words: readonly WordBox[]): Slot[] {
  const asked = new Map(
    cells.flatMap((cell) => {
      const found = cell.filled && cell.kind !== 'check' ? questionIn(cell, words) : null;
      return found ? [[cell, found] as const] : [];
    }),
  );
  return [...asked].flatMap(([cell, { question, others }]) => {
    const isTaken = cells.some((other) => (isBeside(cell, other) || isBelow(other, cell)) && !asked.has(other));
    return others.length > 0 || isTaken ? [] : roomsIn(cell, question);
  });
}

/** The larger one is what Tab leads to; a click can mean either. */
function roomsIn(cell: Slot, question: readonly WordBox[]): Slot[] {
  const { size, baseline } = question[0];
  const bottom = Math.min(...question.map(({ y1 }) => y1));
  const end = question[question.length - 1].x2 + GAP_BEHIND;
  const place = {
    ...cell,
    filled: false,
    align: undefined,
    label: wordLabel({ str: question.map(({ str }) => str.trim()).join(' ') }),
    size: textSize(size),
  };
  const hasLineBelow = bottom - cell.y1 >= LINE * size;
  const rooms: Slot[] = [];
  if (hasLineBelow) rooms.push({ ...place, y2: bottom });
  if (cell.x2 - end >= SHORTEST_ROOM)
    rooms.push({ ...place, x1: end, y1: hasLineBelow ? bottom : cell.y1, baseline, isRest: hasLineBelow || undefined });
  return rooms;
}

/** Footnotes at the end of a page, which a table right above them would take for its last rows. */

import { NOTE_START, SENTENCE_END } from '../flow-headers.ts';
import { type FlowPart, type FlowRow, isRow } from '../flow-rows.ts';

/** Of the size of the row above them. */
const LARGEST_NOTE = 0.95;
/** In text sizes, behind the number. */
const WIDEST_GAP = 1.5;

function isNote({ pieces, size }: FlowRow): boolean {
  const [number, text] = pieces.flatMap(({ words }) => words);
  const line = pieces.map((piece) => piece.text).join(' ');
  return (
    pieces.length <= 2 &&
    NOTE_START.test(line) &&
    (!text || text.left - number.right < WIDEST_GAP * size) &&
    SENTENCE_END.test(line)
  );
}

/** They get a mark that keeps them out of tables. The rows of a table in small type have others of their size above them. */
export function markFootnotes(parts: readonly FlowPart[]): FlowPart[] {
  const last = parts.at(-1);
  if (!isRow(last)) return [...parts];
  const isSmall = (part: FlowPart) => isRow(part) && !part.isLabel && Math.abs(part.size - last.size) < 0.1;
  const start = parts.findLastIndex((part) => !isSmall(part)) + 1;
  const [above, first] = [parts[start - 1], parts[start]];
  if (!isRow(above) || !isRow(first) || first.size > LARGEST_NOTE * above.size || !isNote(first)) return [...parts];
  return parts.map((part, index) => (isRow(part) && index >= start ? { ...part, isLabel: true } : part));
}

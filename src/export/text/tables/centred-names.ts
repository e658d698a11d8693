/** Names outside of tables that are centred beside a text of several lines, as the years in a CV: they are read first. */

import { type FlowPart, type FlowRow, isTextRow, withPieces } from '../flow-rows.ts';
import { WIDEST_PITCH } from './rows/table-rows.ts';

/** In points. */
const TOLERANCE = 0.6;
/** In text sizes. */
const OFF_CENTRE = 0.1;

/** The rows of the text beside a name, from the first to the last. */
function linesBeside(parts: readonly FlowPart[], index: number): [first: number, last: number] | undefined {
  const row = parts[index];
  const [above, below] = [parts[index - 1], parts[index + 1]];
  if (!isTextRow(row) || row.pieces.length > 2 || !isTextRow(above) || !isTextRow(below)) return undefined;
  const [name, text] = row.pieces;
  const left = text?.left ?? above.left;
  const isLine = (part: FlowPart | undefined): part is FlowRow =>
    isTextRow(part) && part.pieces.length === 1 && Math.abs(part.left - left) < TOLERANCE;
  if (name.right > left || !isLine(above) || !isLine(below)) return undefined;
  // The lines of the text stand equally far apart, other texts further.
  const pitch = text ? above.baseline - row.baseline : above.baseline - below.baseline;
  if (pitch > WIDEST_PITCH * row.size) return undefined;
  const goesOn = (upper: FlowPart | undefined, lower: FlowPart | undefined) =>
    isLine(upper) && isLine(lower) && upper.baseline - lower.baseline < pitch + TOLERANCE;
  let [first, last] = [index - 1, index + 1];
  while (goesOn(parts[first - 1], parts[first])) first--;
  while (goesOn(parts[last], parts[last + 1])) last++;
  // Lines close below another name are the rest of its text, as those of clauses whose numbers hang beside them.
  const before = parts[first - 1];
  const isRest = isTextRow(before) && before.pieces.length === 2 && Math.abs(before.pieces[1].left - left) < TOLERANCE;
  const [top, bottom] = [parts[first], parts[last]] as FlowRow[];
  if (isRest && before.baseline - top.baseline < pitch + TOLERANCE) return undefined;
  const isCentred = Math.abs(top.baseline + bottom.baseline - 2 * row.baseline) < 2 * OFF_CENTRE * row.size;
  return isCentred ? [first, last] : undefined;
}

export function liftCentredNames(parts: readonly FlowPart[]): FlowPart[] {
  const lifted: (FlowPart | undefined)[] = [...parts];
  for (const index of parts.keys()) {
    const lines = linesBeside(parts, index);
    if (!lines) continue;
    const row = parts[index] as FlowRow;
    const first = parts[lines[0]] as FlowRow;
    const [name, ...text] = row.pieces;
    lifted[lines[0]] = withPieces(first, [name, ...first.pieces]);
    lifted[index] = text.length > 0 ? withPieces(row, text) : undefined;
  }
  return lifted.filter((part) => part !== undefined);
}

/** The first lines of a letter, which stand beside its details ("Datum", "Kunden-Nr.") as names of rows do, and are none. */

import { type FlowPart, type FlowRow, isTextRow, withPieces } from '../flow-rows.ts';
import { WIDEST_PITCH } from './rows/table-rows.ts';

const GREETING = /^(?:Sehr geehrte|Guten (?:Tag|Morgen)|Liebe[rs]? |Hallo |Dear )/;

/** In points. */
const TOLERANCE = 2;

const isAt = (left: number, other: number) => Math.abs(left - other) < TOLERANCE;

/** Where the details beside a greeting begin. They have names and values, and one of them stands by itself; else it is a cell. */
function detailsBeside(parts: readonly FlowPart[], index: number): number | undefined {
  const { pieces } = parts[index] as FlowRow;
  const isBeside = (part: FlowPart | undefined): part is FlowRow =>
    isTextRow(part) && part.pieces.length > 1 && part.left > pieces[0].right;
  const left = [parts[index - 1], parts[index + 1]].find(isBeside)?.left;
  return left === undefined || (pieces.length > 1 && !isAt(pieces[1].left, left)) ? undefined : left;
}

/** The parts with the details before the greeting and the lines that follow it. */
export function partGreeting(parts: readonly FlowPart[]): FlowPart[] {
  const start = parts.findIndex((part) => isTextRow(part) && GREETING.test(part.pieces[0].text));
  const beside = start < 0 ? undefined : detailsBeside(parts, start);
  if (beside === undefined) return [...parts];
  const { left } = parts[start] as FlowRow;
  const details: FlowRow[] = [];
  const text: FlowRow[] = [];
  let end = start;
  for (let above: FlowRow | undefined; end < parts.length; end++) {
    const row = parts[end];
    if (!isTextRow(row) || (above && above.baseline - row.baseline > WIDEST_PITCH * row.size)) break;
    const [first, ...others] = row.pieces;
    const isText = isAt(first.left, left);
    const ownDetails = isText ? others : row.pieces;
    if (ownDetails.length > 0 && !isAt(ownDetails[0].left, beside)) break;
    if (isText) text.push(withPieces(row, [first]));
    if (ownDetails.length > 0) details.push(withPieces(row, ownDetails));
    above = row;
  }
  return [...parts.slice(0, start), ...details, ...text, ...parts.slice(end)];
}

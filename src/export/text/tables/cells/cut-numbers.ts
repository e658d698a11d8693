/** Numbers that a cell was too narrow for: their last digits stand on a line of their own. */

import { sharedWidth } from '../../../../pdf/text/reading-order.ts';
import { type FlowPart, type FlowPiece, type FlowRow, withPieces } from '../../flow-rows.ts';
import { isNumeric } from './numeric-text.ts';

/** In text sizes. */
const WIDEST_PITCH = 1.6;
const AMOUNT = /^[-+−–(]?\d[\d.]*,\d\d\)?$/;
const CUT_AMOUNT = /^[-+−–(]?\d[\d.]*,\d?$/;
const DAY = /^\d\d\.\d\d\.\d{4}$/;
const CUT_DAY = /^\d\d\.\d\d\.\d{1,3}$/;

const isRow = (part: FlowPart | undefined): part is FlowRow => part !== undefined && 'pieces' in part && !part.isLabel;

const isWhole = (upper: FlowPiece, lower: FlowPiece) =>
  (CUT_AMOUNT.test(upper.text) && AMOUNT.test(upper.text + lower.text)) ||
  (CUT_DAY.test(upper.text) && DAY.test(upper.text + lower.text));

/** Puts them together where a line holds nothing else, and the numbers above or below have as many digits. */
export function joinCutNumbers(parts: readonly FlowPart[]): FlowPart[] {
  const rows = parts.filter(isRow);
  const isUsual = (piece: FlowPiece) =>
    rows.some(({ pieces }) => pieces.some((other) => AMOUNT.test(other.text) && sharedWidth(other, piece) > 0));
  const joined: FlowPart[] = [];
  for (const part of parts) {
    const above = joined.at(-1);
    if (!isRow(part) || !isRow(above) || above.baseline - part.baseline > WIDEST_PITCH * part.size) {
      joined.push(part);
      continue;
    }
    const upperOf = (lower: FlowPiece) => above.pieces.find((upper) => sharedWidth(upper, lower) > 0);
    const isRest = (lower: FlowPiece) => {
      const upper = upperOf(lower);
      return upper !== undefined && isWhole(upper, lower);
    };
    // As in a list whose numbers have one digit behind the comma, where the next row only holds a small one.
    const isSure = part.pieces.length > 1 || part.pieces.some((lower) => isUsual(upperOf(lower) ?? lower));
    if (!part.pieces.every((piece) => isNumeric(piece.text) && isRest(piece)) || !isSure) {
      joined.push(part);
      continue;
    }
    const pieces = above.pieces.map((upper) => {
      const rest = part.pieces.find((lower) => upperOf(lower) === upper);
      if (!rest) return upper;
      const text = upper.text + rest.text;
      return { ...upper, text, words: [{ ...upper.words[0], text, right: upper.right }] };
    });
    joined[joined.length - 1] = withPieces(above, pieces);
  }
  return joined;
}

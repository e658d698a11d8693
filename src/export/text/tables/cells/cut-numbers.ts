/** Numbers that a cell was too narrow for: their last digits stand on a line of their own. */

import { sharedWidth } from '../../../../pdf/text/placed-lines.ts';
import { type FlowPart, type FlowPiece, type FlowRow, withPieces } from '../../flow-rows.ts';
import { isNumeric } from './numeric-text.ts';

/** In text sizes. */
const WIDEST_PITCH = 1.6;
/** In points. */
const SAME_EDGE = 1;
const AMOUNT = /^[-+−–(]?\d[\d.]*,\d\d\)?$/;
const CUT_AMOUNT = /^[-+−–(]?\d[\d.]*,\d?$/;
/** A sign that a blank parts from its number, and what has such. */
const SIGN = /^[-+−–]$/;
const SIGNED = /^[-+−–] ?\d[\d.,]*$/;
/** As in "1.00" above "1". */
const CUT_THOUSANDS = /^\d{1,3}(?:\.\d{3})*\.\d{1,2}$/;
const THOUSANDS = /^\d{1,3}(?:\.\d{3})+$/;
const DAY = /^\d\d\.\d\d\.\d{4}$/;
const CUT_DAY = /^\d\d\.\d\d\.\d{1,3}$/;

const isRow = (part: FlowPart | undefined): part is FlowRow => part !== undefined && 'pieces' in part && !part.isLabel;

/** `join` gives what takes the place of two rows right below each other; undefined leaves them. */
function joinRows(
  parts: readonly FlowPart[],
  join: (above: FlowRow, below: FlowRow) => FlowRow[] | undefined,
): FlowPart[] {
  const joined: FlowPart[] = [];
  for (const part of parts) {
    const above = joined.at(-1);
    const areNear = isRow(part) && isRow(above) && above.baseline - part.baseline <= WIDEST_PITCH * part.size;
    const rows = areNear ? join(above, part) : undefined;
    if (rows) joined.pop();
    joined.push(...(rows ?? [part]));
  }
  return joined;
}

/** What other numbers of the column have to look like, where the two lines could be numbers of their own. */
const usualOf = (upper: FlowPiece, lower: FlowPiece): RegExp => {
  if (SIGN.test(upper.text)) return SIGNED;
  return CUT_THOUSANDS.test(upper.text) && THOUSANDS.test(upper.text + lower.text) ? THOUSANDS : AMOUNT;
};

const isWhole = (upper: FlowPiece, lower: FlowPiece) =>
  (usualOf(upper, lower) !== AMOUNT && usualOf(upper, lower).test(upper.text + lower.text)) ||
  (CUT_AMOUNT.test(upper.text) && AMOUNT.test(upper.text + lower.text)) ||
  (CUT_DAY.test(upper.text) && DAY.test(upper.text + lower.text));

/** Puts them together where a line holds nothing else, and the numbers above or below have as many digits. */
export function joinCutNumbers(parts: readonly FlowPart[]): FlowPart[] {
  const rows = parts.filter(isRow);
  const isUsual = (upper: FlowPiece, lower: FlowPiece) =>
    rows.some(({ pieces }) =>
      pieces.some((other) => usualOf(upper, lower).test(other.text) && sharedWidth(other, upper) > 0),
    );
  return joinRows(parts, (above, part) => {
    const upperOf = (lower: FlowPiece) => above.pieces.find((upper) => sharedWidth(upper, lower) > 0);
    const isRest = (lower: FlowPiece) => {
      const upper = upperOf(lower);
      return upper !== undefined && isWhole(upper, lower);
    };
    // As in a list whose numbers have one digit behind the comma, where the next row only holds a small one.
    const isCertain = (lower: FlowPiece) => {
      const upper = upperOf(lower) ?? lower;
      return (part.pieces.length > 1 && usualOf(upper, lower) === AMOUNT) || isUsual(upper, lower);
    };
    const isSure = part.pieces.some(isCertain);
    if (!part.pieces.every((piece) => isNumeric(piece.text) && isRest(piece)) || !isSure) return undefined;
    const pieces = above.pieces.map((upper) => {
      const rest = part.pieces.find((lower) => upperOf(lower) === upper);
      if (!rest) return upper;
      const text = upper.text + rest.text;
      return { ...upper, text, words: [{ ...upper.words[0], text, right: upper.right }] };
    });
    return [withPieces(above, pieces)];
  });
}

/** As in "4711-", the beginning of "4711-02"; an amount owed in whole euros looks the same. */
const CUT_CODE = /^(?=.*\d)[\p{Lu}\d./-]{2,}-$/u;
const REST_OF_CODE = /^(?=.*\d)[\p{Lu}\d.-]+$/u;

/**
 * The numbers of articles, which break at a hyphen beside texts of several lines: they are put together in the line that
 * holds more of their row.
 */
export function joinCutCodes(parts: readonly FlowPart[]): FlowPart[] {
  return joinRows(parts, (above, part) => {
    const isBelow = (upper: FlowPiece, lower: FlowPiece) =>
      CUT_CODE.test(upper.text) && REST_OF_CODE.test(lower.text) && Math.abs(upper.left - lower.left) < SAME_EDGE;
    const upper = above.pieces.find((piece) => part.pieces.some((lower) => isBelow(piece, lower)));
    const lower = upper && part.pieces.find((piece) => isBelow(upper, piece));
    const areRows = above.pieces.some(
      (piece) =>
        piece !== upper &&
        isNumeric(piece.text) &&
        part.pieces.some((other) => isNumeric(other.text) && sharedWidth(piece, other) > 0),
    );
    if (!upper || !lower || areRows) return undefined;
    const text = upper.text + lower.text;
    const [left, right] = [upper.left, Math.max(upper.right, lower.right)];
    const code = { ...upper, text, left, right, words: [{ text, left, right }] };
    const isAbove = above.pieces.length >= part.pieces.length;
    const rows = [above, part].map((row, index) => {
      const isOwn = isAbove === (index === 0);
      return row.pieces.flatMap((piece) => (piece !== upper && piece !== lower ? piece : isOwn ? code : []));
    });
    return [above, part].flatMap((row, index) => (rows[index].length > 0 ? withPieces(row, rows[index]) : []));
  });
}

/** Numbers written with blanks between their thousands, which a narrow cell broke there: "4" above "598". */

import { sharedWidth } from '../../../../pdf/text/placed-lines.ts';
import { type FlowPart, type FlowPiece, type FlowRow, isTextRow, withPieces } from '../../flow-rows.ts';
import { NEARER_THAN_ROWS } from '../rows/table-rows.ts';
import { isNumeric, YEAR } from './numeric-text.ts';

/** In text sizes. */
const WIDEST_PITCH = 1.6;
/** In points. */
const SAME_EDGE = 1;
/** In text sizes. */
const BLANK = 0.27;
/** Between the texts of two columns, in text sizes. */
const MOST_ROOM = 1.5;
const BEGINNING = /^[-+−–]?[1-9]\d{0,2}(?: \d{3})*$/;
const REST = /^\d{3}(?: \d{3})*(?:,\d+)?$/;
const WITH_BLANK = /(?<!\S)[1-9]\d{0,2}(?: \d{3})+(?![\d.])/;

const placesOf = ({ left, right }: FlowPiece) => [right, left, (left + right) / 2];
/** The edge, or the middle, at which two texts stand below each other. */
const alignmentOf = (a: FlowPiece, b: FlowPiece) =>
  placesOf(a).findIndex((place, index) => Math.abs(place - placesOf(b)[index]) < SAME_EDGE);
const isAligned = (a: FlowPiece, b: FlowPiece) => alignmentOf(a, b) >= 0;

const isNumber = ({ text }: FlowPiece) => isNumeric(text);

const wholeWidth = (upper: FlowPiece, lower: FlowPiece) =>
  upper.right - upper.left + lower.right - lower.left + BLANK * upper.size;

const upperOf = (above: FlowRow, lower: FlowPiece) =>
  above.pieces.find((upper) => sharedWidth(upper, lower) > 0 && isAligned(upper, lower));

/** Whether the next column of numbers is so near that the whole number has no room beside it. */
function isTight(above: FlowRow, upper: FlowPiece, lower: FlowPiece): boolean {
  const by = alignmentOf(upper, lower);
  const room = wholeWidth(upper, lower) + MOST_ROOM * upper.size;
  return above.pieces.some(
    (other) => other !== upper && isNumber(other) && Math.abs(placesOf(other)[by] - placesOf(upper)[by]) < room,
  );
}

/** The rests of numbers in a row, if all its numbers are such; nothing in their columns is as wide as the whole ones. */
function restsIn(row: FlowRow, above: FlowRow, cells: readonly FlowPiece[]): FlowPiece[] {
  const pitch = above.baseline - row.baseline;
  const rests = row.pieces.filter(isNumber);
  const isRest = (lower: FlowPiece) => {
    const upper = upperOf(above, lower);
    if (!upper || !BEGINNING.test(upper.text) || !REST.test(lower.text)) return false;
    const width = wholeWidth(upper, lower);
    return !cells.some((other) => isAligned(other, upper) && other.right - other.left > width);
  };
  return pitch > 0 && pitch <= WIDEST_PITCH * row.size && rests.every(isRest) ? rests : [];
}

/**
 * Puts them together. Two numbers of one cell look the same: so a rest has to begin with a zero, as in "64" above "006",
 * or the column has to be too narrow for the whole number.
 */
export function joinCutThousands(parts: readonly FlowPart[]): FlowPart[] {
  const rows = parts.filter(isTextRow);
  if (!rows.some(({ pieces }) => pieces.some(({ text }) => WITH_BLANK.test(text)))) return [...parts];
  const cells = rows.flatMap(({ pieces }) => (pieces.length > 1 ? pieces : []));
  const rests = new Map(rows.slice(1).map((row, index) => [row, restsIn(row, rows[index], cells)]));
  const named = rows.filter(({ pieces }) => /^\p{Lu}/u.test(pieces[0].text));
  // In a column of codes, such as "012", the next one can stand below.
  const isCode = (rest: FlowPiece) =>
    named.some(({ pieces }) => pieces.some((piece) => /^0\d/.test(piece.text) && isAligned(piece, rest)));
  const withZero = rows.flatMap((row) =>
    named.includes(row) ? [] : (rests.get(row) ?? []).filter((rest) => rest.text.startsWith('0') && !isCode(rest)),
  );
  // Where every cell of a column has two numbers, they are two.
  const areSomeWhole = (rest: FlowPiece) =>
    rows.some((row, index) => {
      const own = row.pieces.find((piece) => isAligned(piece, rest) && /\d/.test(piece.text) && isNumber(piece));
      const below = rests.get(rows[index + 1]) ?? [];
      return own && !YEAR.test(own.text) && !rests.get(row)?.includes(own) && !below.some((it) => isAligned(it, own));
    });
  const joined: FlowPart[] = [];
  for (const [index, row] of parts.entries()) {
    const above = joined.at(-1);
    const own = (isTextRow(row) && rests.get(row)) || [];
    if (!isTextRow(row) || !isTextRow(above) || own.length === 0 || !own.every((rest) => upperOf(above, rest))) {
      joined.push(row);
      continue;
    }
    const names = row.pieces.filter((piece) => !isNumber(piece));
    const isNearer = isNearerThan(row, above, [joined.at(-2), parts[index + 1]]);
    const isOfRow =
      names.length === 0
        ? isNearer || !isNumber(above.pieces[0])
        : isNearer && names.length === 1 && names[0] === row.pieces[0];
    const isTooWide = (rest: FlowPiece) => isTight(above, upperOf(above, rest)!, rest) && areSomeWhole(rest);
    const isSure =
      own.some((rest) => withZero.some((other) => isAligned(other, rest))) ||
      ((isNearer || withZero.length > 0) &&
        own.length < above.pieces.filter(isNumber).length &&
        !own.some(isCode) &&
        own.some(isTooWide));
    if (isOfRow && isSure) joined.splice(-1, 1, ...joinRests(above, row, own));
    else joined.push(row);
  }
  return joined;
}

/** Whether a line is nearer to the one above than both are to the rows around them. */
function isNearerThan(row: FlowRow, above: FlowRow, [before, after]: readonly (FlowPart | undefined)[]): boolean {
  const distances = [
    ...(isTextRow(before) ? [before.baseline - above.baseline] : []),
    ...(isTextRow(after) ? [row.baseline - after.baseline] : []),
  ];
  const pitch = above.baseline - row.baseline;
  return distances.length > 0 && distances.every((distance) => pitch < NEARER_THAN_ROWS * distance);
}

function joinRests(above: FlowRow, row: FlowRow, rests: readonly FlowPiece[]): FlowRow[] {
  const names = row.pieces.filter((piece) => !rests.includes(piece));
  const pieces = above.pieces.map((upper) => {
    const rest = rests.find((lower) => upperOf(above, lower) === upper);
    if (!rest) return upper;
    const text = `${upper.text} ${rest.text}`;
    const [left, right] = [Math.min(upper.left, rest.left), Math.max(upper.right, rest.right)];
    return { ...upper, text, left, right, words: [{ text, left, right }] };
  });
  // An indented name begins on the second line when its first word had no room behind the indent.
  if (isNumber(above.pieces[0])) return [withPieces(above, [...names, ...pieces])];
  return [withPieces(above, pieces), ...(names.length > 0 ? [withPieces(row, names)] : [])];
}

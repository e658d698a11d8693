/** Addresses and bank details, which stand beside other texts as the cells of a table do, and are none. */

import { type FlowPart, type FlowPiece, type FlowRow, isTextRow } from '../flow-rows.ts';
import { isNumeric } from './cells/numeric-text.ts';

const POSTCODE_AND_PLACE = /^(?:(?:D|A|CH)[-–]? ?)?\d{4,5} \p{Lu}[\p{L}./() -]+$/u;
const STREET = /^(?:\p{L}.* \d+ ?[a-z]?(?:[-–/+] ?\d+ ?[a-z]?)?|Postfach .*\d)$/iu;
/** On one line. */
const STREET_AND_PLACE = /^\p{L}.* \d+ ?[a-z]?(?:,| ·| [-–|]) (?:(?:D|A|CH)[-–]? ?)?\d{4,5} \p{Lu}[\p{L}./() -]+$/u;
/** With its name, because a column of such numbers is one of a table. */
const NAMED_ACCOUNT = /\bIBAN:? ?[A-Z]{2}\d\d(?: ?\d{4}){3}/;
const AMOUNT = /\d[.,]\d\d(?: ?(?:€|EUR))?$/;

/** In text sizes. */
const WIDEST_PITCH = 1.7;
const MOST_LINES = 6;
/** More below each other are the column of a table. */
const MOST_ADDRESSES = 2;

const holdsAmount = ({ pieces }: FlowRow) => pieces.some(({ text }) => isNumeric(text) && AMOUNT.test(text));

const isPlace = ({ text }: FlowPiece) => POSTCODE_AND_PLACE.test(text) || STREET_AND_PLACE.test(text);

const isNear = (upper: FlowRow, lower: FlowRow, size: number) => upper.baseline - lower.baseline < WIDEST_PITCH * size;

/** The text of the line above, and where its row is. Texts beside the address can stand on heights of their own. */
function lineAbove(parts: readonly FlowPart[], index: number, piece: FlowPiece): [number, FlowPiece] | undefined {
  const own = parts[index] as FlowRow;
  for (let above = index - 1; above >= 0; above--) {
    const row = parts[above];
    if (!isTextRow(row) || !isNear(row, own, piece.size)) return undefined;
    const found = row.pieces.find(({ left, size }) => Math.abs(left - piece.left) < 2 && size === piece.size);
    if (found) return [above, found];
  }
  return undefined;
}

/** The street beside its place, or the one text of both. In a table there would be more beside them. */
function streetBeside({ pieces }: FlowRow, place: FlowPiece): FlowPiece | undefined {
  if (STREET_AND_PLACE.test(place.text)) return place;
  return pieces.length === 2 && pieces[1] === place && STREET.test(pieces[0].text) ? pieces[0] : undefined;
}

/** Whether the next row has more texts. Else an address on one line may be a cell of the table, as in a list of details. */
function endsAbove(parts: readonly FlowPart[], start: number, index: number): boolean {
  const [below, ...own] = [parts[index + 1], ...parts.slice(start, index + 1)];
  return isTextRow(below) && own.every((row) => isTextRow(row) && row.pieces.length < below.pieces.length);
}

/** Where the address begins that ends with a place. */
function findAddress(parts: readonly FlowPart[], index: number, place: FlowPiece, isOnly: boolean): number | undefined {
  const beside = isOnly && streetBeside(parts[index] as FlowRow, place);
  let line = beside ? ([index, beside] as [number, FlowPiece]) : lineAbove(parts, index, place);
  if (!line || !(beside || STREET.test(line[1].text))) return undefined;
  let start = line[0];
  for (let count = 2; line && count < MOST_LINES; count++) {
    start = line[0];
    line = lineAbove(parts, start, line[1]);
  }
  return beside && !endsAbove(parts, start, index) ? undefined : start;
}

/** The rows on both sides that stand as close as the lines of one text, from the first to the last. */
function blockAround(parts: readonly FlowPart[], index: number): [number, number] {
  const areNear = (upper: FlowPart | undefined, lower: FlowPart | undefined) =>
    isTextRow(upper) && isTextRow(lower) && isNear(upper, lower, Math.max(upper.size, lower.size));
  let [start, end] = [index, index];
  while (areNear(parts[start - 1], parts[start])) start--;
  while (areNear(parts[end], parts[end + 1])) end++;
  return [start, end];
}

interface AddressBlock {
  start: number;
  end: number;
  /** Where its lines begin. */
  left: number;
}

/**
 * An invoice's facts beside the address often stand on heights of their own, between its lines. They are one list, which
 * reads on below it. Gives the rows of the address, those beside it, and where both begin.
 */
function partFacts(parts: readonly FlowPart[], { start, end, left }: AddressBlock) {
  const isOwn = (row: FlowRow) => row.pieces.some((piece) => Math.abs(piece.left - left) < 2);
  const rows = parts.slice(start, end + 1) as FlowRow[];
  const [own, facts] = [rows.filter(isOwn), rows.filter((row) => !isOwn(row))];
  const edge = Math.max(...own.map(({ right }) => right));
  const isFact = (row: FlowPart | undefined) =>
    isTextRow(row) && row.pieces.length === 2 && row.left > edge && Math.abs(row.left - facts[0].left) < 1;
  if (facts.length === 0 || !facts.every(isFact)) return undefined;
  let from = start;
  while (isFact(parts[from - 1])) from--;
  return { from, end, own, facts: [...(parts.slice(from, start) as FlowRow[]), ...facts] };
}

/** Marks the rows of addresses and bank details, so that they end the tables beside them. */
export function markAddresses(parts: readonly FlowPart[]): FlowPart[] {
  const marked = new Set<number>();
  const blocks: AddressBlock[] = [];
  const mark = (start: number, end: number) => {
    if (!parts.slice(start, end + 1).every((row) => isTextRow(row) && !holdsAmount(row))) return;
    for (let index = start; index <= end; index++) marked.add(index);
  };
  const places = parts.flatMap((row, index) =>
    isTextRow(row) ? row.pieces.filter(isPlace).map((piece) => ({ index, piece })) : [],
  );
  for (const { index, piece } of places) {
    const below = places.filter((other) => Math.abs(other.piece.left - piece.left) < 2);
    // The sender's address on one line stands above the letter, and not in a column.
    const inColumn = below.filter((other) => POSTCODE_AND_PLACE.test(other.piece.text));
    const start = inColumn.length > MOST_ADDRESSES ? undefined : findAddress(parts, index, piece, below.length === 1);
    if (start === undefined) continue;
    mark(start, index);
    if (marked.has(index)) blocks.push({ start, end: index, left: piece.left });
  }
  for (const [index, row] of parts.entries()) {
    if (!isTextRow(row) || !row.pieces.some(({ text }) => NAMED_ACCOUNT.test(text))) continue;
    const [start, end] = blockAround(parts, index);
    const isFirst = !parts.slice(start, index).some((other) => isTextRow(other) && holdsAmount(other));
    // Within a table it belongs to the text of a row.
    if (row.pieces.length === 1 && isFirst && row.left < Math.min(...lefts(parts, start, end)) + 2) mark(index, index);
    else if (end - start < MOST_LINES) mark(start, end);
  }
  const asLabel = (part: FlowPart): FlowPart => ({ ...(part as FlowRow), isLabel: true });
  const found = parts.map((part, index) => (marked.has(index) ? asLabel(part) : part));
  // Two addresses beside each other have no facts between their lines.
  const parted = blocks.length === 1 ? partFacts(parts, blocks[0]) : undefined;
  if (!parted) return found;
  const { from, end, own, facts } = parted;
  return found.toSpliced(from, end + 1 - from, ...own.map(asLabel), ...facts);
}

const lefts = (parts: readonly FlowPart[], start: number, end: number) =>
  parts.slice(start, end + 1).map((row) => (row as FlowRow).left);

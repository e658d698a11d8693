/** Finds the texts of a table that go on in the next line of their cells, so that each can be read in one go. */

import { type PlacedLine, placeLine, sharedWidth } from './placed-lines.ts';
import type { TextLine } from './text-lines.ts';

interface Block {
  kind: string;
  lines: readonly TextLine[];
}

/** Fewer texts beside each other may be a label and its paragraph. */
const FEWEST_CELLS = 3;
/** In text sizes. Beside a text of two lines, the others may stand at the height of its middle. */
const SAME_ROW = 0.85;
const NEXT_LINE = 1.5;
/** Of the distances between rows: a text at the left edge may as well be a row without entries, or the heading of others. */
const NEARER = 0.85;
/** In points. */
const SAME_EDGE = 2;

interface Piece<Of> {
  blocks: Of[];
  first: PlacedLine;
  last: PlacedLine;
  right: number;
}

function pieceOf<Of extends Block>(block: Of): Piece<Of> {
  const lines = block.lines.map((line) => placeLine(line));
  return { blocks: [block], first: lines[0], last: lines.at(-1)!, right: Math.max(...lines.map(({ right }) => right)) };
}

function isInRow<Of extends Block>(row: readonly Piece<Of>[], { blocks: [block], first }: Piece<Of>): boolean {
  const [{ blocks, first: begin }] = row;
  const lower = begin.baseline - first.baseline;
  return (
    blocks[0].kind !== 'heading' &&
    block.kind !== 'heading' &&
    Math.abs(lower) < SAME_ROW * Math.min(begin.line.size, first.line.size) &&
    row.every((cell) => sharedWidth(cell.first, first) < 0)
  );
}

/** Neighbouring pieces that stand beside each other. */
function rowsOf<Of extends Block>(pieces: readonly Piece<Of>[]): Piece<Of>[][] {
  const rows: Piece<Of>[][] = [];
  for (const piece of pieces) {
    const row = rows.at(-1);
    if (row && isInRow(row, piece)) row.push(piece);
    else rows.push([piece]);
  }
  return rows;
}

function isBelow({ last }: Piece<Block>, { first }: Piece<Block>): boolean {
  const shifts = [
    first.left - last.left,
    first.right - last.right,
    (first.left + first.right - last.left - last.right) / 2,
  ];
  const lower = last.baseline - first.baseline;
  return lower > 0 && lower < NEXT_LINE * last.line.size && shifts.some((shift) => Math.abs(shift) < SAME_EDGE);
}

/** Whether a later line of the piece is the beginning of the next row: a name must not be read away from its value. */
function reachesInto<Of extends Block>({ blocks: [block] }: Piece<Of>, next: readonly Piece<Of>[] = []): boolean {
  const isLevel = (baseline: number) =>
    next.some(({ first }) => Math.abs(baseline - first.baseline) < SAME_ROW * first.line.size);
  return block.lines.slice(1).some((line) => isLevel(placeLine(line).baseline));
}

/** Undefined when the piece doesn't go on with a text of the row, whose distances to its neighbours are given. */
function continuedCell<Of extends Block>(
  row: readonly Piece<Of>[],
  piece: Piece<Of>,
  distances: readonly number[],
): Piece<Of> | undefined {
  const index = row.findIndex((cell) => isBelow(cell, piece));
  const cell = row[index];
  const end = row[index + 1]?.first.left ?? Number.POSITIVE_INFINITY;
  if (!cell || piece.right > end || !/\p{L}/u.test(piece.first.line.text)) return undefined;
  const lower = cell.last.baseline - piece.first.baseline;
  return index > 0 || distances.every((distance) => distance <= 0 || lower < NEARER * distance) ? cell : undefined;
}

/** From the last line of one to the first of the other; 0 where there is none. */
const distance = (above: Piece<Block> | undefined, below: Piece<Block> | undefined) =>
  above && below ? above.last.baseline - below.first.baseline : 0;

/** The blocks in their order, those of one cell together. */
export function inCells<Of extends Block>(blocks: readonly Of[]): Of[][] {
  const rows = rowsOf(blocks.map((block) => pieceOf(block)));
  const joined: Piece<Of>[][] = [];
  for (const [index, pieces] of rows.entries()) {
    const row = joined.at(-1);
    const isPart =
      row &&
      row.length >= FEWEST_CELLS &&
      pieces.length < row.length &&
      !pieces.some((piece) => reachesInto(piece, rows[index + 1]));
    const distances = isPart ? [distance(joined.at(-2)?.[0], row[0]), distance(pieces[0], rows[index + 1]?.[0])] : [];
    const cells = isPart ? pieces.map((piece) => continuedCell(row, piece, distances)) : [undefined];
    if (!cells.every((cell) => cell !== undefined)) {
      joined.push(pieces.length < FEWEST_CELLS ? pieces : pieces.toSorted((a, b) => a.first.left - b.first.left));
      continue;
    }
    for (const [at, cell] of cells.entries()) {
      cell.blocks.push(...pieces[at].blocks);
      cell.last = pieces[at].last;
    }
  }
  return joined.flat().map((piece) => piece.blocks);
}

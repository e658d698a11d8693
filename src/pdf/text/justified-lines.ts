/**
 * Justified text in narrow columns has gaps as wide as those between the columns of a table, so its words come as lines
 * of their own. Here they become whole lines again.
 */

import { type PlacedLine, placeLine } from './reading-order.ts';
import type { Barriers } from './rulings.ts';
import { crossesVerticalRuling, type TextLine } from './text-lines.ts';

/** Shares of the text size. */
const WIDEST_GAP = 4;
const ONE_WORD_GAP = 1.6;
const SAME_GAP = 0.12;
const SAME_EDGE = 0.15;
const DEEPEST_INDENT = 3;
const LONGEST_PITCH = 1.75;

/** Pieces on one baseline with even gaps, from left to right; most often just one. */
interface Row {
  pieces: PlacedLine[];
  left: number;
  right: number;
  baseline: number;
  size: number;
}

/** The lines of a page with the words of justified lines put together; everything else stays as it is. */
export function joinJustifiedLines(lines: readonly TextLine[], barriers?: Barriers): TextLine[] {
  const whole = new Map<TextLine, TextLine | null>();
  for (const parallel of byDirection(lines)) {
    const rows = findRows(parallel, barriers);
    const joined = new Set(rows.filter((row) => row.pieces.length > 2 && isJustified(row, rows)));
    const isText = (row: Row) => joined.has(row) || (row.pieces.length === 1 && wordCount(row.pieces[0]) > 3);
    // Two words far apart say little by themselves: the line next to them has to be running text.
    const isPair = (row: Row) =>
      row.pieces.length === 2 &&
      rows.some((other) => isNear(row, other) && fillsSameColumn(row, other) && isText(other));
    for (const row of rows.filter(isPair)) joined.add(row);
    for (const { pieces } of joined) {
      for (const { line } of pieces) whole.set(line, null);
      whole.set(pieces[0].line, joinPieces(pieces));
    }
  }
  return lines.flatMap((line) => (whole.has(line) ? (whole.get(line) ?? []) : line));
}

function byDirection(lines: readonly TextLine[]): PlacedLine[][] {
  const groups = new Map<string, PlacedLine[]>();
  for (const line of lines) {
    if (!line.text.trim()) continue;
    const key = line.dir.map((part) => part.toFixed(2)).join();
    const group = groups.get(key) ?? [];
    groups.set(key, group);
    group.push(placeLine(line, group[0]?.line.dir));
  }
  return [...groups.values()];
}

const wordCount = ({ line }: PlacedLine) => line.text.split(/\s+/).length;
const sameSize = (a: number, b: number) => Math.max(a, b) / Math.min(a, b) < 1.3;

function findRows(lines: PlacedLine[], barriers: Barriers | undefined): Row[] {
  const rows: Row[] = [];
  const sorted = [...lines].sort((a, b) => b.baseline - a.baseline);
  for (let start = 0, end = 0; start < sorted.length; start = end) {
    const { baseline, line } = sorted[start];
    while (end < sorted.length && baseline - sorted[end].baseline < SAME_EDGE * line.size) end++;
    // Raised marks stand a little higher and fill a part of the gap behind their word.
    const around = sorted.slice(Math.max(0, start - 12), end);
    let row: Row | null = null;
    let gap: number | null = null;
    for (const piece of sorted.slice(start, end).sort((a, b) => a.left - b.left)) {
      const next = row && gapBetween(row, piece, around, barriers);
      if (row && next !== null && (gap === null || Math.abs(next - gap) < SAME_GAP * row.size)) {
        row.pieces.push(piece);
        row.right = piece.right;
        gap = next;
      } else {
        row = { pieces: [piece], left: piece.left, right: piece.right, baseline, size: piece.line.size };
        rows.push(row);
        gap = null;
      }
    }
  }
  return rows;
}

/** Null when the piece can't belong to the row. */
function gapBetween(row: Row, next: PlacedLine, around: PlacedLine[], barriers: Barriers | undefined): number | null {
  const { right, size } = row;
  if (next.left <= right || next.left - right > WIDEST_GAP * size || !sameSize(size, next.line.size)) return null;
  const [x, y] = next.line.origin;
  const isUpright = Math.abs(next.line.dir[1]) < 0.01;
  if (isUpright && crossesVerticalRuling(barriers, x - (next.left - right), x, y, size)) return null;
  // Even gaps: where one is this wide, no piece holds a narrow one.
  if (next.left - right > ONE_WORD_GAP * size && [row.pieces.at(-1)!, next].some((piece) => wordCount(piece) > 1))
    return null;
  const marks = around.filter(
    ({ left, right: end, line }) => left > right - 1 && end < next.left + 1 && line.size < 0.8 * size,
  );
  return marks.reduce((gap, mark) => gap - (mark.right - mark.left), next.left - right);
}

function fillsSameColumn({ left, right, size }: Row, other: Row): boolean {
  return Math.abs(other.right - right) < SAME_EDGE * size && Math.abs(other.left - left) < DEEPEST_INDENT * size;
}

function isNear({ baseline, size }: Row, other: Row): boolean {
  return other.baseline !== baseline && Math.abs(other.baseline - baseline) < LONGEST_PITCH * size;
}

/** Whether the row fills its column like another one does, and the lines next to it run through its gaps. */
function isJustified(row: Row, rows: readonly Row[]): boolean {
  const { pieces } = row;
  if (pieces.filter(({ line }) => /\p{Ll}/u.test(line.text)).length * 2 < pieces.length) return false;
  if (!rows.some((other) => other !== row && fillsSameColumn(row, other))) return false;
  const near = rows.filter((other) => isNear(row, other));
  const crossed = pieces.slice(1).filter((piece, index) => {
    const middle = (pieces[index].right + piece.left) / 2;
    return near.some((other) => other.pieces.some((text) => text.left < middle && middle < text.right));
  });
  return crossed.length * 2 >= pieces.length - 1;
}

function joinPieces(pieces: readonly PlacedLine[]): TextLine {
  const [first] = pieces;
  return {
    ...first.line,
    text: pieces.map(({ line }) => line.text.trim()).join(' '),
    width: pieces[pieces.length - 1].right - first.left,
    size: Math.max(...pieces.map(({ line }) => line.size)),
    items: pieces.flatMap(({ line }) => line.items),
  };
}

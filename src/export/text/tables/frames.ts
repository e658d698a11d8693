/** Horizontal lines of one length frame a table: what stands between them belongs together, and to no table beside it. */

import { inRows, type PlacedLine } from '../../../pdf/text/placed-lines.ts';
import type { Stretch } from '../../../pdf/text/reading-order.ts';
import { wholeLines } from '../../../pdf/text/tables/ruled-tables.ts';
import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import { type FlowRow, withPieces } from '../flow-rows.ts';
import { hasNumbers } from './header/names-or-values.ts';

/** In points; lines between the cells of one table nearly touch. */
const LEAST_ROOM = 6;
/** In text sizes, from a table to its title and its notes. */
const FARTHEST_TEXT = 6;
/** In text sizes. */
export const TALLEST_ROW = 8;
const TALLEST_NAMES = 3;
export const FEWEST_NAMES = 3;
const FEWEST_ROW_LINES = 4;

interface Frame {
  from: number;
  to: number;
  /** The heights of its lines, from top to bottom. */
  lines: number[];
}

/** Where several lines begin and end at the same places. */
export function framesOf(rulings: Barriers | undefined, fewest: number): Frame[] {
  const frames: Frame[] = [];
  for (const { at, from, to } of wholeLines(rulings?.horizontal ?? [])) {
    const frame = frames.find((other) => Math.abs(other.from - from) < 2 && Math.abs(other.to - to) < 2);
    if (!frame) frames.push({ from, to, lines: [at] });
    else if (frame.lines[frame.lines.length - 1] - at > LEAST_ROOM) frame.lines.push(at);
  }
  return frames.filter(({ lines }) => lines.length >= fewest);
}

/**
 * Tables beside each other whose lines end between them: their rows one table after the other, each with its title and
 * its notes, and what stands above and below both.
 */
export function partAtFrames(rows: readonly FlowRow[], rulings: Barriers | undefined): FlowRow[][] {
  const frames = framesOf(rulings, 2).map((frame) => ({ ...frame, top: frame.lines[0], bottom: frame.lines.at(-1)! }));
  for (const left of frames) {
    const right = frames.find(
      ({ from, top, bottom }) => from > left.to + LEAST_ROOM && top > left.bottom && bottom < left.top,
    );
    if (!right) continue;
    const x = (left.to + right.from) / 2;
    const [top, bottom] = [Math.max(left.top, right.top), Math.min(left.bottom, right.bottom)];
    const isAcross = ({ from, to }: { from: number; to: number }) => from < x && to > x;
    const isCrossed = rulings?.horizontal.some((line) => isAcross(line) && line.at < top + 1 && line.at > bottom - 1);
    // The lines below the headings of a table's columns stand between its own, and only names between them.
    const isInside = ({ from, to, lines }: Frame) =>
      from < left.from + 2 && to > right.to - 2 && lines[0] > top && lines[lines.length - 1] < bottom;
    const isBetween = ({ baseline }: FlowRow) => baseline < top && baseline > bottom;
    if (frames.some(isInside) && !rows.some((row) => isBetween(row) && hasNumbers(row))) continue;
    const first = rows.findIndex(({ baseline }) => baseline < Math.min(left.top, right.top));
    if (isCrossed || first < 0) continue;
    const isEnd = ({ pieces, baseline, size }: FlowRow) =>
      pieces.some((piece) => piece.left < x && piece.right > x) ||
      baseline > top + FARTHEST_TEXT * size ||
      baseline < bottom - FARTHEST_TEXT * size;
    const start = rows.slice(0, first).findLastIndex(isEnd) + 1;
    const below = rows.findIndex((row, index) => index >= first && isEnd(row));
    const end = below < 0 ? rows.length : below;
    const sides = [true, false].map((isLeft) =>
      rows.slice(start, end).flatMap((row) => {
        const own = row.pieces.filter((piece) => piece.left < x === isLeft);
        return own.length > 0 ? withPieces(row, own) : [];
      }),
    );
    if (!sides.every((own) => own.filter(({ pieces }) => pieces.length > 1).length > 1)) continue;
    const [own, other] = sides;
    return [rows.slice(0, start), own, ...partAtFrames(other, rulings), ...partAtFrames(rows.slice(end), rulings)];
  }
  return [[...rows]];
}

/**
 * The texts of a table can be read as columns of the page. Those between lines of one length are put together again,
 * where the first two have the names of several columns between them, or where there is a line below every row; then the
 * names may stand above the first. `isProse` tells the columns of a newspaper.
 */
export function joinFramed(
  stretches: readonly Stretch[],
  rulings: Barriers | undefined,
  isProse: (stretch: Stretch) => boolean,
): Stretch[] {
  let joined = [...stretches];
  for (const { from, to, lines: heights } of framesOf(rulings, 3)) {
    const [top, below, bottom] = [heights[0], heights[1], heights[heights.length - 1]];
    const isBetween = (line: PlacedLine, upper: number, lower: number) =>
      line.left > from - 2 && line.right < to + 2 && line.baseline < upper && line.baseline > lower;
    const first = joined.flatMap(({ lines }) => lines.filter((line) => isBetween(line, top, below)));
    if (first.length === 0) continue;
    const [{ size }] = first.map(({ line }) => line);
    const areNames =
      top - below < TALLEST_ROW * size && Math.max(...inRows(first).map(({ length }) => length)) >= FEWEST_NAMES;
    const areRows =
      heights.length >= FEWEST_ROW_LINES &&
      heights.slice(1).every((height, index) => heights[index] - height < TALLEST_ROW * size);
    const isInside = (line: PlacedLine) => isBetween(line, areRows ? top + TALLEST_NAMES * size : top, bottom);
    const own = joined.filter(({ lines }) => lines.some(isInside));
    if (own.length < 2 || !(areNames || areRows) || own.every(isProse)) continue;
    const [target, ...others] = own;
    const moved = others.flatMap(({ lines }) => lines.filter(isInside));
    joined = joined
      .map((stretch) => {
        if (stretch === target) return { ...stretch, lines: inRows([...stretch.lines, ...moved]).flat() };
        return others.includes(stretch)
          ? { ...stretch, lines: stretch.lines.filter((line) => !isInside(line)) }
          : stretch;
      })
      .filter(({ lines }) => lines.length > 0);
  }
  return joined;
}

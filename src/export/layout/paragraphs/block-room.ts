/** How far a block of text could reach, as the texts and borders around it and the page's margins tell. */

import type { Box } from '../../../pdf/geometry/rect.ts';
import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import { areOwnLines, isSentenceText, LONGEST_OWN_LINE } from '../../own-lines.ts';
import { firstWordWidth, lineText, type PlacedBlock, type PlacedLine } from './placed-lines.ts';

/** Along the text. */
export interface Room {
  from: number;
  to: number;
  /** Running text below the block's own start reaches further than the block. */
  isFilled?: boolean;
}

interface Surroundings {
  blocks: readonly PlacedBlock[];
  /** Those with running text. */
  running: ReadonlySet<PlacedBlock>;
  rulings?: Barriers;
  pictures: readonly Box[];
  /** Of the page. */
  width: number;
}

export function surroundingsOf(
  blocks: readonly PlacedBlock[],
  page: Pick<Surroundings, 'width' | 'pictures' | 'rulings'>,
): Surroundings {
  const isRunning = (line: PlacedLine) => lineText(line).length > LONGEST_OWN_LINE;
  return { ...page, blocks, running: new Set(blocks.filter(({ lines }) => lines.some(isRunning))) };
}

/** Whether other text of the same width wraps, which makes the block's width that of a column. */
function fillsColumn({ start, end, size }: PlacedBlock, other: PlacedBlock): boolean {
  const isNear = (a: number, b: number) => Math.abs(a - b) < 1.5 * size;
  return (
    other.lines.length > 2 &&
    isNear(other.start, start) &&
    isNear(other.end, end) &&
    isSentenceText(other.lines.map(lineText))
  );
}

/** In text sizes. A coloured area holds the texts on it; lower ones only mark a text, which grows beyond them. */
const LOWEST_AREA = 4;

export function roomOf(block: PlacedBlock, { blocks, running, rulings, pictures, width }: Surroundings): Room {
  const { start, end, top, bottom, dir, size } = block;
  let isFilled = false;
  let [margin, left, right, covered] = [start, Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY, end];
  for (const other of blocks) {
    if (other === block || other.dir[0] * dir[0] + other.dir[1] * dir[1] < 0.99) continue;
    if (fillsColumn(block, other)) return { from: start, to: end };
    margin = Math.min(margin, other.start);
    if (other.start < start + size && running.has(other)) {
      covered = Math.max(covered, other.end);
      isFilled ||= Math.abs(other.start - start) < 0.5 * size && other.end > end + size;
    }
    if (other.top <= bottom || other.bottom >= top) continue;
    if (other.start > end) right = Math.min(right, other.start - size);
    if (other.end < start) left = Math.max(left, other.end + size);
  }
  if (dir[0] < 0.99) return { from: start, to: end };
  for (const { at, from, to } of rulings?.vertical ?? []) {
    if (from >= top || to <= bottom) continue;
    if (at > end) right = Math.min(right, at);
    if (at < start) left = Math.max(left, at);
  }
  for (const { x1, x2, y1, y2 } of pictures) {
    if (y1 >= top || y2 <= bottom) continue;
    if (x1 > end) right = Math.min(right, x1 - 0.5 * size);
    if (x2 < start) left = Math.max(left, x2 + 0.5 * size);
    const isArea = x1 < start && x2 > end && y1 < bottom && y2 > top && y2 - y1 > LOWEST_AREA * size;
    if (isArea) [left, right] = [Math.max(left, x1 + 0.5 * size), Math.min(right, x2 - 0.5 * size)];
  }
  const edge = covered > end + size ? covered : Math.max(end, width - margin);
  return { from: Math.min(start, Math.max(margin, left)), to: Math.max(end, Math.min(edge, right)), isFilled };
}

function isFlushLeft({ lines }: PlacedBlock): boolean {
  const spread = (values: number[]) => Math.max(...values) - Math.min(...values);
  const ofStarts = spread(lines.map(({ start }) => start));
  return (
    ofStarts <= spread(lines.map(({ end }) => end)) &&
    ofStarts <= spread(lines.map(({ start, end }) => (start + end) / 2))
  );
}

export function hasOwnLines(block: PlacedBlock, { from, to, isFilled = false }: Room): boolean {
  const { lines, start, end } = block;
  const described = lines.map((line) => ({
    text: lineText(line),
    size: line.size,
    width: line.end - line.start,
    firstWordWidth: firstWordWidth(line),
  }));
  return areOwnLines(described, end - start, { width: to - (isFlushLeft(block) ? start : from), isFilled });
}

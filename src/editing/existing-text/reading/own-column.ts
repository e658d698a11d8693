/**
 * The column of the page that lines stand in. Only where the text beside them is clearly a text of its own can theirs
 * move without it: another column of prose, or the sidebar of a curriculum vitae.
 */

import { median } from '../../../formats/arithmetic.ts';
import type { Box } from '../../../pdf/geometry/rect.ts';
import type { OldLine } from './line-letters.ts';
import type { OwnColumn, Surroundings } from './surroundings.ts';
import { LEADER } from './text-alignment.ts';

type Stretch = Surroundings['texts'][0];

interface Lane {
  x1: number;
  x2: number;
  texts: Pick<Stretch, 'x1' | 'x2' | 'y' | 'text'>[];
}

/** In text sizes: columns are further apart than this. */
const GUTTER = 0.6;
/** In text sizes: the lines of prose are longer, those of labels, dates and amounts shorter. */
const PROSE = 12;
const FEWEST_LINES = 4;
/** Share of the column's width that most lines of prose fill. */
const FULL = 0.75;
/** Share of the page's height: no cell of a table is a ground as tall as a sidebar. */
const SIDEBAR = 0.6;
/** Share of the page's height: footnotes and footers stand side by side in any columns. */
const FOOT = 0.16;
/** Points. */
const SAME_HEIGHT = 0.5;
const SPILL = 1;

interface LaneLine extends Pick<Box, 'x1' | 'x2'> {
  y: number;
  /** The width of its first word and a blank. */
  word: number;
  /** Whether it is parted as the row of a table is. */
  isRow: boolean;
}

/** In letters. */
const WIDEST_BLANK = 4;

/** Wide blanks may divide a justified line, and wider ones the row of a table. */
function linesOf({ texts }: Lane): LaneLine[] {
  const lines: LaneLine[] = [];
  for (const { x1, x2, y, text } of texts.toSorted((a, b) => b.y - a.y || a.x1 - b.x1)) {
    const last = lines.at(-1);
    const letter = (x2 - x1) / text.length;
    if (last && last.y - y < 1) {
      last.isRow ||= x1 - last.x2 > WIDEST_BLANK * letter;
      last.x2 = Math.max(last.x2, x2);
    } else lines.push({ x1, x2, y, word: (text.trim().search(/\s|$/) + 1) * letter, isRow: false });
  }
  return lines;
}

function isProse(lane: Lane, size: number): boolean {
  const lines = linesOf(lane);
  const full = lines.filter(({ x1, x2 }) => x2 - x1 > Math.max(PROSE * size, FULL * (lane.x2 - lane.x1)));
  return full.length >= FEWEST_LINES && full.length > 0.4 * lines.length;
}

/** Whether the lines stand in a column, from their left edge to `right`, that running text fills. */
export function standsInProse({ texts }: Surroundings, lines: readonly OldLine[], right: number): boolean {
  const [{ size }] = lines;
  const x1 = Math.min(...lines.map(({ left }) => left));
  const own = lines.map((line) => ({ x1: line.left, x2: line.right, y: line.y, text: line.anchor.text }));
  const inColumn = texts.filter((text) => text.x1 > x1 - 0.1 * size && text.x2 < right + SPILL);
  // Lines to write on are as long as full ones.
  return own.every(({ text }) => !LEADER.test(text)) && isProse({ x1, x2: right, texts: [...own, ...inColumn] }, size);
}

/** The heights where paragraphs and rows begin: below a gap, or below a line that had room for the next word. */
function findStarts(lane: Lane): number[] {
  const lines = linesOf(lane);
  const pitch = median(lines.slice(1).map(({ y }, index) => lines[index].y - y)) ?? 0;
  return lines
    .slice(1)
    .filter(
      ({ y, word, isRow }, index) => isRow || lines[index].y - y > 1.2 * pitch || lines[index].x2 + word < lane.x2,
    )
    .map(({ y }) => y);
}

const isSame = (a: number, b: number) => Math.abs(a - b) < SAME_HEIGHT;

/** A text and its translation, the rows of a table and the places for two signatures begin side by side. */
function areAligned(lane: Lane, other: Lane, top: number, foot: number): boolean {
  const shareMost = (from: number, fewest: number, share: number) => {
    const [starts, others] = [lane, other].map((one) => findStarts(one).filter((y) => y < from && y > foot));
    const shared = starts.filter((y) => others.some((beside) => isSame(beside, y)));
    return shared.length >= fewest && shared.length >= share * Math.min(starts.length, others.length);
  };
  // Further up the first paragraphs below two headings may do so by chance.
  if (shareMost(top, 1, 0.5) || shareMost(Infinity, 3, 0.7)) return true;
  const [end, otherEnd] = [lane, other].map((one) => linesOf(one).findLast(({ y }) => y < top && y > foot));
  const isShort = ({ x1, x2 }: LaneLine) => x2 - x1 < (lane.x2 - lane.x1) / 2;
  return Boolean(end && otherEnd && isSame(end.y, otherEnd.y) && isShort(end) && isShort(otherEnd));
}

/** Whether lines run through both, as between the rows of a table. */
function shareBorders(lane: Lane, other: Lane, frames: readonly Box[]): boolean {
  const heights = [lane, other].map(({ texts }) => texts.map(({ y }) => y));
  const [lowest, highest] = [
    Math.max(...heights.map((ys) => Math.min(...ys))),
    Math.min(...heights.map((ys) => Math.max(...ys))),
  ];
  const [borders, others] = [lane, other].map(({ x1, x2 }) =>
    frames
      .filter((frame) => frame.x1 < x2 && frame.x2 > x1)
      .flatMap(({ y1, y2 }) => [y1, y2])
      .filter((y) => y > lowest && y < highest),
  );
  return borders.some((y) => others.some((beside) => isSame(beside, y)));
}

/** `undefined` where nothing stands beside the lines, or what does may belong to them. */
export function findOwnColumn({ texts, frames, page }: Surroundings, lines: readonly OldLine[]): OwnColumn | undefined {
  const [{ y: top, size }, { y: bottom }] = [lines[0], lines[lines.length - 1]];
  const sidebars = frames.filter(
    ({ x1, x2, y1, y2 }) =>
      y2 - y1 > SIDEBAR * (page.y2 - page.y1) && x2 - x1 > PROSE * size * 0.5 && y1 < bottom && y2 > top,
  );
  const edges = sidebars.flatMap(({ x1, x2 }) => [x1, x2]);
  const edgeBetween = (a: Lane, b: Lane) => {
    const [left, right] = a.x1 < b.x1 ? [a, b] : [b, a];
    return edges.find((edge) => edge > left.x2 - 1 && edge < right.x1 + 1);
  };
  const areApart = (a: Lane, b: Lane) => edgeBetween(a, b) !== undefined || (isProse(a, size) && isProse(b, size));

  const own: Lane = { x1: Infinity, x2: -Infinity, texts: [] };
  const widen = (lane: Lane, { x1, x2 }: Pick<Box, 'x1' | 'x2'>, added: Lane['texts']) => {
    lane.x1 = Math.min(lane.x1, x1);
    lane.x2 = Math.max(lane.x2, x2);
    lane.texts.push(...added);
  };
  for (const { left: x1, right: x2, y, anchor } of lines) widen(own, { x1, x2 }, [{ x1, x2, y, text: anchor.text }]);
  let lanes = [own];
  /** False where the text runs across columns that are apart: theirs end there. */
  const place = (text: Stretch): boolean => {
    const touched = lanes.filter(({ x1, x2 }) => text.x1 < x2 + GUTTER * size && text.x2 > x1 - GUTTER * size);
    if (touched.some((lane, index) => touched.slice(index + 1).some((other) => areApart(lane, other)))) return false;
    const [first, ...others] = touched;
    if (!first) lanes.push({ x1: text.x1, x2: text.x2, texts: [text] });
    else {
      widen(first, text, [text]);
      for (const other of others) widen(first, other, other.texts);
      lanes = lanes.filter((lane) => !others.includes(lane));
    }
    return true;
  };
  const isBelow = ({ y }: Stretch) => y < top + 0.5 * size;
  texts
    .filter(isBelow)
    .sort((a, b) => b.y - a.y)
    .every(place);
  const seen = [...lanes];
  texts
    .filter((text) => !isBelow(text))
    .sort((a, b) => a.y - b.y)
    .every(place);

  const beside = lanes.filter((lane) => lane !== own && seen.includes(lane));
  if (beside.length === 0) return undefined;
  const foot = page.y1 + FOOT * (page.y2 - page.y1);
  const isBound = (lane: Lane) =>
    !areApart(own, lane) ||
    areAligned(own, lane, bottom - 0.5 * size, foot) ||
    (edgeBetween(own, lane) === undefined && shareBorders(own, lane, frames));
  if (beside.some(isBound)) return undefined;
  const before = beside.filter(({ x1 }) => x1 < own.x1).sort((a, b) => b.x2 - a.x2)[0];
  const behind = beside.filter(({ x1 }) => x1 > own.x1).sort((a, b) => a.x1 - b.x1)[0];
  return {
    x1: before ? (edgeBetween(before, own) ?? (before.x2 + own.x1) / 2) : -Infinity,
    x2: behind ? (edgeBetween(own, behind) ?? (own.x2 + behind.x1) / 2) : Infinity,
    endBeside: Math.min(...beside.flatMap((lane) => lane.texts.map(({ y }) => y))),
  };
}

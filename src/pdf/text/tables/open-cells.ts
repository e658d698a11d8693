/** Many styles of office programs draw lines between the cells of some rows only. The others have the same columns. */

import type { TextRun } from '../../content/text-runs.ts';
import type { PageTextItem } from '../page-text-items.ts';
import type { RuledTable } from './ruled-tables.ts';

/** In text sizes; the words of one text stand nearer. */
const ROOM_BETWEEN_CELLS = 0.5;

interface PlacedText {
  left: number;
  right: number;
  baseline: number;
  size: number;
  isNumber: boolean;
}

function textOf({ str, transform: [a, b, , d, x, y], width }: PageTextItem): PlacedText | undefined {
  const isUpright = a > 0 && Math.abs(b) < 0.001;
  const isNumber = /^\P{L}*\d\P{L}*$/u.test(str);
  return isUpright && str.trim() ? { left: x, right: x + width, baseline: y, size: d, isNumber } : undefined;
}

/** Whether a place keeps texts beside each other apart, and no text runs across it. */
function partsTexts(x: number, texts: readonly PlacedText[]): boolean {
  const [left, right] = [true, false].map((isLeft) =>
    texts.filter((text) => (isLeft ? text.right < x + 1 : text.left > x - 1)),
  );
  if (left.length + right.length < texts.length) return false;
  const gaps = left.flatMap((text) =>
    right
      .filter(({ baseline }) => Math.abs(baseline - text.baseline) < 0.2 * text.size)
      .map((next) => (next.left - text.right) / text.size),
  );
  return gaps.every((gap) => gap > ROOM_BETWEEN_CELLS);
}

/** Whether numbers below each other have a text beside each: rows without a line between them, and not lines of a cell. */
function holdRows(texts: readonly PlacedText[], parts: readonly { x1: number; x2: number }[]): boolean {
  const partOf = ({ left, right }: PlacedText) =>
    parts.findIndex(({ x1, x2 }) => (left + right) / 2 > x1 && (left + right) / 2 < x2);
  const isBeside = (one: PlacedText, other: PlacedText) =>
    Math.abs(one.baseline - other.baseline) < 0.2 * one.size && partOf(one) !== partOf(other);
  const numbers = texts.filter((text) => text.isNumber && texts.some((other) => isBeside(text, other)));
  return numbers.some((one) =>
    numbers.some((other) => partOf(one) === partOf(other) && one.baseline - other.baseline > 0.8 * one.size),
  );
}

type WrittenText = Pick<TextRun, 'origin' | 'end' | 'userSize'>;

/** Whether a text was written in one go over several of the cells. */
function reachesOver(
  { origin: [left, y], end: [right], userSize }: WrittenText,
  placed: RuledTable['placed'],
): boolean {
  const isUnder = ({ x1, y1, x2, y2 }: RuledTable['placed'][number]) =>
    y > y1 && y < y2 && Math.min(right, x2) - Math.max(left, x1) > userSize;
  return placed.filter(isUnder).length > 1;
}

/**
 * The table with its wide cells parted where other rows have a line and their own texts stand on both sides of it.
 * `written` are texts that have to stay whole.
 */
export function partOpenCells(
  table: RuledTable,
  items: readonly PageTextItem[],
  written: readonly WrittenText[] = [],
): RuledTable {
  if (!table.placed.some(({ cols }) => cols > 1)) return table;
  const texts = items.flatMap((item) => textOf(item) ?? []);
  let hasRowsInside = false;
  const placed = table.placed.flatMap((cell) => {
    const own = texts.filter(({ left, right, baseline, size }) => {
      const [x, y] = [(left + right) / 2, baseline + 0.3 * size];
      return x > cell.x1 && x < cell.x2 && y > cell.y1 && y < cell.y2;
    });
    const inner = table.columns.slice(cell.col + 1, cell.col + cell.cols).map(([left]) => left);
    const edges = inner.filter((x) => partsTexts(x, own));
    const parts = [cell.x1, ...edges].map((x1, index) => {
      const x2 = edges[index] ?? cell.x2;
      const col = index === 0 ? cell.col : cell.col + 1 + inner.indexOf(x1);
      const end = index < edges.length ? cell.col + 1 + inner.indexOf(x2) : cell.col + cell.cols;
      return { ...cell, x1, x2, col, cols: end - col };
    });
    const isFilled = ({ x1, x2 }: { x1: number; x2: number }) =>
      own.some(({ left, right }) => (left + right) / 2 > x1 && (left + right) / 2 < x2);
    if (parts.filter(isFilled).length < 2) return cell;
    hasRowsInside ||= holdRows(own, parts);
    return parts;
  });
  const isTorn = (text: WrittenText) => reachesOver(text, placed);
  return hasRowsInside || written.some(isTorn) ? table : { ...table, placed };
}

/** What is entered into a form often stands a little higher or lower than the label beside it, and makes a row with it. */

import { inRows, type PlacedLine, sharedWidth } from '../../pdf/text/reading-order.ts';

/** In text sizes. */
const LARGEST_STEP = 0.5;
/** Of the distance to the rows above and below. The lines of two paragraphs beside each other stand closer. */
const LARGEST_SHARE = 0.25;

const isBeside = (upper: readonly PlacedLine[], lower: readonly PlacedLine[]) =>
  upper.every((line) => lower.every((other) => sharedWidth(line, other) <= 0));

/** Blocks of an invoice beside each other have no label in front of each line. */
const hasLabel = (lines: readonly PlacedLine[]) =>
  lines
    .reduce((first, line) => (line.left < first.left ? line : first))
    .line.text.trim()
    .endsWith(':');

/** Lines in reading order, all from one column; those of such a row get the same height. */
export function withLabelRows(lines: readonly PlacedLine[]): PlacedLine[] {
  const rows = inRows(lines);
  const stepBelow = (index: number) =>
    rows[index] && rows[index + 1] ? rows[index][0].baseline - rows[index + 1][0].baseline : Number.POSITIVE_INFINITY;
  const heights = new Map<PlacedLine, number>();
  for (const [index, upper] of rows.entries()) {
    const lower = rows[index + 1] ?? [];
    const step = stepBelow(index);
    const size = Math.min(...[...upper, ...lower].map(({ line }) => line.size));
    const room = Math.min(stepBelow(index - 1), stepBelow(index + 1));
    if (step > LARGEST_STEP * size || step > LARGEST_SHARE * room || !isBeside(upper, lower)) continue;
    if (!hasLabel([...upper, ...lower])) continue;
    for (const line of lower) heights.set(line, upper[0].baseline);
  }
  if (heights.size === 0) return [...lines];
  return inRows(lines.map((line) => ({ ...line, baseline: heights.get(line) ?? line.baseline }))).flat();
}

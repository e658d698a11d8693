/** What is entered into a form often stands a little higher or lower than the label beside it, and makes a row with it. */

import { inRows, type PlacedLine, sharedWidth } from '../../pdf/text/placed-lines.ts';

/** In text sizes. */
const LARGEST_STEP = 0.5;
/** Of the distance to the rows above and below. The lines of two paragraphs beside each other stand closer. */
const LARGEST_SHARE = 0.25;
/** A form has more labels without a colon than this that stand below each other, and so do their entries. */
const FEWEST_ALIKE = 3;
/** In text sizes, from the rows above and below: the lines of an address stand closer. */
const LEAST_ROOM = 1.75;

const isBeside = (upper: readonly PlacedLine[], lower: readonly PlacedLine[]) =>
  upper.every((line) => lower.every((other) => sharedWidth(line, other) <= 0));

/** Blocks of an invoice beside each other have no label in front of each line. */
const hasLabel = (lines: readonly PlacedLine[]) =>
  lines
    .reduce((first, line) => (line.left < first.left ? line : first))
    .line.text.trim()
    .endsWith(':');

interface LabelRow {
  lines: readonly PlacedLine[];
  baseline: number;
  /** From the higher text down to the lower one; 0 where they stand level. */
  step: number;
  isApart: boolean;
}

const areAlike = (one: LabelRow, other: LabelRow) => {
  const [starts, others] = [one, other].map(({ lines }) => lines.map(({ left }) => left).sort((a, b) => a - b));
  return (
    (other.step === 0 || Math.abs(one.step - other.step) < 0.5) &&
    starts.length === others.length &&
    starts.every((start, index) => Math.abs(start - others[index]) < 1)
  );
};

/** Lines in reading order, all from one column; those of such a row get the same height. */
export function withLabelRows(lines: readonly PlacedLine[]): PlacedLine[] {
  const rows = inRows(lines);
  const stepBelow = (index: number) =>
    rows[index] && rows[index + 1] ? rows[index][0].baseline - rows[index + 1][0].baseline : Number.POSITIVE_INFINITY;
  const found = rows.flatMap((upper, index): LabelRow[] => {
    const lower = rows[index + 1] ?? [];
    const step = stepBelow(index);
    const size = Math.min(...[...upper, ...lower].map(({ line }) => line.size));
    const room = Math.min(stepBelow(index - 1), stepBelow(index + 1));
    if (step > LARGEST_STEP * size || step > LARGEST_SHARE * room || !isBeside(upper, lower)) return [];
    return [{ lines: [...upper, ...lower], baseline: upper[0].baseline, step, isApart: room > LEAST_ROOM * size }];
  });
  const level = rows
    .filter(({ length }) => length > 1)
    .map((own) => ({ lines: own, baseline: 0, step: 0, isApart: true }));
  const countAlike = (row: LabelRow) => [...found, ...level].filter((other) => areAlike(row, other)).length;
  const labelled = found.filter((row) => hasLabel(row.lines) || (row.isApart && countAlike(row) >= FEWEST_ALIKE));
  if (labelled.length === 0) return [...lines];
  const heights = new Map(labelled.flatMap((row) => row.lines.map((line) => [line, row.baseline])));
  return inRows(lines.map((line) => ({ ...line, baseline: heights.get(line) ?? line.baseline }))).flat();
}

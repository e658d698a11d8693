/**
 * The cells of one row that stand a little above or below each other, as where names hang from the top of their cells
 * and numbers stand at the foot: they get one baseline.
 */

import { inRows, type PlacedLine, sharedWidth } from '../../../../pdf/text/placed-lines.ts';

/** In text sizes. Nearer lines are one row already. */
const LARGEST_OFFSET = 0.65;
/** How much further the next rows stand; what is halfway between two lines belongs to both. */
const FARTHER_NEIGHBOURS = 1.4;
const FEWEST_CELLS = 3;
/** Of the lines of one text, in text sizes. */
const WIDEST_PITCH = 1.4;

const sizeOf = (row: readonly PlacedLine[]) => Math.max(...row.map(({ line }) => line.size));

/** Numbers, and what stands for one: "n/a", "(X)". */
const holdsValues = (row: readonly PlacedLine[]) => row.every(({ line }) => !/\p{L}{3}/u.test(line.text));

/** Text in columns of the page also stands beside other text. */
const holdsCells = (row: readonly PlacedLine[]) => row.length >= FEWEST_CELLS || holdsValues(row);

/** A name by itself, or its values. Both together are a whole row of one of two tables beside each other. */
function isPart(row: readonly PlacedLine[]): boolean {
  // Dots lead from a name to its values.
  const texts = row.filter(({ line }) => /[\p{L}\d]/u.test(line.text));
  return texts.length === 1 || holdsValues(texts);
}

/** Whether texts go on above or below, as those of cells with several lines and of columns of the page do. */
const haveFurtherLines = (row: readonly PlacedLine[], lines: readonly PlacedLine[]) =>
  row.some((line) =>
    lines.some(
      (other) =>
        other !== line &&
        Math.abs(other.baseline - line.baseline) < WIDEST_PITCH * line.line.size &&
        sharedWidth(other, line) > 0,
    ),
  );

export function inLevelRows(lines: readonly PlacedLine[]): PlacedLine[] {
  const rows = inRows(lines);
  const step = (index: number) =>
    rows[index] && rows[index + 1] ? rows[index][0].baseline - rows[index + 1][0].baseline : Number.POSITIVE_INFINITY;
  const baselines = new Map<PlacedLine, number>();
  for (const [index, lower] of rows.entries()) {
    const upper = rows[index - 1];
    const offset = step(index - 1);
    if (!upper || offset > LARGEST_OFFSET * Math.min(sizeOf(upper), sizeOf(lower))) continue;
    if (Math.min(step(index - 2), step(index)) < FARTHER_NEIGHBOURS * offset) continue;
    const [fewer, more] = upper.length < lower.length ? [upper, lower] : [lower, upper];
    const isBeside = fewer.every((line) => more.every((other) => sharedWidth(line, other) < 0));
    if (!isBeside || !isPart(fewer) || !(holdsCells(upper) || holdsCells(lower))) continue;
    const near = rows.slice(Math.max(0, index - 4), index + 4).flat();
    if (!haveFurtherLines(fewer, near)) for (const line of fewer) baselines.set(line, more[0].baseline);
  }
  return lines.map((line) => ({ ...line, baseline: baselines.get(line) ?? line.baseline }));
}

/** What was entered into a form is read right after its label: the room between them is no gap between columns. */

import { inRows, type PlacedLine } from '../../pdf/text/placed-lines.ts';
import type { Stretch } from '../../pdf/text/reading-order.ts';

/** Lines across the room before each answer. They hold nothing. */
export function bridgesToAnswers(
  lines: readonly PlacedLine[],
  isAnswer: (line: PlacedLine) => boolean,
): readonly PlacedLine[] {
  if (!lines.some(isAnswer)) return [];
  return inRows(lines).flatMap((row) =>
    row.flatMap((placed, index) => {
      const label = row[index - 1];
      if (!label || !isAnswer(placed) || placed.left <= label.right) return [];
      const line = { ...placed.line, text: '', width: placed.left - label.right, items: [] };
      return { line, left: label.right, right: placed.left, baseline: placed.baseline };
    }),
  );
}

export const withoutBridges = (stretches: readonly Stretch[], bridges: readonly PlacedLine[]): Stretch[] =>
  bridges.length === 0
    ? [...stretches]
    : stretches.map((stretch) => ({ ...stretch, lines: stretch.lines.filter((line) => !bridges.includes(line)) }));

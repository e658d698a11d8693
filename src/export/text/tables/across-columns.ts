/** Tables that run across all columns of a page, as in a journal, between lines of their own width. */

import { inRows, type PlacedLine } from '../../../pdf/text/placed-lines.ts';
import type { Stretch } from '../../../pdf/text/reading-order.ts';
import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import { CAPTION } from './caption.ts';
import { FEWEST_NAMES, framesOf, TALLEST_ROW } from './frames.ts';

/** Above the names of the columns, below them, and at the end. */
const FEWEST_LINES = 3;
const MOST_LINES_OF_TITLE = 4;

/** The columns above the table, the table with its title, and the columns below it; each is read before the next. */
function partAt(columns: readonly Stretch[], isInside: (line: PlacedLine) => boolean): Stretch[] {
  const table = columns.flatMap(({ lines }) => lines.filter(isInside));
  const top = Math.max(...table.map(({ baseline }) => baseline));
  const above = columns.map(({ lines }) => lines.filter((line) => !isInside(line) && line.baseline > top));
  const below = columns.map(({ lines }) => lines.filter((line) => !isInside(line) && line.baseline < top));
  const title = above.flatMap((lines) => {
    const first = lines.findLastIndex(({ line }) => CAPTION.test(line.text.trim()));
    return first < 0 || lines.length - first > MOST_LINES_OF_TITLE ? [] : lines.slice(first);
  });
  const partsOf = (all: readonly (readonly PlacedLine[])[]) =>
    columns
      .map((column, index) => ({ ...column, lines: all[index].filter((line) => !title.includes(line)) }))
      .filter(({ lines }) => lines.length > 0);
  return [
    ...partsOf(above),
    { ...columns[0], isColumn: false, lines: inRows([...title, ...table]).flat() },
    ...partsOf(below),
  ];
}

/**
 * Takes such tables out of the columns of text that they part. Lines above and below the text of a page can be as long as
 * theirs: the first one stands above the names of several columns. `isProse` tells running text.
 */
export function partAtTables(
  read: readonly Stretch[],
  rulings: Barriers | undefined,
  isProse: (lines: readonly PlacedLine[]) => boolean,
): Stretch[] {
  let stretches = [...read];
  for (const { from, to, lines: heights } of framesOf(rulings, FEWEST_LINES)) {
    const isBetween = (line: PlacedLine, upper: number, lower: number) =>
      line.left > from - 2 && line.right < to + 2 && line.baseline < upper && line.baseline > lower;
    const beginsTable = (top: number, index: number) => {
      const below = heights[index + 1];
      const names = stretches.flatMap(({ lines }) => lines.filter((line) => isBetween(line, top, below)));
      return (
        names.length >= FEWEST_NAMES &&
        top - below < TALLEST_ROW * names[0].line.size &&
        Math.max(...inRows(names).map(({ length }) => length)) >= FEWEST_NAMES
      );
    };
    const start = heights.slice(0, 1 - FEWEST_LINES).findIndex(beginsTable);
    if (start < 0) continue;
    for (let end = heights.length - 1; end >= start + FEWEST_LINES - 1; end--) {
      const isInside = (line: PlacedLine) => isBetween(line, heights[start], heights[end]);
      const columns = stretches.filter(({ lines }) => lines.some(isInside));
      const first = stretches.indexOf(columns[0]);
      const areColumns = columns.every((column, index) => column.isColumn && stretches[first + index] === column);
      if (columns.length < 2 || !areColumns || !columns.some(({ lines }) => isProse(lines))) break;
      if (columns.some(({ lines }) => isProse(lines.filter(isInside)))) continue;
      stretches = [
        ...stretches.slice(0, first),
        ...partAt(columns, isInside),
        ...stretches.slice(first + columns.length),
      ];
      break;
    }
  }
  return stretches;
}

/** The last row of a table of texts, whose long cells were read as columns of the page. */

import { inRows, type PlacedLine } from '../../../pdf/text/placed-lines.ts';
import type { Stretch } from '../../../pdf/text/reading-order.ts';
import { WIDEST_PITCH } from './rows/table-rows.ts';

const MOST_LINES_OF_CELL = 12;

/** Whether a column goes on right below one of the texts of a row. */
const goesOnBelow = ([line]: readonly PlacedLine[], row: readonly PlacedLine[]) =>
  row.some(
    ({ left, baseline }) => Math.abs(left - line.left) < 1 && baseline - line.baseline < WIDEST_PITCH * line.line.size,
  );

/**
 * Puts columns back into the row above them, where all go on below its texts and it has another one beside these, as its
 * name: running text doesn't begin in such a row.
 */
export function joinLastRows(stretches: readonly Stretch[]): Stretch[] {
  const joined: Stretch[] = [];
  for (let index = 0; index < stretches.length; index++) {
    const above = stretches[index];
    const end = stretches.findIndex(({ isColumn }, at) => at > index && !isColumn);
    const columns = stretches.slice(index + 1, end < 0 ? undefined : end);
    const row = inRows(above.lines).at(-1)!;
    const isRest =
      !above.isColumn &&
      columns.length > 1 &&
      row.length > columns.length &&
      columns.every(({ lines }) => lines.length < MOST_LINES_OF_CELL && goesOnBelow(lines, row));
    joined.push(isRest ? { ...above, lines: inRows([above, ...columns].flatMap(({ lines }) => lines)).flat() } : above);
    if (isRest) index += columns.length;
  }
  return joined;
}

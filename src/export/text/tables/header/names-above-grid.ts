/** The names of columns that stand above the lines around the cells of their table. */

import type { PageTextItem } from '../../../../pdf/text/page-text-items.ts';
import type { RuledTable } from '../../../../pdf/text/tables/ruled-tables.ts';
import { groupTextLines } from '../../../../pdf/text/text-lines.ts';
import { isNumber } from './names-or-values.ts';

/** In text sizes. */
const WIDEST_PITCH = 1.5;
const MOST_LINES = 3;
const FEWEST_COLUMNS = 3;

/** By column, each with its lines from top to bottom; `undefined` where the texts above are something else. */
export function namesAboveGrid<Item extends PageTextItem>(
  { columns, rows }: RuledTable,
  items: readonly Item[],
): { items: Item[]; lines: string[][] } | undefined {
  // Gives -1 for a text that reaches a unit or more over a side of its column, so a title across
  // several columns belongs to none.
  const columnOf = ({ transform: [, , , , x], width }: PageTextItem) =>
    columns.findIndex(([left, right]) => x > left - 1 && x + width < right + 1);
  const isAbove = ({ str, transform: [, b, , , , y] }: PageTextItem) =>
    str.trim() && Math.abs(b) < 0.01 && y > rows[0].y - 1;
  const above = items.filter(isAbove).sort((a, b) => a.transform[5] - b.transform[5]);
  const found: Item[] = [];
  let [bottom, count] = [rows[0].y, 0];
  while (above.length > 0 && count < MOST_LINES) {
    const [{ transform }] = above;
    const [size, baseline] = [Math.hypot(transform[2], transform[3]), transform[5]];
    // The nearest line comes first: at size 10 and baseline 700, texts up to 702 belong to it, and
    // -1 means that the rest is one line.
    const end = above.findIndex((item) => item.transform[5] > baseline + 0.2 * size);
    const line = above.splice(0, end < 0 ? above.length : end);
    // The first gap is measured from the grid itself: at size 10, a line more than 15 above it
    // ends the search, as does one text outside the columns. Lines found before stay.
    if (baseline - bottom > WIDEST_PITCH * size || line.some((item) => columnOf(item) < 0)) break;
    found.push(...line);
    [bottom, count] = [baseline, count + 1];
  }
  const lines = columns.map((_, column) =>
    groupTextLines(found.filter((item) => columnOf(item) === column))
      .sort((a, b) => b.origin[1] - a.origin[1])
      .map(({ text }) => text.trim()),
  );
  // The first column may go without a name, but an empty or numeric first line in another one
  // rejects the whole.
  const areNames = lines.slice(1).every(([text]) => text && !isNumber({ text }));
  return columns.length >= FEWEST_COLUMNS && areNames ? { items: found, lines } : undefined;
}

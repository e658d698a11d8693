/** The sums that stand below the lines around the cells of their table, as sheets have them. */

import type { PageTextItem } from '../../../../pdf/text/page-text-items.ts';
import type { RuledTable } from '../../../../pdf/text/tables/ruled-tables.ts';
import { groupTextLines } from '../../../../pdf/text/text-lines.ts';
import { isNumeric } from '../cells/numeric-text.ts';

/** In text sizes: with an empty row between. */
const WIDEST_PITCH = 3;
const MOST_ROWS = 4;
/** In words; a longer text is a sentence. */
const LONGEST_NAME = 4;

/**
 * By row and column. Each sum begins or ends where numbers of its column do, and has at most a name beside it; another line below
 * the table ends them.
 */
export function totalsBelowGrid<Item extends PageTextItem>(
  { columns, placed }: RuledTable,
  inGrid: readonly PageTextItem[],
  items: readonly Item[],
): { items: Item[]; rows: string[][] } {
  const endOf = ({ transform: [, , , , x], width }: PageTextItem) => x + width;
  const columnOf = ({ transform: [, , , , x], width }: PageTextItem) =>
    columns.findIndex(([left, right]) => x > left - 1 && x + width < right + 1);
  const numbers = inGrid.filter(({ str }) => isNumeric(str.trim()));
  const areAligned = (a: PageTextItem, b: PageTextItem) =>
    Math.abs(endOf(a) - endOf(b)) < 1 || Math.abs(a.transform[4] - b.transform[4]) < 1;
  const isBelowNumbers = (item: PageTextItem) =>
    numbers.some((number) => columnOf(number) === columnOf(item) && areAligned(number, item));
  let bottom = Math.min(...placed.map(({ y1 }) => y1));
  const below = items
    .filter(({ str, transform: [, b, , , , y] }) => str.trim() && Math.abs(b) < 0.01 && y < bottom)
    .sort((a, b) => b.transform[5] - a.transform[5]);
  const found: { items: Item[]; rows: string[][] } = { items: [], rows: [] };
  while (below.length > 0 && found.rows.length < MOST_ROWS) {
    const [{ transform }] = below;
    const [size, baseline] = [Math.hypot(transform[2], transform[3]), transform[5]];
    const end = below.findIndex((item) => item.transform[5] < baseline - 0.2 * size);
    const line = below.splice(0, end < 0 ? below.length : end);
    const cells = columns.map((_, column) =>
      groupTextLines(line.filter((item) => columnOf(item) === column))
        .map(({ text }) => text.trim())
        .join(' '),
    );
    const filled = cells.filter(Boolean);
    const sums = line.filter((item) => isNumeric(item.str.trim()));
    const isTotal =
      bottom - baseline < WIDEST_PITCH * size &&
      line.every((item) => columnOf(item) >= 0) &&
      sums.length > 0 &&
      sums.every(isBelowNumbers) &&
      filled.filter((text) => !isNumeric(text)).length < 2 &&
      filled.every((text) => text.split(' ').length <= LONGEST_NAME);
    if (!isTotal) break;
    found.items.push(...line);
    found.rows.push(cells);
    bottom = baseline;
  }
  return found;
}

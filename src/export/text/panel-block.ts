/** The rows of a coloured area beside the text, which are read as a whole. */

import { type Panel, standInLines } from '../../pdf/text/panels.ts';
import { placeLine } from '../../pdf/text/placed-lines.ts';
import { readingOrder } from '../../pdf/text/reading-order.ts';
import { groupTextLines } from '../../pdf/text/text-lines.ts';
import { type RowSource, rowsOf } from './flow-rows.ts';
import type { PlacedBlock } from './tables/grid-tables.ts';

export function panelBlock({ area, items }: Panel, source: RowSource): PlacedBlock {
  // Items are matched by identity, so `source` must still hold the very objects that the panel was
  // found with; copies would be missed, and without any item `lines[0]` fails.
  const own = source.items.filter((item) => items.has(item));
  const lines = groupTextLines(own).map((line) => placeLine(line));
  // `rowsOf` gets only the area's own items, so that the text beside it can't get into its rows.
  const rows = readingOrder(lines).flatMap((stretch) => rowsOf(stretch.lines, { ...source, items: own }));
  return { parts: rows, lines: standInLines(area, lines[0].line.size) };
}

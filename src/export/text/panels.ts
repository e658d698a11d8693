/** A coloured area beside the text, as the side column of a curriculum vitae: what stands on it is read as a whole. */

import type { Box } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { inRows, type PlacedLine, placeLine } from '../../pdf/text/placed-lines.ts';
import { readingOrder } from '../../pdf/text/reading-order.ts';
import { groupTextLines } from '../../pdf/text/text-lines.ts';
import { type RowSource, rowsOf } from './flow-rows.ts';
import { type PlacedBlock, standInLines } from './tables/grid-tables.ts';

/**
 * Needed on both sides, in the area and beside it.
 */
const FEWEST_ROWS = 5;
/** The rows of a table have their texts on one height, also where one of its columns is coloured. */
const LARGEST_LEVEL_SHARE = 0.7;
/** In text sizes. */
const LEVEL = 0.1;

interface Panel {
  area: Box;
  items: ReadonlySet<PageTextItem>;
}

const placed = (items: readonly PageTextItem[]): PlacedLine[][] =>
  inRows(groupTextLines(items).map((line) => placeLine(line)));

/**
 * An area becomes a panel if its texts fit into it, enough rows stand on either side, and few of
 * its rows are level with one beside it. Of areas that share texts, the first that passes wins.
 */
export function findPanels(shapes: readonly Box[], texts: readonly PageTextItem[]): Panel[] {
  const panels: Panel[] = [];
  for (const area of shapes) {
    const isBesideHeight = ({ transform }: PageTextItem) => transform[5] > area.y1 && transform[5] < area.y2;
    const beside = texts.filter(isBesideHeight);
    const isOn = ({ transform: [, , , , x], width }: PageTextItem) => x > area.x1 - 1 && x + width < area.x2 + 1;
    const isOff = ({ transform: [, , , , x], width }: PageTextItem) => x > area.x2 - 1 || x + width < area.x1 + 1;
    const own = beside.filter(isOn);
    const others = beside.filter(isOff);
    // A text that crosses an edge of the area is neither on nor off it, so the sum falls short and
    // the area is dropped.
    if (own.length + others.length < beside.length || panels.some(({ items }) => own.some((item) => items.has(item)))) {
      continue;
    }
    const [inner, outer] = [own, others].map(placed);
    // Compares the first text of each row only. At size 10, baselines less than 1 apart are level.
    const isLevel = ([{ baseline, line }]: PlacedLine[]) =>
      outer.some(([other]) => Math.abs(other.baseline - baseline) < LEVEL * line.size);
    // With seven rows in the area, four level ones still make a panel (4 < 4.9), five don't.
    const isApart = inner.filter(isLevel).length < LARGEST_LEVEL_SHARE * inner.length;
    if (Math.min(inner.length, outer.length) >= FEWEST_ROWS && isApart) panels.push({ area, items: new Set(own) });
  }
  return panels;
}

export function panelBlock({ area, items }: Panel, source: RowSource): PlacedBlock {
  const own = source.items.filter((item) => items.has(item));
  const lines = groupTextLines(own).map((line) => placeLine(line));
  // The order of reading is found within the area alone; `lines` then stands for the whole area
  // among the other blocks of the page.
  const rows = readingOrder(lines).flatMap((stretch) => rowsOf(stretch.lines, { ...source, items: own }));
  return { parts: rows, lines: standInLines(area, lines[0].line.size) };
}

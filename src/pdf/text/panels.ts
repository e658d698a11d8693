/** A coloured area beside the text, as the side column of a curriculum vitae: what stands on it is read as a whole. */

import type { Box } from '../geometry/rect.ts';
import type { PageTextItem } from './page-text-items.ts';
import { inRows, type PlacedLine, placeLine } from './placed-lines.ts';
import { groupTextLines, type TextLine } from './text-lines.ts';

const FEWEST_ROWS = 5;
/** The rows of a table have their texts on one height, also where one of its columns is coloured. */
const LARGEST_LEVEL_SHARE = 0.7;
/** In text sizes. */
const LEVEL = 0.1;

export interface Panel {
  area: Box;
  items: ReadonlySet<PageTextItem>;
}

const placed = (items: readonly PageTextItem[]): PlacedLine[][] =>
  inRows(groupTextLines(items).map((line) => placeLine(line)));

export function findPanels(shapes: readonly Box[], texts: readonly PageTextItem[]): Panel[] {
  const panels: Panel[] = [];
  for (const area of shapes) {
    const isBesideHeight = ({ transform }: PageTextItem) => transform[5] > area.y1 && transform[5] < area.y2;
    const beside = texts.filter(isBesideHeight);
    const isOn = ({ transform: [, , , , x], width }: PageTextItem) => x > area.x1 - 1 && x + width < area.x2 + 1;
    const isOff = ({ transform: [, , , , x], width }: PageTextItem) => x > area.x2 - 1 || x + width < area.x1 + 1;
    const own = beside.filter(isOn);
    const others = beside.filter(isOff);
    if (own.length + others.length < beside.length || panels.some(({ items }) => own.some((item) => items.has(item)))) {
      continue;
    }
    const [inner, outer] = [own, others].map(placed);
    const isLevel = ([{ baseline, line }]: PlacedLine[]) =>
      outer.some(([other]) => Math.abs(other.baseline - baseline) < LEVEL * line.size);
    const isApart = inner.filter(isLevel).length < LARGEST_LEVEL_SHARE * inner.length;
    if (Math.min(inner.length, outer.length) >= FEWEST_ROWS && isApart) panels.push({ area, items: new Set(own) });
  }
  return panels;
}

/** Lines across an area, full of words, so that they are read as running text. */
export function standInLines({ x1, y1, x2, y2 }: Box, size: number): PlacedLine[] {
  const count = Math.max(1, Math.floor((y2 - y1) / (1.2 * size)));
  return Array.from({ length: count }, (_, index) => {
    const line: TextLine = {
      text: 'ab '.repeat(12),
      origin: [x1, y2 - (index + 1) * 1.2 * size],
      dir: [1, 0],
      width: x2 - x1,
      size,
      items: [],
      fontName: '',
    };
    return placeLine(line);
  });
}

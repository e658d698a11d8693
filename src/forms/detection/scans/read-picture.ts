/** What the search for places to write on needs of a page, from its picture: lines, tick boxes and where words stand. */

import type { Box } from '../../../pdf/geometry/rect.ts';
import type { GrayImage } from '../../../pdf/raster/gray-page.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { rulingsOf, type Segment, type ShapeBox } from '../../../pdf/text/rulings.ts';
import { gridCells } from '../../../pdf/text/table-cells.ts';
import { type FormPage, MOST_CELLS } from '../form-page.ts';
import { overlapArea, UNREAD, type WordBox, wordBoxes } from '../word-boxes.ts';
import { inkOf } from './scan-ink.ts';
import { findScanLines, withoutLines } from './scan-lines.ts';
import { findPrint, findTicks, withoutBoxes } from './scan-print.ts';

/** What the picture shows, in points from its lower left corner. `scale` is pixels per point. */
export function readPicture(image: GrayImage, scale: number, items: readonly PageTextItem[] = []): FormPage {
  const toBox = ({ x1, y1, x2, y2 }: Box): Box => ({
    x1: x1 / scale,
    y1: (image.height - y2) / scale,
    x2: x2 / scale,
    y2: (image.height - y1) / scale,
  });
  const all = inkOf(image);
  const ticks = findTicks(all, scale);
  const ink = withoutBoxes(all, ticks);
  const lines = findScanLines(ink, scale);
  const { words, dotRows } = findPrint(withoutLines(ink, lines, scale), scale);
  // A row of pixels has its middle half a pixel below its upper edge.
  const middle = (at: number) => at + 0.5;
  const segments: Segment[] = [
    ...lines.horizontal.map(({ at, from, to }) => ({ x1: from, x2: to + 1, y1: middle(at), y2: middle(at) })),
    ...lines.vertical.map(({ at, from, to }) => ({ x1: middle(at), x2: middle(at), y1: from, y2: to + 1 })),
    ...dotRows.map(({ x1, x2, y2 }) => ({ x1, x2, y1: y2, y2 })),
  ].map(toBox);
  const rulings = { ...rulingsOf({ boxes: [], segments }), width: image.width / scale, height: image.height / scale };
  const cells = gridCells(rulings);
  const tickBoxes = ticks.map(toBox);
  const isInTable = (tick: Box) => cells.some((cell) => overlapArea(cell, tick) > 0);
  const boxes: ShapeBox[] = tickBoxes.filter(isInTable).map((tick) => ({ ...tick, stroked: true, filled: false }));
  const read = wordBoxes(items);
  const print = words.flatMap((word): WordBox[] => {
    const box = toBox(word);
    if (read.some((known) => overlapArea(known, box) > 0)) return [];
    const baseline = (image.height - word.baseline) / scale;
    return [{ ...box, str: UNREAD, baseline, size: Math.max(1, box.y2 - baseline) / 0.72 }];
  });
  return {
    turn: 0,
    shapes: { boxes, segments },
    rulings,
    cells: cells.length <= MOST_CELLS ? cells : [],
    looseTicks: tickBoxes.filter((tick) => !isInTable(tick)),
    items: [...items],
    print,
    runs: [],
    rightEdge: rulings.width,
  };
}

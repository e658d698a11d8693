/** What the search for places to write on needs of a page, from its picture: lines, tick boxes and where words stand. */

import type { Box } from '../../../pdf/geometry/rect.ts';
import type { GrayImage } from '../../../pdf/raster/gray-page.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { rulingsOf, type Segment, type ShapeBox } from '../../../pdf/text/rulings.ts';
import { gridCells } from '../../../pdf/text/table-cells.ts';
import { type FormPage, MOST_CELLS } from '../form-page.ts';
import { findLetterRows } from '../letter-rows.ts';
import { boxContains, overlapArea, UNREAD, type WordBox, wordBoxes } from '../word-boxes.ts';
import { FAINT_INK_SHARE, type Ink, inkOf } from './scan-ink.ts';
import { findScanLines, type ScanLine, withoutLines } from './scan-lines.ts';
import { findPrint, findTicks, withoutBoxes } from './scan-print.ts';

/** In a table of contents, several rows of dots lead to something short. */
function leadersIn(rows: readonly Box[], words: readonly Box[], scale: number): Set<Box> {
  const leads = ({ x2, y1, y2 }: Box) =>
    words.some(
      (word) =>
        word.y1 < y2 && word.y2 > y1 && word.x1 >= x2 && word.x1 - x2 < 12 * scale && word.x2 - word.x1 < 24 * scale,
    );
  const leaders = rows.filter(leads);
  return new Set(leaders.length > 2 ? leaders : []);
}

/** Dots close to each other run into a line that is pale between them. */
function isDotted({ data, width }: Ink, { at, from, to }: ScanLine): boolean {
  let dark = 0;
  for (let x = Math.round(from); x <= to; x++) {
    const row = Math.round(at);
    if ([row - 1, row, row + 1].some((y) => data[y * width + x])) dark++;
  }
  return dark < 0.85 * (to - from);
}

/** The engine joins the recognised words of a line. */
function singleWords(item: PageTextItem): PageTextItem[] {
  const letter = item.width / item.str.length;
  return [...item.str.matchAll(/\S+/g)].map(({ index, 0: str }) => {
    const [a, b, c, d, x, y] = item.transform;
    return { ...item, str, width: str.length * letter, transform: [a, b, c, d, x + index * letter, y] };
  });
}

/** A tick box is read as a letter, too, alone or before the word behind it. */
function withoutTick(word: PageTextItem, ticks: readonly Box[]): PageTextItem[] {
  const [a, b, c, d, x, y] = word.transform;
  const letter = word.width / word.str.length;
  const tick = ticks.find((box) => boxContains(box, x + letter / 2, y + 0.3 * word.height));
  if (!tick) return [word];
  const cut = Math.max(1, Math.round((tick.x2 - x) / letter));
  const str = word.str.slice(cut);
  return str ? [{ ...word, str, width: str.length * letter, transform: [a, b, c, d, x + cut * letter, y] }] : [];
}

/** What the picture shows, in points from its lower left corner. `scale` is pixels per point. */
export function readPicture(image: GrayImage, scale: number, recognized: readonly PageTextItem[] = []): FormPage {
  const toBox = ({ x1, y1, x2, y2 }: Box): Box => ({
    x1: x1 / scale,
    y1: (image.height - y2) / scale,
    x2: x2 / scale,
    y2: (image.height - y1) / scale,
  });
  const all = inkOf(image);
  const ticks = findTicks(all, scale);
  const ink = withoutBoxes(all, ticks);
  const lines = findScanLines(withoutBoxes(inkOf(image, FAINT_INK_SHARE), ticks), scale);
  const { words, dotRows } = findPrint(withoutLines(ink, lines, scale), scale);
  // A row of pixels has its middle half a pixel below its upper edge.
  const middle = (at: number) => at + 0.5;
  const boxOf = ({ at, from, to }: ScanLine): Box => ({ x1: from, x2: to + 1, y1: middle(at), y2: middle(at) });
  const horizontal = lines.horizontal.map(boxOf);
  const dotted = horizontal.filter((_, index) => isDotted(ink, lines.horizontal[index]));
  const leaders = leadersIn([...dotted, ...dotRows], words, scale);
  const segments: Segment[] = [
    ...[...horizontal, ...dotRows].filter((row) => !leaders.has(row)).map((row) => ({ ...row, y1: row.y2 })),
    ...lines.vertical.map(({ at, from, to }) => ({ x1: middle(at), x2: middle(at), y1: from, y2: to + 1 })),
  ].map(toBox);
  const rulings = { ...rulingsOf({ boxes: [], segments }), width: image.width / scale, height: image.height / scale };
  const cells = gridCells(rulings);
  const squares = ticks.map(toBox);
  const letterBoxes = [...findLetterRows(squares).keys()];
  const tickBoxes = squares.filter((box) => !letterBoxes.includes(box));
  const isInTable = (tick: Box) => cells.some((cell) => overlapArea(cell, tick) > 0);
  const boxes: ShapeBox[] = tickBoxes.filter(isInTable).map((tick) => ({ ...tick, stroked: true, filled: false }));
  const items = recognized.flatMap(singleWords).flatMap((word) => withoutTick(word, tickBoxes));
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
    cells: cells.length <= MOST_CELLS ? [...cells, ...letterBoxes] : [],
    looseTicks: tickBoxes.filter((tick) => !isInTable(tick)),
    items,
    print,
    runs: [],
    rightEdge: rulings.width,
  };
}

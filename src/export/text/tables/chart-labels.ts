/** The texts of charts: names and values beside bars and curves, and the numbers of their axes. */

import type { Box } from '../../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { standInLines } from '../../../pdf/text/panels.ts';
import { inRows, placeLine } from '../../../pdf/text/placed-lines.ts';
import type { ChartShapes } from '../../../pdf/text/tables/charts.ts';
import type { Barriers, RulingLine } from '../../../pdf/text/tables/rulings.ts';
import { groupTextLines } from '../../../pdf/text/text-lines.ts';
import { type RowSource, rowsOf } from '../flow-rows.ts';
import { isNumeric } from './cells/numeric-text.ts';
import type { PlacedBlock } from './grid-tables.ts';

/** In text sizes. */
const LABEL_DISTANCE = 1.2;
const WIDEST_VALUE_GAP = 1.5;
/** In widths of what is drawn. */
const MOST_OVERHANG = 1.6;
const FEWEST_GRID_LINES = 3;
/** In letters. */
const LONGEST_CELL = 30;

interface PlacedText extends Box {
  item: PageTextItem;
  size: number;
}

function placeText(item: PageTextItem): PlacedText | [] {
  const [a, b, c, d, x, y] = item.transform;
  const size = Math.hypot(c, d);
  if (Math.abs(b) > 0.001 || a <= 0) return [];
  return { item, size, x1: x, x2: x + item.width, y1: y - 0.2 * size, y2: y + 0.7 * size };
}

const isNear = (a: Box, b: Box, by: number) =>
  a.x1 < b.x2 + by && b.x1 < a.x2 + by && a.y1 < b.y2 + by && b.y1 < a.y2 + by;

const sharesHeight = (text: Box, bar: Box) => {
  const middle = (text.y1 + text.y2) / 2;
  return middle > bar.y1 && middle < bar.y2;
};

/** Text on a coloured ground, or rows that go on behind a drawn bar, as where names were blacked out in a table. */
function standInTable(bars: ChartShapes, texts: readonly PlacedText[]): boolean {
  if (bars.some(({ x1 }) => Math.abs(x1 - bars[0].x1) > 1)) return false;
  const isInRow = (bar: Box) => {
    const beside = texts.filter((text) => sharesHeight(text, bar) && text.x2 > bar.x1);
    const isGround = beside.some(({ x1, x2 }) => x2 < bar.x2 + 1 && x2 - x1 > 0.7 * (bar.x2 - bar.x1));
    const [next] = beside.filter(({ x1 }) => x1 > bar.x2 - 1).sort((a, b) => a.x1 - b.x1);
    const goesOn = next && next.x1 - bar.x2 > WIDEST_VALUE_GAP * next.size && next.item.str.length < LONGEST_CELL;
    return isGround || goesOn;
  };
  return bars.filter(isInRow).length >= 0.5 * bars.length;
}

const around = (boxes: readonly Box[]): Box => ({
  x1: Math.min(...boxes.map(({ x1 }) => x1)),
  y1: Math.min(...boxes.map(({ y1 }) => y1)),
  x2: Math.max(...boxes.map(({ x2 }) => x2)),
  y2: Math.max(...boxes.map(({ y2 }) => y2)),
});

/** In text sizes; room for the small strokes of an axis. */
const AXIS_DISTANCE = 2.5;
const FEWEST_ON_AXIS = 3;

const middleOf = ({ x1, x2 }: Box) => (x1 + x2) / 2;

/** Whether texts on one line stand equally far from each other, as the names below bars do. */
function areEven(texts: readonly PlacedText[]): boolean {
  const middles = texts.map(middleOf).sort((a, b) => a - b);
  const steps = middles.slice(1).map((middle, index) => middle - middles[index]);
  return texts.length >= FEWEST_ON_AXIS && Math.max(...steps) - Math.min(...steps) < texts[0].size;
}

/** Whether numbers grow upwards in even steps, as those of an axis do and a column's hardly ever. */
function areScale(texts: readonly PlacedText[]): boolean {
  const numbers = texts.toSorted((a, b) => a.y1 - b.y1).map(({ item }) => Number(item.str.replace(/[\s.,%]/g, '')));
  const steps = numbers.slice(1).map((number, index) => number - numbers[index]);
  return texts.length >= FEWEST_ON_AXIS && steps.every((step) => step > 0 && step === steps[0]);
}

/** The names below what is drawn, and the numbers on its left, which can go on above the highest bar. */
function findAxes(area: Box, texts: readonly PlacedText[]): PlacedText[] {
  const isBelow = ({ x1, x2, y2, size }: PlacedText) =>
    x1 > area.x1 - size && x2 < area.x2 + size && y2 < area.y1 && area.y1 - y2 < AXIS_DISTANCE * size;
  const isOnLeft = ({ x2, y1, y2, size }: PlacedText) =>
    y1 > area.y1 - size && y2 < 2 * area.y2 - area.y1 && x2 < area.x1 && area.x1 - x2 < AXIS_DISTANCE * size;
  const below = texts.filter(isBelow);
  const beside = texts.filter((text) => isNumeric(text.item.str.trim()) && isOnLeft(text));
  const isAligned = (a: Box, b: Box) => Math.min(Math.abs(a.x1 - b.x1), Math.abs(a.x2 - b.x2)) < 1;
  return [
    ...below.filter(({ y1 }) => areEven(below.filter((other) => Math.abs(other.y1 - y1) < 1))),
    ...beside.filter((text) => areScale(beside.filter((other) => isAligned(other, text)))),
  ];
}

/** The labels of each chart of a page. */
function findLabels({ rulings, items }: RowSource): PageTextItem[][] {
  const charts = rulings?.charts ?? [];
  if (charts.length === 0) return [];
  const texts = items.flatMap(placeText);
  const areas: Box[] = [];
  for (const shapes of charts) {
    if (shapes.length > 1 && standInTable(shapes, texts)) continue;
    const own = withGrid(around(shapes), rulings);
    const touched = areas.filter((area) => isNear(area, own, 0));
    for (const area of touched) areas.splice(areas.indexOf(area), 1);
    areas.push(around([own, ...touched]));
  }
  const taken = new Set<PlacedText>();
  return areas.map((area) => {
    const axes = findAxes(area, texts);
    const isLabel = (text: PlacedText) => axes.includes(text) || isNear(text, area, LABEL_DISTANCE * text.size);
    const labels = texts.filter((text) => !taken.has(text) && isLabel(text));
    // The numbers of an axis also stand above the highest bar.
    const isOnAxis = (text: PlacedText) =>
      isNumeric(text.item.str.trim()) &&
      labels.filter(
        (label) =>
          isNumeric(label.item.str.trim()) && (Math.abs(label.x2 - text.x2) < 1 || Math.abs(label.y1 - text.y1) < 1),
      ).length > 1 &&
      isNear(text, around(labels), 3 * text.size);
    labels.push(...texts.filter((text) => !labels.includes(text) && !taken.has(text) && isOnAxis(text)));
    for (const label of labels) taken.add(label);
    return labels.map(({ item }) => item);
  });
}

/** With the lines behind the bars and curves, which reach to the axes. */
function withGrid(area: Box, { horizontal = [], vertical = [] }: Partial<Barriers> = {}): Box {
  const isCrossing = ({ at, from, to }: RulingLine, low: number, high: number, left: number, right: number) =>
    at > low && at < high && from < left + 2 && to > right - 2 && to - from < MOST_OVERHANG * (right - left);
  const lying = horizontal.filter((line) => isCrossing(line, area.y1 - 1, area.y2 + 1, area.x1, area.x2));
  const [first] = lying;
  if (!first || vertical.some(({ at }) => at > first.from + 2 && at < first.to - 2)) return area;
  const grid = horizontal.filter(({ from, to }) => Math.abs(from - first.from) < 1 && Math.abs(to - first.to) < 1);
  return grid.length < FEWEST_GRID_LINES
    ? area
    : around([area, ...grid.map(({ at, from, to }) => ({ x1: from, x2: to, y1: at, y2: at }))]);
}

export function findChartBlocks(source: RowSource): { blocks: PlacedBlock[]; inside: ReadonlySet<PageTextItem> } {
  const labels = findLabels(source).filter(({ length }) => length > 0);
  const blocks = labels.map((items): PlacedBlock => {
    const lines = inRows(groupTextLines(items).map((line) => placeLine(line))).flat();
    const parts = rowsOf(lines, { ...source, items }).map((row) => ({ ...row, isLabel: true }));
    const texts = items.flatMap(placeText);
    const area = around(texts);
    return { parts, lines: standInLines(area, texts[0].size), bottom: area.y1 };
  });
  return { blocks, inside: new Set(labels.flat()) };
}

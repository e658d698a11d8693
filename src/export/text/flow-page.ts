/** The text of a page as it is read: from top to bottom and column by column, with its tables. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { joinBrokenLines } from '../../pdf/text/broken-lines.ts';
import { findPanels } from '../../pdf/text/panels.ts';
import { partOfItem } from '../../pdf/text/part-of-item.ts';
import { type PlacedLine, placeLine, settleMarks, sharedWidth } from '../../pdf/text/placed-lines.ts';
import type { MarkableItem } from '../../pdf/text/raised-marks.ts';
import { readingOrder } from '../../pdf/text/reading-order.ts';
import { runningLineKey } from '../../pdf/text/running-lines.ts';
import type { Rulings } from '../../pdf/text/tables/rulings.ts';
import { textWidthFractions } from '../../pdf/text/text-item-quad.ts';
import { crossesVerticalRuling, groupTextLines, type TextLine } from '../../pdf/text/text-lines.ts';
import { bridgesToAnswers, withoutBridges } from './answers.ts';
import { type FlowPage, type FlowPart, isRow, type RowSource, rowsOf } from './flow-rows.ts';
import { withLabelRows } from './label-rows.ts';
import type { LeftOut } from './left-out.ts';
import { findMarginNotes, withMarginNote } from './margin-notes.ts';
import { pagesOnSheet } from './pages-on-sheet.ts';
import { panelBlock } from './panel-block.ts';
import { withHiddenBorders } from './tables/cells/hidden-borders.ts';
import { isNumeric } from './tables/cells/numeric-text.ts';
import { findChartBlocks } from './tables/chart-labels.ts';
import { withTables } from './tables/flow-tables.ts';
import { findGridTables, type PlacedBlock } from './tables/grid-tables.ts';
import { withTurnedNames } from './tables/header/turned-names.ts';
import { inLevelRows } from './tables/rows/level-rows.ts';
import { withShadedGrids } from './tables/shaded-grids.ts';
import { joinTableColumns } from './tables/table-stretches.ts';
import { uprightPage } from './upright-page.ts';

/** More repeated lines than this are no header or footer: the pages are copies of one letter or form. */
const MOST_RUNNING_LINES = 8;

/** Two texts can have letters of the same width by chance. */
const FEWEST_EVEN_ITEMS = 5;
/** In text sizes. Names and prices in a proportional font can come nearly as close. */
const SAME_WIDTH = 0.002;

/** The direction in which most of the page is read. */
function mainDirection(lines: readonly TextLine[]): TextLine['dir'] {
  const lengths = new Map<string, number>();
  const keyOf = ({ dir }: TextLine) => dir.map(Math.round).join();
  for (const line of lines) lengths.set(keyOf(line), (lengths.get(keyOf(line)) ?? 0) + line.text.length);
  const [longest = '1,0'] = [...lengths].sort((a, b) => b[1] - a[1])[0] ?? [];
  return longest.split(',').map(Number) as TextLine['dir'];
}

/** Where the letters stand in fonts that give all of them the same width, as typewriters did. */
function withEvenLetters(items: readonly MarkableItem[]): readonly MarkableItem[] {
  const widths = new Map<string, number[]>();
  for (const { fontName, str, width, transform } of items) {
    const all = widths.get(fontName) ?? [];
    widths.set(fontName, all);
    if (str.length > 1) all.push(width / str.length / (Math.hypot(transform[0], transform[1]) || 1));
  }
  const isEven = (all: readonly number[]) =>
    all.length >= FEWEST_EVEN_ITEMS && Math.max(...all) - Math.min(...all) < SAME_WIDTH;
  const even = new Set([...widths].filter(([, all]) => isEven(all)).map(([fontName]) => fontName));
  const stopsOf = ({ length }: string) => Array.from({ length: length + 1 }, (_, index) => index / length);
  return items.map((item) => (even.has(item.fontName) ? { ...item, letterStops: stopsOf(item.str) } : item));
}

/**
 * Also those of "Descripti49%", where a text without room ends at the number of the next cell, and of "90,00 €Bad", where
 * an amount at the right of its cell nearly touches the text at the left of the next.
 */
const WORD_PARTS = /\S+?(?:(?<=\p{L})(?=\d)|(?<=[\p{Sc}%\d])(?=[\p{L}§(])|(?=\s|$))/gu;
const HAS_PARTS = /\S\s+\S|\p{L}\d|[\p{Sc}%\d][\p{L}§(]/u;
/** In points; so near to a border such a number begins. */
const CELL_MARGIN = 2;

/** Whether a border between two places is that at the end of its table: there a long text runs on over it. */
function isTableEnd({ horizontal, vertical }: Rulings, x1: number, x2: number, y: number): boolean {
  const [border] = vertical.filter(({ at, from, to }) => at > x1 && at < x2 && from < y && to > y);
  const lines = horizontal.filter(({ at }) => border && at > border.from - 3 && at < border.to + 3);
  return lines.some(({ to }) => Math.abs(to - border.at) < 3) && !lines.some(({ to }) => to > border.at + 3);
}

/** Some programs write the texts of neighbouring cells in one go, across the border between them. */
function cutAtBorders(items: readonly MarkableItem[], rulings: Rulings): MarkableItem[] {
  return items.flatMap((item) => {
    const [a, b, c, d, x, y] = item.transform;
    if (!HAS_PARTS.test(item.str) || Math.abs(b) > 0.001 || a <= 0) return item;
    const stops = item.letterStops ?? textWidthFractions(item.str);
    const parts: { start: number; end: number }[] = [];
    for (const { 0: word, index } of item.str.matchAll(WORD_PARTS)) {
      const last = parts.at(-1);
      const end = index + word.length;
      const [from, to] = [last ? last.end : 0, index].map((at) => x + stops[at] * item.width);
      const before = last?.end === index ? to - CELL_MARGIN : from;
      const isBorder = crossesVerticalRuling(rulings, before, to, y, Math.hypot(c, d));
      if (last && (!isBorder || isTableEnd(rulings, before, to, y))) last.end = end;
      else parts.push({ start: index, end });
    }
    if (parts.length < 2) return item;
    return parts.map(({ start, end }) => partOfItem(item, start, end));
  });
}

const UPRIGHT: TextLine['dir'] = [1, 0];

/** What the text of a page is put in order from. */
interface PageText extends RowSource {
  items: readonly MarkableItem[];
  rulings?: Rulings;
  /** Painted shapes. */
  strokes?: readonly Box[];
}

export function flowPageOf(page: PageText, runningKeys: ReadonlySet<string> = new Set(), leftOut?: LeftOut): FlowPage {
  const pages = pagesOnSheet(page) ?? [page];
  return pages.flatMap((each) => readInOrder(each, runningKeys, leftOut));
}

function readInOrder(written: PageText, runningKeys: ReadonlySet<string>, leftOut: LeftOut | undefined): FlowPage {
  const all = groupTextLines(written.items);
  const runningLines = all.filter((line) => runningKeys.has(runningLineKey(line)));
  const running = new Set(runningLines.flatMap((line) => line.items));
  const isBodyLeft = runningLines.length < all.length && runningLines.length <= MOST_RUNNING_LINES;
  if (isBodyLeft) leftOut?.noteLines('Kopf- oder Fußzeile', runningLines);
  const kept = withEvenLetters(isBodyLeft ? written.items.filter((_, index) => !running.has(index)) : written.items);

  const turned = uprightPage({ ...written, items: kept }, mainDirection(all));
  const page = turned ?? { ...written, items: kept };
  const direction = turned ? UPRIGHT : mainDirection(all);
  const rulings = direction[0] === 1 ? page.rulings : undefined;
  const body = rulings ? cutAtBorders(page.items, rulings) : page.items;
  const grids = rulings && withShadedGrids(rulings, page.strokes ?? [], body);
  const { tables, inside, boxes } = grids ? findGridTables({ ...page, items: body, rulings: grids }) : NO_GRIDS;
  const open = body.filter((item) => !inside.has(item));
  const charts = findChartBlocks({ ...page, items: open, rulings });
  const texts = open.filter((item) => !charts.inside.has(item));
  const panels = findPanels(page.strokes ?? [], texts);
  const blocks = [...tables, ...charts.blocks, ...panels.map((panel) => panelBlock(panel, { ...page, items: texts }))];
  const rest = texts.filter((item) => !panels.some(({ items }) => items.has(item)));
  const items = direction[0] === 1 ? withTurnedNames(rest) : rest;
  const isAlong = ({ dir }: TextLine) => dir[0] * direction[0] + dir[1] * direction[1] > 0.995;
  const borders = rulings && withHiddenBorders(rulings, groupTextLines(items, rulings), items);
  const joined = joinBrokenLines(groupTextLines(items, borders), borders).filter(({ text }) => text.trim());
  const lines = joined.filter(isAlong);
  leftOut?.noteLines(
    'Gedrehter Text',
    joined.filter((line) => !isAlong(line)),
  );
  const placed = settleMarks(lines.map((line) => placeLine(line, direction)));
  const notes = findMarginNotes(placed);
  const text = inLevelRows(placed.filter((line) => !notes.some((note) => note.includes(line))));
  const bridges = bridgesToAnswers(text, ({ line }) => items[line.items[0]]?.isAnswer ?? false);
  const read = withoutBridges(readingOrder([...text, ...bridges, ...blocks.flatMap((block) => block.lines)]), bridges);
  const stretches = joinTableColumns(read, rulings);
  const source = { ...page, items, rulings: borders };
  const parts = notes.reduce(
    (all, note) => withMarginNote(all, rowsOf(note, source)),
    stretches.map((stretch) => partsOf(stretch.lines, blocks, source)),
  );
  return withTables(parts, rulings, boxes);
}

const NO_GRIDS: ReturnType<typeof findGridTables> = { tables: [], inside: new Set(), boxes: [] };

/** Whether a block holds the texts of a chart, with the numbers of its axis or bars. */
const isChart = ({ parts }: PlacedBlock) =>
  parts.some((part) => isRow(part) && part.isLabel && part.pieces.some(({ text }) => isNumeric(text)));

/** The rows of a stretch, with every block where it is read first. */
function partsOf(lines: readonly PlacedLine[], blocks: readonly PlacedBlock[], source: RowSource): FlowPart[] {
  const parts: FlowPart[] = [];
  let open: PlacedLine[] = [];
  let beside: PlacedBlock[] = [];
  const close = () => {
    parts.push(...rowsOf(withLabelRows(open), source), ...beside.flatMap((block) => block.parts));
    open = [];
    beside = [];
  };
  for (const placed of lines) {
    const block = blocks.find((other) => other.lines.includes(placed));
    if (!block) {
      // A table beside a chart can go on further down.
      const isBelow = (other: PlacedBlock) =>
        (other.bottom ?? 0) > placed.baseline && (sharedWidth(other.lines[0], placed) > 0 || !isChart(other));
      if (beside.some(isBelow)) close();
      open.push(placed);
    } else if (block.lines[0] === placed) {
      if (block.bottom === undefined) {
        close();
        parts.push(...block.parts);
      } else beside.push(block);
    }
  }
  close();
  return parts;
}

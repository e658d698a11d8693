/** What the search for places to write on needs of a page: its shapes, texts and runs, as the page is read. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { type PageRuns, readPageRuns } from '../../pdf/content/page-runs.ts';
import { shownOperand } from '../../pdf/content/text-runs.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { type PageTurn, pageTurn, TURN_MATRICES, turnBox, turnItem, turnPoint } from '../../pdf/text/page-turn.ts';
import { findCharts } from '../../pdf/text/tables/charts.ts';
import {
  type BoxesAndSegments,
  type DrawnShapes,
  type Rulings,
  readShapes,
  rulingsOf,
  type Segment,
} from '../../pdf/text/tables/rulings.ts';
import { gridCells, TALLEST_FIELD, TALLEST_WIDE_FIELD } from '../../pdf/text/tables/table-cells.ts';
import { joinDots } from './dotted-lines.ts';
import { findDrawingAreas, isInDrawing } from './drawing-areas.ts';
import { withoutWordFrames } from './framed-words.ts';
import type { FormRun } from './letter-bounds.ts';
import { findPaintedPlaces } from './painted-places.ts';
import { sidesOfRows } from './row-parts.ts';
import { findTallColumns, TALLEST_COLUMN } from './tall-columns.ts';
import { joinBrackets, withRings } from './tick-signs.ts';
import { centreIn, isCheckCell, isRealWord, type WordBox, wordBoxes } from './word-boxes.ts';

/** More cells than this are a drawing. */
export const MOST_CELLS = 2000;
/** More tick boxes than this are squared paper, unless words stand in so many of their rows, as in the tables of a month. */
const MOST_TICK_BOXES = 300;
const NAMED_ROWS = 0.8;

/** In points. */
const SHORTEST_LINE = 1.2;
const THICKEST_LINE = 1.6;

export interface FormPage {
  /** The page was turned by this; what is found must be turned back. */
  turn: PageTurn;
  shapes: BoxesAndSegments;
  items: PageTextItem[];
  /** Squares and circles that are ticked only where words stand beside them. */
  looseTicks: Box[];
  /** Words of a scan that nobody has read yet. */
  print?: WordBox[];
  runs: FormRun[];
  rulings: Rulings;
  /** The cells of all tables; none on squared paper and drawings. */
  cells: Box[];
  /** The part of the page that is shown. Of the rest there are shapes but no texts, so it seems to be free. */
  visible: Box;
}

/** Rounded shapes have tiny straight pieces that would part the cells around them. */
const isLine = ({ x1, y1, x2, y2 }: Segment) =>
  Math.abs(x2 - x1) > SHORTEST_LINE ||
  Math.abs(y2 - y1) > SHORTEST_LINE ||
  Math.hypot(x2 - x1, y2 - y1) > SHORTEST_LINE;

/** Words cover so much of a line that strikes them out. */
const STRUCK_SHARE = 0.8;

/** Whether a line, or a bar as thin as one, runs through the middle of words, from the first to the last. */
function strikesOut({ x1, y1, x2, y2 }: Segment, words: readonly WordBox[]): boolean {
  if (Math.abs(y1 - y2) > THICKEST_LINE) return false;
  const [left, right, y] = [Math.min(x1, x2), Math.max(x1, x2), (y1 + y2) / 2];
  let covered = 0;
  for (const word of words) {
    if (y <= word.baseline + 0.12 * word.size || y >= word.baseline + 0.5 * word.size) continue;
    covered += Math.max(0, Math.min(word.x2, right) - Math.max(word.x1, left));
  }
  return covered > STRUCK_SHARE * (right - left);
}

/** In points: the lines of a chart may go on so far above its highest bar. */
const CHART_HEAD = 30;

const boundsOfBoxes = (boxes: readonly Box[]): Box =>
  boundingBox(
    boxes.flatMap(({ x1, y1, x2, y2 }): [number, number][] => [
      [x1, y1],
      [x2, y2],
    ]),
  );

/** In points: rounded corners are this wide at most. */
const WIDEST_CORNER = 12;

/** The cells to write in. A writing line in a frame ends before its sides, and bounds no cell. */
export function formCells(rulings: Rulings, tallest = TALLEST_FIELD): Box[] {
  const reaches = (y: number, { x1, x2 }: Box) => {
    const edge = rulings.horizontal.filter(({ at, from, to }) => Math.abs(at - y) <= 1 && to > x1 && from < x2);
    const [start, end] = [Math.min(...edge.map(({ from }) => from)), Math.max(...edge.map(({ to }) => to))];
    return start <= x1 + WIDEST_CORNER && end >= x2 - WIDEST_CORNER;
  };
  return gridCells(rulings, tallest, TALLEST_WIDE_FIELD).filter(
    (cell) => reaches(cell.y1, cell) && reaches(cell.y2, cell),
  );
}

function isSquaredPaper(cells: readonly Box[], words: readonly WordBox[]): boolean {
  const ticks = cells.filter(isCheckCell);
  if (ticks.length <= MOST_TICK_BOXES) return false;
  const rows = new Set(ticks.map(({ y1 }) => Math.round(y1)));
  const named = new Set(
    cells.filter((cell) => words.some((word) => centreIn(cell, word))).map(({ y1 }) => Math.round(y1)),
  );
  return [...rows].filter((y) => named.has(y)).length < NAMED_ROWS * rows.size;
}

/** `pageRuns` and the `shapes` that the page draws save reading its content again. */
export function readFormPage(
  document: PDFDocument,
  pageIndex: number,
  items: readonly PageTextItem[],
  pageRuns?: PageRuns,
  shapes?: readonly DrawnShapes[],
): FormPage {
  const page = document.getPage(pageIndex);
  const turn = pageTurn(page.getRotation().angle);
  const { ops, runs } = pageRuns ?? readPageRuns(document, page);
  const turned = turn || !shapes ? readShapes(document, page, ops, TURN_MATRICES[turn]) : shapes;
  const drawn = turned.map((part) => ({ ...part, ...findPaintedPlaces(part.ops, part.start) }));
  const placed = withRings(joinBrackets(items.map((item) => turnItem(item, turn))));
  const words = wordBoxes(placed).filter(isRealWord);
  const outlined = drawn.flatMap((part) => [...part.whiteBoxes, ...part.roundedBoxes, ...part.tintedPlaces]);
  const charts = findCharts(
    drawn.flatMap((part) => part.boxes),
    drawn.flatMap((part) => part.segments),
  ).map(boundsOfBoxes);
  /** The lines behind the bars of a chart are there to be read. */
  const isInChart = ({ x1, y1, x2, y2 }: Segment) =>
    charts.some((chart) => {
      const shared = Math.min(chart.x2, Math.max(x1, x2)) - Math.max(chart.x1, Math.min(x1, x2));
      return shared > 0.5 * (chart.x2 - chart.x1) && y1 >= chart.y1 - 2 && y2 <= chart.y2 + CHART_HEAD;
    });
  const drawnLines = {
    boxes: [
      ...drawn.flatMap((part) => part.boxes),
      // Their edges are seen like lines.
      ...outlined.map((box) => ({ ...box, stroked: true, filled: true })),
    ].filter((box) => !strikesOut(box, words) && !(box.y2 - box.y1 <= THICKEST_LINE && isInChart(box))),
    segments: drawn
      .flatMap((part) => [...part.segments.filter(isLine), ...joinDots(part)])
      .filter((line) => !strikesOut(line, words) && !isInChart(line)),
  };
  const drawings = findDrawingAreas(
    drawnLines,
    drawn.flatMap(({ arrowHeads }) => arrowHeads),
  );
  const isOutside = (shape: Box) => !isInDrawing(shape, drawings);
  const outlines =
    drawings.length === 0
      ? drawnLines
      : { boxes: drawnLines.boxes.filter(isOutside), segments: drawnLines.segments.filter(isOutside) };
  const [x1, y1, x2, y2] = cropRect(page);
  const visible = turnBox({ x1, y1, x2, y2 }, turn);
  const lines = rulingsOf(outlines);
  const sides = sidesOfRows(outlines, lines.vertical, words);
  const rulings = {
    horizontal: [...lines.horizontal, ...sides.horizontal],
    vertical: [...lines.vertical, ...sides.vertical],
    width: visible.x2 - visible.x1,
    height: visible.y2 - visible.y1,
  };
  const all = formCells(withoutWordFrames(rulings, words), TALLEST_COLUMN);
  const cells = [...all.filter(({ y1, y2 }) => y2 - y1 <= TALLEST_FIELD), ...findTallColumns(all, words)];
  const isForm = cells.length <= MOST_CELLS && !isSquaredPaper(cells, words);
  return {
    turn,
    shapes: outlines,
    rulings,
    cells: isForm ? cells : [],
    looseTicks: drawn.flatMap(({ circles }) => circles).filter(isOutside),
    items: placed,
    runs: runs.map((run) => ({
      ...run,
      origin: turnPoint(run.origin, turn),
      dir: turnPoint(run.dir, turn),
      shown: shownOperand(ops[run.index]),
    })),
    visible,
  };
}

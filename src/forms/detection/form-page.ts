/** What the search for places to write on needs of a page: its shapes, texts and runs, as the page is read. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { type PageRuns, readPageRuns } from '../../pdf/content/page-runs.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import type { Box } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { type PageTurn, pageTurn, TURN_MATRICES, turnBox, turnItem, turnPoint } from '../../pdf/text/page-turn.ts';
import {
  type BoxesAndSegments,
  contentsWithForms,
  findBoxesAndSegments,
  type Rulings,
  rulingsOf,
  type Segment,
} from '../../pdf/text/rulings.ts';
import { gridCells } from '../../pdf/text/table-cells.ts';
import { findPaintedPlaces } from './painted-places.ts';
import { isCheckCell, type WordBox } from './word-boxes.ts';

/** More cells than this are a drawing. */
export const MOST_CELLS = 2000;
/** More tick boxes than this are squared paper. */
const MOST_TICK_BOXES = 300;

/** In points. */
const SHORTEST_LINE = 1.2;

export interface FormPage {
  /** The page was turned by this; what is found must be turned back. */
  turn: PageTurn;
  shapes: BoxesAndSegments;
  items: PageTextItem[];
  /** Squares and circles that are ticked only where words stand beside them. */
  looseTicks: Box[];
  /** Words of a scan that nobody has read yet. */
  print?: WordBox[];
  runs: TextRun[];
  rulings: Rulings;
  /** The cells of all tables; none on squared paper and drawings. */
  cells: Box[];
  /** The x of the page's right edge. */
  rightEdge: number;
}

/** Rounded shapes have tiny straight pieces that would part the cells around them. */
const isLine = ({ x1, y1, x2, y2 }: Segment) => Math.hypot(x2 - x1, y2 - y1) > SHORTEST_LINE;

/** `pageRuns` saves reading the page's content again. */
export function readFormPage(
  document: PDFDocument,
  pageIndex: number,
  items: readonly PageTextItem[],
  pageRuns?: PageRuns,
): FormPage {
  const page = document.getPage(pageIndex);
  const turn = pageTurn(page.getRotation().angle);
  const { ops, runs } = pageRuns ?? readPageRuns(document, page);
  const drawn = contentsWithForms(document, page.node.Resources(), ops, TURN_MATRICES[turn]).map((content) => ({
    ...findBoxesAndSegments(content.ops, content.start),
    ...findPaintedPlaces(content.ops, content.start),
  }));
  const whiteBoxes = drawn.flatMap((part) => part.whiteBoxes);
  const shapes = {
    boxes: [
      ...drawn.flatMap((part) => part.boxes),
      // Their edges are seen like lines.
      ...whiteBoxes.map((box) => ({ ...box, stroked: true, filled: true })),
    ],
    segments: drawn.flatMap((part) => part.segments).filter(isLine),
  };
  const [x1, y1, x2, y2] = cropRect(page);
  const visible = turnBox({ x1, y1, x2, y2 }, turn);
  const rulings = { ...rulingsOf(shapes), width: visible.x2 - visible.x1, height: visible.y2 - visible.y1 };
  const cells = gridCells(rulings);
  const isForm = cells.length <= MOST_CELLS && cells.filter(isCheckCell).length <= MOST_TICK_BOXES;
  return {
    turn,
    shapes,
    rulings,
    cells: isForm ? cells : [],
    looseTicks: drawn.flatMap(({ circles }) => circles),
    items: items.map((item) => turnItem(item, turn)),
    runs: turn
      ? runs.map((run) => ({ ...run, origin: turnPoint(run.origin, turn), dir: turnPoint(run.dir, turn) }))
      : runs,
    rightEdge: visible.x2,
  };
}

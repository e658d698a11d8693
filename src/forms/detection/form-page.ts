/** What the search for places to write on needs of a page: its shapes, texts and runs, as the page is read. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { type PageRuns, readPageRuns } from '../../pdf/content/page-runs.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { invertMatrix, type Matrix, multiplyMatrix } from '../../pdf/geometry/matrix.ts';
import type { Box } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { type PageTurn, pageTurn, TURN_MATRICES, turnBox, turnItem, turnPoint } from '../../pdf/text/page-turn.ts';
import { type BoxesAndSegments, type Rulings, readShapes, rulingsOf, type ShapeBox } from '../../pdf/text/rulings.ts';
import { gridCells } from '../../pdf/text/table-cells.ts';
import type { ScanShapes } from './scan-shapes.ts';
import { boxArea, boxContains, isCheckCell, overlapArea, type WordBox, wordBoxes } from './word-boxes.ts';

/** More cells than this are a drawing. */
const MOST_CELLS = 2000;
/** More tick boxes than this are squared paper. */
const MOST_TICK_BOXES = 300;

export interface FormPage {
  /** The page was turned by this; what is found must be turned back. */
  turn: PageTurn;
  shapes: BoxesAndSegments;
  items: PageTextItem[];
  runs: TextRun[];
  rulings: Rulings;
  /** The cells of all tables; none on squared paper and drawings. */
  cells: Box[];
  /** Cells that the form keeps for itself: gray, where most others aren't. */
  shaded: ReadonlySet<Box>;
  /** The x of the page's right edge. */
  rightEdge: number;
  /** Texts that are only part of a picture. */
  print: WordBox[];
}

/** A scanned page, as its picture turned straight shows it. */
export interface ScannedPage extends ScanShapes {
  /** From the picture, in points from its lower left corner, to the page. */
  toPage: Matrix;
  width: number;
  height: number;
}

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
  const shapes = readShapes(document, page, ops, TURN_MATRICES[turn]);
  const [x1, y1, x2, y2] = cropRect(page);
  const visible = turnBox({ x1, y1, x2, y2 }, turn);
  const size = { width: visible.x2 - visible.x1, height: visible.y2 - visible.y1 };
  return {
    turn,
    ...readCells(shapes, size),
    items: items.map((item) => turnItem(item, turn)),
    runs: turn
      ? runs.map((run) => ({ ...run, origin: turnPoint(run.origin, turn), dir: turnPoint(run.dir, turn) }))
      : runs,
    rightEdge: visible.x2,
    print: [],
  };
}

/** Nothing that is drawn on the page counts but what the picture shows. */
export function readScannedForm(scan: ScannedPage, pageItems: readonly PageTextItem[]): FormPage {
  const toPicture = invertMatrix(scan.toPage);
  const items = pageItems.flatMap((item) => {
    if (!item.transform) return [];
    const [a, b, c, d, x, y] = multiplyMatrix(item.transform as unknown as Matrix, toPicture);
    // The text that was read on a slanted page lies as the page does, or upright.
    const isUpright = Math.abs(b) < 0.2 * a;
    return [{ ...item, transform: isUpright ? [a, 0, 0, d, x, y] : [a, b, c, d, x, y] }];
  });
  const words = wordBoxes(items);
  return {
    turn: 0,
    ...readCells(scan.shapes, scan),
    items,
    runs: [],
    rightEdge: scan.width,
    print: scan.print.filter((word) => !words.some((read) => overlapArea(word, read) > 0.3 * boxArea(word))),
  };
}

function readCells(shapes: BoxesAndSegments, { width, height }: { width: number; height: number }) {
  const rulings = { ...rulingsOf(shapes), width, height };
  const cells = findCells(shapes, rulings);
  const isForm = cells.length <= MOST_CELLS && cells.filter(isCheckCell).length <= MOST_TICK_BOXES;
  return {
    shapes,
    rulings,
    cells: isForm ? cells : [],
    shaded: isForm ? findShaded(cells, shapes.boxes) : new Set<Box>(),
  };
}

/** A tick box in a cell doesn't part it, though its sides stand between those of the cell. */
function findCells({ boxes, segments }: BoxesAndSegments, rulings: Rulings): Box[] {
  const isTickBox = (box: ShapeBox) => box.stroked && isCheckCell(box);
  const ticks = boxes.filter(isTickBox);
  if (ticks.length === 0) return gridCells(rulings);
  const others = rulingsOf({ boxes: boxes.filter((box) => !isTickBox(box)), segments });
  const cells = gridCells({ ...rulings, ...others });
  for (const { x1, y1, x2, y2 } of ticks) {
    const isKnown = cells.some((cell) => Math.abs(cell.x1 - x1) + Math.abs(cell.y1 - y1) < 3 && isCheckCell(cell));
    if (!isKnown) cells.push({ x1, y1, x2, y2 });
  }
  return cells;
}

function findShaded(cells: readonly Box[], boxes: readonly ShapeBox[]): Set<Box> {
  const fills = boxes.filter(({ filled, x1, x2, y1, y2 }) => filled && Math.min(x2 - x1, y2 - y1) > 4);
  const gray = cells.filter((cell) => {
    const [x, y] = [(cell.x1 + cell.x2) / 2, (cell.y1 + cell.y2) / 2];
    return fills.findLast((fill) => boxContains(fill, x, y))?.isGray;
  });
  return new Set(gray.length < cells.length / 2 ? gray : []);
}

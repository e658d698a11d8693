/** The ruling lines of a page: borders of tables and boxes, and the lines that people write on. */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../content/content-ops.ts';
import { operandNumber, operandsMatrix } from '../../content/operands.ts';
import { decodeStreamBytes, readPageContent } from '../../content/page-content.ts';
import { findPlacedForms } from '../../content/placed-forms.ts';
import { IDENTITY_MATRIX, type Matrix, multiplyMatrix, type Point, transformPoint } from '../../geometry/matrix.ts';
import { type Box, boundingBox, type Rect } from '../../geometry/rect.ts';
import { dictAt } from '../../objects/dict-entries.ts';
import { type ChartShapes, findCharts } from './charts.ts';
import { withoutFieldBoxes } from './field-boxes.ts';

/** `at` is the y of a horizontal or the x of a vertical line; `from` ≤ `to` is its extent. In points, y upwards. */
export interface RulingLine {
  at: number;
  from: number;
  to: number;
}

/** Where ruling lines keep texts apart; all that the grouping of text needs of them. */
export interface Barriers {
  horizontal: readonly RulingLine[];
  vertical: readonly RulingLine[];
  charts?: readonly ChartShapes[];
  /** The page's. */
  width?: number;
}

export interface Rulings extends Barriers {
  /** The page's size. */
  width: number;
  height: number;
}

/** A rectangle in the page's content; one that only clips is neither stroked nor filled. */
export interface ShapeBox extends Box {
  stroked: boolean;
  filled: boolean;
  /** Tells apart what it is filled with; undefined until the content sets a colour. */
  ground?: string;
}

/** A straight stroke from (x1, y1) to (x2, y2), as drawn. */
export interface Segment {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

export interface BoxesAndSegments {
  boxes: ShapeBox[];
  segments: Segment[];
}

/** A box at most this thick is a line. */
const RULE_THICKNESS_MAX = 2;

/** In points. Between the curves of a circle to tick can stand such strokes, which part nothing. */
const SHORTEST_LINE = 0.3;

/** The box of a path with four corners and upright sides; null for any other path. */
function polygonToBox(path: readonly Point[]): Box | null {
  const [first, last] = [path[0], path[path.length - 1]];
  // Of a thin line, the fourth corner stands as near to the first.
  const isClosed = path.length > 4 && Math.hypot(first[0] - last[0], first[1] - last[1]) < 0.5;
  const points = isClosed ? path.slice(0, -1) : path;
  if (points.length !== 4) return null;
  const isSlanted = points.some(([x, y], index) => {
    const [nextX, nextY] = points[(index + 1) % 4];
    return Math.abs(nextX - x) > 0.5 && Math.abs(nextY - y) > 0.5;
  });
  return isSlanted ? null : boundingBox(points);
}

/** How the painting operators paint: closing the path first, stroking, filling. */
const PAINTS: Record<string, { closes?: boolean; strokes?: boolean; fills?: boolean }> = {
  S: { strokes: true },
  s: { strokes: true, closes: true },
  f: { fills: true },
  F: { fills: true },
  'f*': { fills: true },
  B: { strokes: true, fills: true },
  'B*': { strokes: true, fills: true },
  b: { strokes: true, fills: true },
  'b*': { strokes: true, fills: true },
  n: {},
};

/** What sets the colour that areas are filled with. */
const FILL_COLORS = new Set(['g', 'rg', 'k', 'sc', 'scn']);

interface Subpath {
  points: Point[];
  closed: boolean;
}

/** In points. */
const TOUCHING = 0.05;

/** Colour gradients are drawn as thin strips side by side, each in a colour of its own; they are no lines. */
function gradientStrips(boxes: readonly ShapeBox[]): Set<ShapeBox> {
  const isNear = (a: number, b: number) => Math.abs(a - b) < TOUCHING;
  const isUpright = ({ x1, y1, x2, y2 }: Box) => x2 - x1 <= RULE_THICKNESS_MAX && y2 - y1 > x2 - x1;
  const isFlat = ({ x1, y1, x2, y2 }: Box) => y2 - y1 <= RULE_THICKNESS_MAX && x2 - x1 > y2 - y1;
  // Along its length, a border is drawn in pieces as well.
  const goesOn = (a: ShapeBox, b: ShapeBox) =>
    a.ground !== b.ground &&
    ([a, b].every(isUpright)
      ? isNear(a.y1, b.y1) && isNear(a.y2, b.y2) && (isNear(a.x2, b.x1) || isNear(a.x1, b.x2))
      : [a, b].every(isFlat) && isNear(a.x1, b.x1) && isNear(a.x2, b.x2) && (isNear(a.y2, b.y1) || isNear(a.y1, b.y2)));
  const strips = new Set<ShapeBox>();
  boxes.forEach((box, index) => {
    const [before, after] = [boxes[index - 1], boxes[index + 1]];
    // Two side by side can be a line with its shadow.
    if (before && after && goesOn(before, box) && goesOn(box, after)) strips.add(before).add(box).add(after);
  });
  return strips;
}

/** The rectangles and straight strokes that the content draws; `start` is what everything is drawn through. */
export function findBoxesAndSegments(ops: readonly ContentOp[], start: Matrix = IDENTITY_MATRIX): BoxesAndSegments {
  const boxes: ShapeBox[] = [];
  const segments: Segment[] = [];
  const bars = new Map<Segment, ShapeBox>();
  const saved: { ctm: Matrix; ground?: string }[] = [];
  let ctm = start;
  let ground: string | undefined;
  let pending: Box[] = [];
  let subpaths: Subpath[] = [];

  const paint = (stroked: boolean, filled: boolean) => {
    for (const { points, closed } of subpaths) {
      const box = points.length >= 4 && (closed || filled) ? polygonToBox(points) : null;
      if (box) pending.push(box);
      else if (stroked) for (let i = 1; i < points.length; i++) segments.push(segmentBetween(points[i - 1], points[i]));
    }
    for (const box of pending) {
      const shape = { ...box, stroked, filled, ground };
      boxes.push(shape);
      const { x1, y1, x2, y2 } = box;
      const isBar = filled && !stroked && y2 - y1 < 1.6 && x2 - x1 > 20;
      if (!isBar) continue;
      const bar = segmentBetween([x1, (y1 + y2) / 2], [x2, (y1 + y2) / 2]);
      bars.set(bar, shape);
      segments.push(bar);
    }
    pending = [];
    subpaths = [];
  };

  const point = (x: number, y: number) => transformPoint(ctm, [x, y]);
  for (const { operator, operands } of ops) {
    const pointAt = (index: number) => point(operandNumber(operands[index]), operandNumber(operands[index + 1]));
    // Drawings consist of these by the ten thousand.
    if (operator === 'l') subpaths.at(-1)?.points.push(pointAt(0));
    else if (operator === 'm') subpaths.push({ points: [pointAt(0)], closed: false });
    // The straight sides of a rounded box stand for themselves.
    else if (operator === 'c') subpaths.push({ points: [pointAt(4)], closed: false });
    else if (operator === 'v' || operator === 'y') subpaths.push({ points: [pointAt(2)], closed: false });
    else if (operator === 'q') saved.push({ ctm, ground });
    else if (operator === 'Q') ({ ctm, ground } = saved.pop() ?? { ctm: start });
    else if (FILL_COLORS.has(operator)) ground = operands.map(operandNumber).join(' ');
    else if (operator === 'cm') ctm = multiplyMatrix(operandsMatrix(operands), ctm);
    else if (operator === 're') {
      const [x, y, width, height] = operandsMatrix(operands);
      pending.push(boundingBox([point(x, y), point(x + width, y), point(x, y + height), point(x + width, y + height)]));
    } else if (operator === 'h') closePath(subpaths.at(-1));
    else if (Object.hasOwn(PAINTS, operator)) {
      const { closes, strokes = false, fills = false } = PAINTS[operator];
      if (closes) closePath(subpaths.at(-1));
      paint(strokes, fills);
    }
  }
  const strips = gradientStrips(boxes);
  if (strips.size === 0) return { boxes, segments };
  return {
    boxes: boxes.filter((box) => !strips.has(box)),
    segments: segments.filter((segment) => !strips.has(bars.get(segment)!)),
  };
}

function closePath(path: Subpath | undefined): void {
  if (path) path.closed = true;
}

function segmentBetween([x1, y1]: Point, [x2, y2]: Point): Segment {
  return { x1, y1, x2, y2 };
}

/** The ruling lines of a page, without the boxes around single `fields`; the page index counts from 0. */
export function findRulings(document: PDFDocument, pageIndex: number, fields: readonly Rect[] = []): Rulings {
  const page = document.getPage(pageIndex);
  const ops = parseContentOps(readPageContent(document, page));
  return readRulings(document, page, ops, withoutFieldBoxes(readShapes(document, page, ops), fields));
}

/** What the page and the form objects on it draw; `start` is what everything is drawn through. */
export function readShapes(
  document: PDFDocument,
  page: PDFPage,
  ops: readonly ContentOp[],
  start?: Matrix,
): DrawnShapes[] {
  return contentsWithForms(document, page.node.Resources(), ops, start).map((content) => ({
    ...content,
    ...findBoxesAndSegments(content.ops, content.start),
  }));
}

/** The same from the page's content and its shapes, read before. */
export function readRulings(
  document: PDFDocument,
  page: PDFPage,
  ops: readonly ContentOp[],
  shapes: readonly DrawnShapes[] = readShapes(document, page, ops),
): Rulings {
  const [boxes, segments] = [shapes.flatMap((part) => part.boxes), shapes.flatMap((part) => part.segments)];
  return { ...rulingsOf({ boxes, segments }), charts: findCharts(boxes, segments), ...page.getSize() };
}

/** Larger drawings are no tables, and forms may draw themselves. */
const LARGEST_FORM = 200_000;
const DEEPEST_FORM = 4;

interface DrawnContent {
  ops: readonly ContentOp[];
  /** What it is drawn through. */
  start: Matrix;
}

export interface DrawnShapes extends DrawnContent, BoxesAndSegments {}

/** The content itself and the form objects that it draws. */
function contentsWithForms(
  document: PDFDocument,
  resources: PDFDict | undefined,
  ops: readonly ContentOp[],
  start = IDENTITY_MATRIX,
  depth = 0,
): DrawnContent[] {
  const forms = depth < DEEPEST_FORM ? findPlacedForms(resources, ops, start) : [];
  const inner = forms.flatMap(({ form, matrix }) => {
    if (form.contents.length > LARGEST_FORM) return [];
    const content = decodeStreamBytes(document, form);
    const own = dictAt(form.dict, 'Resources') ?? resources;
    return content ? contentsWithForms(document, own, parseContentOps(content), matrix, depth + 1) : [];
  });
  return [{ ops, start }, ...inner];
}

/** Strokes, thin boxes and the edges of stroked boxes. Shaded areas have no edges. */
export function rulingsOf({ boxes, segments }: BoxesAndSegments): { horizontal: RulingLine[]; vertical: RulingLine[] } {
  const horizontal: RulingLine[] = [];
  const vertical: RulingLine[] = [];
  const add = ({ x1, y1, x2, y2 }: Segment) => {
    if (Math.hypot(x2 - x1, y2 - y1) < SHORTEST_LINE) return;
    if (Math.abs(y1 - y2) < 0.8) {
      horizontal.push({ at: (y1 + y2) / 2, from: Math.min(x1, x2), to: Math.max(x1, x2) });
    } else if (Math.abs(x1 - x2) < 0.8) {
      vertical.push({ at: (x1 + x2) / 2, from: Math.min(y1, y2), to: Math.max(y1, y2) });
    }
  };
  segments.forEach(add);
  for (const { x1, y1, x2, y2, stroked } of boxes) {
    const [width, height] = [x2 - x1, y2 - y1];
    const [x, y] = [(x1 + x2) / 2, (y1 + y2) / 2];
    if (height <= RULE_THICKNESS_MAX && width > RULE_THICKNESS_MAX) add({ x1, y1: y, x2, y2: y });
    else if (width <= RULE_THICKNESS_MAX && height > RULE_THICKNESS_MAX) add({ x1: x, y1, x2: x, y2 });
    else if (stroked) {
      add({ x1, y1, x2, y2: y1 });
      add({ x1, y1: y2, x2, y2 });
      add({ x1, y1, x2: x1, y2 });
      add({ x1: x2, y1, x2, y2 });
    }
  }
  return { horizontal, vertical };
}

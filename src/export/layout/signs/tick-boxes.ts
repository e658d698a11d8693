/** The boxes to tick of a page, drawn or as form fields, and which of them are ticked. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { groupBy } from '../../../formats/group-by.ts';
import { type EngineField, isFieldTicked } from '../../../pdf/engine-fields.ts';
import { type Matrix, transformPoint } from '../../../pdf/geometry/matrix.ts';
import { type Box, boundingBox } from '../../../pdf/geometry/rect.ts';
import { withPageCanvas } from '../../../pdf/raster/page-canvas.ts';
import type { TickBox } from '../../../pdf/text/tick-signs.ts';
import type { Raster } from '../ink-sample.ts';

/** In points. */
const SMALLEST_BOX = 5.5;
const LARGEST_BOX = 20;
/** Of which a box or its tick is made. */
const LARGEST_STROKE = 22;
/** Of the height of a line. */
const SMALLEST_SIGN = 0.35;
/** In pixels per point. */
const SCALE = 4;
/** What a page of A3 has; on larger ones, boxes are large enough with fewer. */
const MOST_PIXELS = 16_000_000;

const width = ({ x1, x2 }: Box) => x2 - x1;
const height = ({ y1, y2 }: Box) => y2 - y1;
const isSquare = (box: Box) =>
  width(box) > SMALLEST_BOX && width(box) < LARGEST_BOX && Math.abs(width(box) - height(box)) < 0.15 * width(box);
export const doBoxesTouch = (a: Box, b: Box, margin = 0) =>
  a.x1 <= b.x2 + margin && b.x1 <= a.x2 + margin && a.y1 <= b.y2 + margin && b.y1 <= a.y2 + margin;
const around = (...boxes: Box[]) =>
  boundingBox(
    boxes.flatMap(({ x1, y1, x2, y2 }): [number, number][] => [
      [x1, y1],
      [x2, y2],
    ]),
  );

const isInside = (inner: Box, outer: Box) =>
  inner.x1 > outer.x1 + 0.3 && inner.x2 < outer.x2 - 0.3 && inner.y1 > outer.y1 + 0.3 && inner.y2 < outer.y2 - 0.3;

/** Strokes that touch each other are one sign, whose tick may reach out of its box. */
function squaresOf(painted: readonly Box[]): Box[] {
  const isSmall = (box: Box) => Math.max(width(box), height(box)) < LARGEST_STROKE;
  const strokes = painted.filter(isSmall);
  const others = painted.filter((box) => !isSmall(box));
  // The bars of a chart can be as wide as high, but stand on a line or beside other bars.
  const isAttached = (square: Box) =>
    others.some((other) => doBoxesTouch(other, square, 0.3) && !isInside(square, other));
  const groups: { box: Box; parts: Box[] }[] = [];
  for (const stroke of strokes) {
    let group = { box: stroke, parts: [stroke] };
    for (let index = groups.length - 1; index >= 0; index--) {
      if (!doBoxesTouch(groups[index].box, group.box, 0.3)) continue;
      const [other] = groups.splice(index, 1);
      group = { box: around(other.box, group.box), parts: [...other.parts, ...group.parts] };
    }
    groups.push(group);
  }
  return groups.flatMap(({ box, parts }) => {
    const square = parts.filter(isSquare).sort((a, b) => width(b) - width(a))[0] ?? (isSquare(box) ? box : undefined);
    // Rows of boxes are for one letter each.
    return square && !isAttached(square) && width(box) < 1.7 * width(square) && height(box) < 1.7 * height(square)
      ? square
      : [];
  });
}

/** Of red, green and blue together. */
const INK = 90;
const LIGHT = 690;
const POSITIONS = [0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8];

/** Whether the picture of a square, with a margin of two pixels, is a box with a tick or an empty one; undefined for neither. */
function isTicked({ data, width: w, height: h }: Raster): boolean | undefined {
  const sumAt = (x: number, y: number) => {
    const at = 4 * (Math.min(h - 1, Math.max(0, Math.round(y))) * w + Math.min(w - 1, Math.max(0, Math.round(x))));
    return data[at] + data[at + 1] + data[at + 2];
  };
  const side = Math.min(w, h) - 4;
  const isInked = (x: number, y: number) => sumAt(x, y) < 765 - INK;
  const steps = (share: number) => Array.from({ length: Math.ceil(share * side) + 2 }, (_, step) => step);
  const isEdge = ([x, y]: readonly [x: number, y: number], [dx, dy]: readonly [x: number, y: number], share: number) =>
    steps(share).some((step) => isInked(x + step * dx, y + step * dy));
  const [right, bottom] = [w - 1, h - 1];
  const hasEdges = POSITIONS.every((share) => {
    const at = 2 + share * side;
    return (
      isEdge([0, at], [1, 0], 0.2) &&
      isEdge([right, at], [-1, 0], 0.2) &&
      isEdge([at, 0], [0, 1], 0.2) &&
      isEdge([at, bottom], [0, -1], 0.2)
    );
  });
  if (!hasEdges) return undefined;
  const isRound = !(
    isEdge([0, 0], [1, 1], 0.1) &&
    isEdge([right, 0], [-1, 1], 0.1) &&
    isEdge([0, bottom], [1, -1], 0.1) &&
    isEdge([right, bottom], [-1, -1], 0.1)
  );

  const inside: { x: number; y: number; sum: number }[] = [];
  const edge = 0.5 - (isRound ? 0.16 : 0.17);
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const [dx, dy] = [(x - (w - 1) / 2) / side, (y - (h - 1) / 2) / side];
      const isInside = isRound ? Math.hypot(dx, dy) < edge : Math.max(Math.abs(dx), Math.abs(dy)) < edge;
      if (isInside) inside.push({ x: dx / edge, y: dy / edge, sum: sumAt(x, y) });
    }
  }
  const paper = Math.max(...inside.map(({ sum }) => sum));
  if (paper < LIGHT) return undefined;
  const inked = inside.filter(({ sum }) => sum < paper - INK);
  const share = inked.length / inside.length;
  if (share < 0.03) return false;
  if (isRound) return share > 0.12 ? true : undefined;
  // Browsers show a tick as light lines on a dark box. Other light signs are icons.
  const mark = share > 0.5 ? inside.filter(({ sum }) => sum >= paper - INK) : inked;
  const markShare = mark.length / inside.length;
  if (markShare < 0.04) return undefined;
  const holds = (left: number, top: number, right: number, bottom: number) =>
    mark.some(({ x, y }) => x >= left && x <= right && y >= top && y <= bottom);
  if (share > 0.5) {
    const isTick =
      !holds(-1, -1, -0.5, -0.5) && !holds(0.5, 0.5, 1, 1) && holds(0.2, -1, 1, 0) && holds(-0.6, 0.1, 0.3, 1);
    return isTick || undefined;
  }
  // Neither a cross nor a tick has a line straight across, as the small pictures of calendars and letters have.
  const isAcross = (key: 'x' | 'y') => {
    const rows = groupBy(inside, (pixel) => pixel[key]);
    return [...rows.values()].some((row) => row.every(({ sum }) => sum < paper - INK));
  };
  return isAcross('x') || isAcross('y') ? undefined : true;
}

/** Whether a square, with a margin of two pixels, is filled with one colour that is neither black nor nearly white. */
function isColored({ data, width: w, height: h }: Raster): boolean {
  const sums = POSITIONS.flatMap((x) =>
    POSITIONS.map((y) => {
      const at = 4 * (Math.round(y * (h - 1)) * w + Math.round(x * (w - 1)));
      return data[at] + data[at + 1] + data[at + 2];
    }),
  );
  const [least, most] = [Math.min(...sums), Math.max(...sums)];
  return least > INK && most < LIGHT && most - least < INK / 3;
}

/** The squares that explain the colours of a chart stand in a row or column; the white one is no box to tick. */
const explainsColor = (box: Box, colored: readonly Box[]) =>
  colored.some((other) => {
    const [dx, dy] = [Math.abs(other.x1 - box.x1), Math.abs(other.y1 - box.y1)];
    const isNext = dy < 1 || (dx < 1 && dy < 2.5 * width(box));
    return isNext && Math.abs(width(other) - width(box)) < 0.15 * width(box);
  });

export async function readTickFields(page: PDFPageProxy, matrix: Matrix): Promise<TickBox[]> {
  const widgets: EngineField[] = await page.getAnnotations();
  return widgets
    .filter(({ checkBox, radioButton, hidden, noView }) => (checkBox || radioButton) && !hidden && !noView)
    .map((field) => {
      const [x1, y1, x2, y2] = field.rect;
      const box = boundingBox([transformPoint(matrix, [x1, y1]), transformPoint(matrix, [x2, y2])]);
      return { ...box, ticked: isFieldTicked(field) };
    });
}

/** Where the ink lies in the picture of a sign; undefined when it isn't as wide as high. */
function inkedSquare({ data, width: w, height: h }: Raster): { x: number; y: number; side: number } | undefined {
  const inked = Array.from({ length: w * h }, (_, at) => at).filter(
    (at) => data[4 * at] + data[4 * at + 1] + data[4 * at + 2] < 765 - INK,
  );
  const { x1, y1, x2, y2 } = boundingBox(inked.map((at) => [at % w, Math.floor(at / w)]));
  const side = Math.max(x2 - x1, y2 - y1) + 1;
  const isSign = inked.length > 0 && side > SMALLEST_SIGN * h && Math.abs(x2 - x1 - y2 + y1) < 0.15 * side;
  return isSign ? { x: x1, y: y1, side } : undefined;
}

/**
 * `strokes` are the page's shapes, `signs` the places of letters that only their own font can show. All is measured
 * as the page is seen, through `matrix`.
 */
export async function readTickBoxes(
  page: PDFPageProxy,
  matrix: Matrix,
  { strokes, signs }: { strokes: readonly Box[]; signs: readonly Box[] },
): Promise<{ fields: TickBox[]; drawn: TickBox[] }> {
  const fields = await readTickFields(page, matrix);
  const squares = squaresOf(strokes).filter((square) => !fields.some((field) => doBoxesTouch(field, square)));
  if (squares.length + signs.length === 0) return { fields, drawn: [] };
  const options = { scale: SCALE, maxPixels: MOST_PIXELS, withoutKnockout: true };
  const drawn = await withPageCanvas(page, options, ({ context, viewport }) => {
    const { scale, height: pageHeight } = viewport;
    const left = ({ x1 }: Box) => Math.round(x1 * scale);
    const top = ({ y2 }: Box) => Math.round(pageHeight - y2 * scale);
    const tickAt = (box: Box, x: number, y: number, side: number): TickBox[] => {
      const ticked = isTicked(context.getImageData(x - 2, y - 2, side + 4, side + 4));
      return ticked === undefined ? [] : [{ ...box, ticked }];
    };
    const ofSign = (sign: Box) => {
      const [x, y] = [left(sign), top(sign)];
      const [across, down] = [Math.ceil(width(sign) * scale), Math.ceil(height(sign) * scale)];
      // In Arabic text, letters that are joined into one sign may leave another without any width.
      if (across < 1 || down < 1) return [];
      const pixels = context.getImageData(x, y, across, down);
      const found = inkedSquare(pixels);
      return found ? tickAt(sign, x + found.x, y + found.y, found.side) : [];
    };
    const sideOf = (square: Box) => Math.round(Math.max(width(square), height(square)) * scale);
    const ofSquare = (square: Box) => tickAt(square, left(square), top(square), sideOf(square));
    const colored = squares.filter((square) => {
      const side = sideOf(square) + 4;
      return isColored(context.getImageData(left(square) - 2, top(square) - 2, side, side));
    });
    const boxes = squares.filter((square) => !explainsColor(square, colored));
    return [...boxes.flatMap(ofSquare), ...signs.flatMap(ofSign)];
  });
  return { fields, drawn };
}

/** Places for entries that have no straight outline: circles to tick, boxes with round corners, and white boxes on a tinted ground. */

import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { operandNumber, operandsMatrix } from '../../pdf/content/operands.ts';
import { IDENTITY_MATRIX, type Matrix, multiplyMatrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import { boxArea, isCheckCell, overlapArea } from './word-boxes.ts';

interface PaintedPath {
  points: Point[];
  curves: number;
  stroked: boolean;
  /** Painted as the rim between two paths. */
  isRim: boolean;
  /** How light it is filled, from 0 to 1. */
  light?: number;
}

/** The operands with the end of a curve. */
const CURVES: Partial<Record<string, [number, number]>> = { c: [4, 5], v: [2, 3], y: [2, 3] };
const STROKES = ['S', 's', 'B', 'B*', 'b', 'b*'];
const FILLS = ['f', 'F', 'f*', 'B', 'B*', 'b', 'b*'];
const COLORS = ['g', 'rg', 'k', 'sc', 'scn'];
/** A tint is darker than paper, and light enough to write on. */
const [DARKEST_TINT, LIGHTEST_TINT] = [0.4, 0.97];

/** Of gray, red-green-blue and the four inks; tints of special colours count as gray. */
function lightOf(parts: readonly number[]): number {
  if (parts.length === 3) return 0.3 * parts[0] + 0.59 * parts[1] + 0.11 * parts[2];
  if (parts.length === 4) return (1 - parts[3]) * (1 - 0.3 * parts[0] - 0.59 * parts[1] - 0.11 * parts[2]);
  return parts[0] ?? 0;
}

/** `start` is what everything is drawn through. */
function findPaintedPaths(ops: readonly ContentOp[], start: Matrix): PaintedPath[] {
  const painted: PaintedPath[] = [];
  let now = { ctm: start, light: 0 };
  const saved: (typeof now)[] = [];
  let paths: { points: Point[]; curves: number }[] = [];
  for (const { operator, operands } of ops) {
    const pointAt = (x: number, y: number) =>
      transformPoint(now.ctm, [operandNumber(operands[x]), operandNumber(operands[y])]);
    const curve = CURVES[operator];
    const path = paths.at(-1);
    // Drawings consist of these by the ten thousand.
    if (operator === 'l') path?.points.push(pointAt(0, 1));
    else if (operator === 'm') paths.push({ points: [pointAt(0, 1)], curves: 0 });
    else if (operator === 'q') saved.push(now);
    else if (operator === 'Q') now = saved.pop() ?? now;
    else if (operator === 'cm') now = { ...now, ctm: multiplyMatrix(operandsMatrix(operands), now.ctm) };
    else if (COLORS.includes(operator)) now = { ...now, light: lightOf(operands.map(operandNumber)) };
    else if (operator === 're') {
      const [x, y, width, height] = operands.map(operandNumber);
      const corners: Point[] = [
        [x, y],
        [x + width, y],
        [x + width, y + height],
        [x, y + height],
      ];
      paths.push({ points: corners.map((corner) => transformPoint(now.ctm, corner)), curves: 0 });
    } else if (curve && path) {
      path.points.push(pointAt(...curve));
      path.curves++;
    } else if (operator === 'n') paths = [];
    else if (STROKES.includes(operator) || FILLS.includes(operator)) {
      const look = { stroked: STROKES.includes(operator), light: FILLS.includes(operator) ? now.light : undefined };
      const isRim = !look.stroked && paths.length === 2 && paths.every(({ curves }) => curves > 0);
      painted.push(...paths.map((path) => ({ ...path, ...look, isRim })));
      paths = [];
    }
  }
  return painted;
}

function isCircle({ points, curves }: PaintedPath): boolean {
  const [first, last] = [points[0], points[points.length - 1]];
  if (curves < 4 || Math.hypot(first[0] - last[0], first[1] - last[1]) > 1) return false;
  const { x1, y1, x2, y2 } = boundingBox(points);
  const radius = (x2 - x1) / 2;
  const isOn = ([x, y]: Point) => Math.abs(Math.hypot(x - (x1 + x2) / 2, y - (y1 + y2) / 2) - radius) < 0.1 * radius;
  return points.every(isOn);
}

/** In points. */
const [SMALLEST_ROUNDED_BOX, LARGEST_CORNER] = [12, 10];

/** All of its outline lies on its sides, but for the corners. */
function isRoundedBox({ points, curves, stroked, isRim }: PaintedPath): boolean {
  if (curves < 4 || !(stroked || isRim)) return false;
  const { x1, y1, x2, y2 } = boundingBox(points);
  const corner = Math.min(LARGEST_CORNER, (y2 - y1) / 2 + 0.1);
  const isOnOutline = ([x, y]: Point) => {
    const [across, down] = [Math.min(x - x1, x2 - x), Math.min(y - y1, y2 - y)];
    return Math.min(across, down) < 0.1 || Math.max(across, down) <= corner;
  };
  const isLarge = x2 - x1 > 2 * SMALLEST_ROUNDED_BOX && y2 - y1 >= SMALLEST_ROUNDED_BOX;
  return isLarge && points.every(isOnOutline);
}

/** What may be written on is at least this light; in points, a place is as high and as wide. */
const [DARKEST_PLACE, LIGHTEST_PLACE] = [0.8, 0.99];
const [LOWEST_PLACE, HIGHEST_PLACE, NARROWEST_PLACE] = [12, 60, 22];

/** A pale area of the size of a line or a cell is a place to write on, or part of a table in stripes. */
function isTintedPlace({ points, curves, stroked, light = 0 }: PaintedPath): boolean {
  if (stroked || curves > 0 || points.length < 4 || points.length > 5) return false;
  const { x1, y1, x2, y2 } = boundingBox(points);
  const isSized = y2 - y1 >= LOWEST_PLACE && y2 - y1 <= HIGHEST_PLACE && x2 - x1 >= NARROWEST_PLACE;
  return isSized && light >= DARKEST_PLACE && light <= LIGHTEST_PLACE;
}

/** In points. */
const LARGEST_ARROW_HEAD = 16;

/** A filled triangle, as at the ends of a dimension. */
function isArrowHead({ points, curves, light }: PaintedPath): boolean {
  if (light === undefined || curves > 0 || points.length < 3 || points.length > 4) return false;
  const [first, last] = [points[0], points[points.length - 1]];
  if (points.length === 4 && Math.hypot(first[0] - last[0], first[1] - last[1]) > 0.1) return false;
  const { x1, y1, x2, y2 } = boundingBox(points);
  return Math.max(x2 - x1, y2 - y1) <= LARGEST_ARROW_HEAD;
}

function findWhiteBoxes(paths: readonly PaintedPath[]): Box[] {
  const grounds: Box[] = [];
  const found: Box[] = [];
  for (const { points, curves, light } of paths) {
    if (light === undefined || curves > 0 || points.length > 5 || points.length < 4) continue;
    const box = boundingBox(points);
    if (light > DARKEST_TINT && light < LIGHTEST_TINT) grounds.push(box);
    else if (light >= LIGHTEST_TINT) {
      const area = boxArea(box);
      const isOnTint = grounds.some((ground) => boxArea(ground) > 1.2 * area && overlapArea(ground, box) > 0.98 * area);
      if (isOnTint && Math.min(box.x2 - box.x1, box.y2 - box.y1) >= 6) found.push(box);
    }
  }
  return found;
}

export function findPaintedPlaces(
  ops: readonly ContentOp[],
  start: Matrix = IDENTITY_MATRIX,
): { circles: Box[]; roundedBoxes: Box[]; tintedPlaces: Box[]; whiteBoxes: Box[]; arrowHeads: Box[] } {
  const paths = findPaintedPaths(ops, start);
  const circles = paths.filter((path) => path.stroked && isCircle(path)).map(({ points }) => boundingBox(points));
  const roundedBoxes = paths.filter(isRoundedBox).map(({ points }) => boundingBox(points));
  const tintedPlaces = paths.filter(isTintedPlace).map(({ points }) => boundingBox(points));
  const arrowHeads = paths.filter(isArrowHead).map(({ points }) => boundingBox(points));
  const whiteBoxes = findWhiteBoxes(paths);
  return { circles: circles.filter(isCheckCell), roundedBoxes, tintedPlaces, whiteBoxes, arrowHeads };
}

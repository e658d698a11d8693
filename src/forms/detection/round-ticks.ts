/** Drawn circles that are ticked like boxes. */

import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { operandNumber, operandsMatrix } from '../../pdf/content/operands.ts';
import { IDENTITY_MATRIX, type Matrix, multiplyMatrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import { isCheckCell } from './word-boxes.ts';

/** The operands with the end of a curve. */
const CURVES: Partial<Record<string, [number, number]>> = { c: [4, 5], v: [2, 3], y: [2, 3] };
const STROKES = ['S', 's', 'B', 'B*', 'b', 'b*'];
/**
 * `n` ends a path without painting it, so it belongs here but not among the strokes.
 */
const PAINTS = [...STROKES, 'f', 'F', 'f*', 'n'];

/**
 * Holds one subpath, as each `m` begins another. `points` are its start and the ends of its lines
 * and curves, already transformed; control points are left out.
 */
interface Path {
  points: Point[];
  curves: number;
}

function isCircle({ points, curves }: Path): boolean {
  const [first, last] = [points[0], points[points.length - 1]];
  if (curves < 4 || Math.hypot(first[0] - last[0], first[1] - last[1]) > 1) return false;
  const { x1, y1, x2, y2 } = boundingBox(points);
  // Half the width serves as radius for both directions, which rules out ellipses: at 20 wide and
  // 10 high, the top lies 5 from the centre instead of 10, and only less than 1 may be missing. A
  // path without width fails too, as no distance is below 0.
  const radius = (x2 - x1) / 2;
  const isOn = ([x, y]: Point) => Math.abs(Math.hypot(x - (x1 + x2) / 2, y - (y1 + y2) / 2) - radius) < 0.1 * radius;
  return points.every(isOn);
}

/** `start` is what everything is drawn through. */
export function findRoundTicks(ops: readonly ContentOp[], start: Matrix = IDENTITY_MATRIX): Box[] {
  const found: Box[] = [];
  const saved: Matrix[] = [];
  let ctm = start;
  let paths: Path[] = [];
  for (const { operator, operands } of ops) {
    const numbers = operands.map(operandNumber);
    // Points are transformed as they are read, so a later `cm` or `Q` doesn't move them.
    const pointAt = (x: number, y: number) => transformPoint(ctm, [numbers[x], numbers[y]]);
    const curve = CURVES[operator];
    if (operator === 'q') saved.push(ctm);
    else if (operator === 'Q') ctm = saved.pop() ?? start;
    else if (operator === 'cm') ctm = multiplyMatrix(operandsMatrix(operands), ctm);
    else if (operator === 'm') paths.push({ points: [pointAt(0, 1)], curves: 0 });
    else if (operator === 'l') paths.at(-1)?.points.push(pointAt(0, 1));
    else if (curve && paths.length > 0) {
      const path = paths[paths.length - 1];
      path.points.push(pointAt(...curve));
      path.curves++;
    } else if (PAINTS.includes(operator)) {
      if (STROKES.includes(operator)) {
        found.push(...paths.filter(isCircle).map(({ points }) => boundingBox(points)));
      }
      // Filled and unpainted paths are dropped here as well, or the next stroke would count them.
      paths = [];
    }
  }
  return found.filter(isCheckCell);
}

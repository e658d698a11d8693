/** The sheet's corners in a photo, and the perspective that makes a rectangle of them. */

import type { Point } from '../../pdf/geometry/matrix.ts';

/** In pixels of the photo: top left, top right, bottom right, bottom left. */
export type Corners = readonly [Point, Point, Point, Point];

export const CORNER_NAMES = ['oben links', 'oben rechts', 'unten rechts', 'unten links'];

const ON_ONE_LINE = 'Die Ecken liegen auf einer Linie.';
const SMALLEST_PIVOT = 1e-12;

export function defaultCorners(width: number, height: number, inset = 0.04): Corners {
  const [x, y] = [width * inset, height * inset];
  return [
    [x, y],
    [width - x, y],
    [width - x, height - y],
    [x, height - y],
  ];
}

/** Gauss-Jordan elimination with partial pivoting. */
function solveLinearSystem(coefficients: readonly number[][], values: readonly number[]): number[] {
  const rows = coefficients.map((row, index) => [...row, values[index]]);
  const count = rows.length;
  for (let column = 0; column < count; column++) {
    let best = column;
    for (let row = column + 1; row < count; row++) {
      if (Math.abs(rows[row][column]) > Math.abs(rows[best][column])) best = row;
    }
    const pivot = rows[best];
    if (Math.abs(pivot[column]) < SMALLEST_PIVOT) throw new Error(ON_ONE_LINE);
    [rows[column], rows[best]] = [pivot, rows[column]];
    for (const row of rows) {
      if (row === pivot) continue;
      const factor = row[column] / pivot[column];
      for (let at = column; at <= count; at++) row[at] -= factor * pivot[at];
    }
  }
  return rows.map((row, index) => row[count] / row[index]);
}

/** Nine numbers, row by row, that take each source corner to its target. */
export function homographyFromQuads(source: Corners, target: Corners): number[] {
  const rows = source.flatMap(([x, y], corner) => {
    const [u, v] = target[corner];
    return [
      [x, y, 1, 0, 0, 0, -u * x, -u * y],
      [0, 0, 0, x, y, 1, -v * x, -v * y],
    ];
  });
  return [...solveLinearSystem(rows, target.flat()), 1];
}

export function applyHomography(h: readonly number[], [x, y]: Point): Point {
  const w = h[6] * x + h[7] * y + h[8];
  return [(h[0] * x + h[1] * y + h[2]) / w, (h[3] * x + h[4] * y + h[5]) / w];
}

/** Fails for corners that no sheet can have. Rounding lets the equations of some of these pass, with a smear for a page. */
export function checkCorners(corners: Corners): void {
  const bends = corners.map(([x, y], index) => {
    const [[ax, ay], [bx, by]] = [corners[(index + 1) % 4], corners[(index + 3) % 4]];
    return (ax - x) * (by - y) - (ay - y) * (bx - x);
  });
  if (bends.some((bend) => Math.abs(bend) < 1)) throw new Error(ON_ONE_LINE);
  if (bends.some((bend) => bend * bends[0] < 0)) throw new Error('Die Ecken umschließen kein Blatt.');
}

export function outputSizeForQuad(corners: Corners, maximum = 2480): [width: number, height: number] {
  const edge = (from: number, to: number) =>
    Math.hypot(corners[to][0] - corners[from][0], corners[to][1] - corners[from][1]);
  const [width, height] = [Math.max(edge(0, 1), edge(3, 2)), Math.max(edge(0, 3), edge(1, 2))];
  return fitSize(width, height, maximum);
}

/** Whole pixels, scaled down until the longer side fits. */
export function fitSize(width: number, height: number, maximum: number): [width: number, height: number] {
  const scale = Math.min(1, maximum / Math.max(width, height));
  return [Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale))];
}

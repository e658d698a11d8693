/** Rectangles in page space: [x1, y1, x2, y2] in points, y upwards. Files may give the corners in any order. */

export type Rect = [x1: number, y1: number, x2: number, y2: number];

/**
 * The same four numbers by name, x1 ≤ x2 and y1 ≤ y2: only for records that are a rectangle and more, such as the
 * cells, words and slots of a page. Everything else takes a `Rect`.
 */
export interface Box {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

export function normalizeRect([x1, y1, x2, y2]: readonly number[]): Rect {
  return [Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2)];
}

/** The smallest rectangle that holds all the points. */
export function boundingRect(points: readonly (readonly [x: number, y: number])[]): Rect {
  // Not with spread arguments: a path of a map has more points than a call takes.
  return points.reduce<Rect>(
    ([x1, y1, x2, y2], [x, y]) => [Math.min(x1, x), Math.min(y1, y), Math.max(x2, x), Math.max(y2, y)],
    [Infinity, Infinity, -Infinity, -Infinity],
  );
}

export function boundingBox(points: readonly (readonly [x: number, y: number])[]): Box {
  const [x1, y1, x2, y2] = boundingRect(points);
  return { x1, y1, x2, y2 };
}

export function growRect([x1, y1, x2, y2]: readonly number[], margin: number): Rect {
  return [x1 - margin, y1 - margin, x2 + margin, y2 + margin];
}

/** Rectangles that only touch don't overlap. */
export function rectsOverlap(a: Rect, b: Rect): boolean {
  return a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];
}

/** Counter-clockwise from the lower left. */
export function cornersOf([x1, y1, x2, y2]: readonly number[]): [x: number, y: number][] {
  return [
    [x1, y1],
    [x2, y1],
    [x2, y2],
    [x1, y2],
  ];
}

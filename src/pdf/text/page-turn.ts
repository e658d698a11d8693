/**
 * Pages that are shown turned, as they are read: everything is turned around the page's origin until its text runs
 * from left to right. Places found that way are turned back before anyone else sees them.
 */

import { IDENTITY_MATRIX, type Matrix, type Point, transformPoint } from '../geometry/matrix.ts';
import type { Box } from '../geometry/rect.ts';
import type { PageTextItem } from './page-text-items.ts';

/** How far the page is turned clockwise when it is shown, in degrees. */
export type PageTurn = 0 | 90 | 180 | 270;

export function pageTurn(degrees: number): PageTurn {
  return ((((Math.round(degrees / 90) % 4) + 4) % 4) * 90) as PageTurn;
}

/** What turns things back. */
export function oppositeTurn(turn: PageTurn): PageTurn {
  return pageTurn(-turn);
}

/** From the page's space to the page as it is read. */
export const TURN_MATRICES: Record<PageTurn, Matrix> = {
  0: IDENTITY_MATRIX,
  90: [0, -1, 1, 0, 0, 0],
  180: [-1, 0, 0, -1, 0, 0],
  270: [0, 1, -1, 0, 0, 0],
};

export function turnPoint(point: Point, turn: PageTurn): Point {
  return transformPoint(TURN_MATRICES[turn], point);
}

export function turnBox<T extends Box>(box: T, turn: PageTurn): T {
  const [ax, ay] = turnPoint([box.x1, box.y1], turn);
  const [bx, by] = turnPoint([box.x2, box.y2], turn);
  return { ...box, x1: Math.min(ax, bx), y1: Math.min(ay, by), x2: Math.max(ax, bx), y2: Math.max(ay, by) };
}

export function turnItem(item: PageTextItem, turn: PageTurn): PageTextItem {
  if (!turn || !item.transform) return item;
  const [a, b, c, d, x, y] = item.transform;
  const pairs: Point[] = [
    [a, b],
    [c, d],
    [x, y],
  ];
  return { ...item, transform: pairs.flatMap((pair) => turnPoint(pair, turn)) };
}

/** What a press, a drag or a series of clicks on a page means. Screen points are pixels inside the page element. */

import { boundingRect } from '../../pdf/geometry/rect.ts';
import { CLICK_SLOP, type PagePoint, type PlacementMode, type PlacePick } from './placement-mode.ts';

/** [x, y] in pixels from the page element's top left corner. */
export type ScreenPoint = [number, number];

/** The page's part in a pick: converts its pixels to PDF units. */
export interface PlacePage {
  page: number;
  scale: number;
  toPdf: (point: ScreenPoint) => PagePoint;
}

const SNAP_ANGLE = Math.PI / 4;
const DOUBLE_CLICK_MS = 400;
const DOUBLE_CLICK_SLOP = 6;

const distance = ([x1, y1]: ScreenPoint, [x2, y2]: ScreenPoint) => Math.hypot(x2 - x1, y2 - y1);
const signOf = (value: number) => (value < 0 ? -1 : 1);

/** With Shift, lines snap to steps of 45° and boxes become squares. */
export function constrainPlacePoint(
  { preview = 'rect' }: PlacementMode,
  start: ScreenPoint,
  current: ScreenPoint,
  shift: boolean,
): ScreenPoint {
  if (!shift) return current;
  const [dx, dy] = [current[0] - start[0], current[1] - start[1]];
  if (preview === 'line' || preview === 'arrow') {
    const angle = Math.round(Math.atan2(dy, dx) / SNAP_ANGLE) * SNAP_ANGLE;
    const length = Math.hypot(dx, dy);
    return [start[0] + Math.cos(angle) * length, start[1] + Math.sin(angle) * length];
  }
  if (preview === 'rect' || preview === 'ellipse') {
    const side = Math.max(Math.abs(dx), Math.abs(dy));
    return [start[0] + side * signOf(dx), start[1] + side * signOf(dy)];
  }
  return current;
}

/** `slop` in pixels: a shorter drag is a click. */
export function pickOfDrag(
  { page, scale, toPdf }: PlacePage,
  from: ScreenPoint,
  to: ScreenPoint,
  slop = CLICK_SLOP,
): PlacePick {
  const [start, end] = [toPdf(from), toPdf(to)];
  return { page, rect: boundingRect([start, end]), start, end, scale, click: distance(from, to) < slop };
}

/** Null for too few points: a line needs two, an area three. */
export function pickOfPoints(
  { preview }: PlacementMode,
  { page, scale, toPdf }: PlacePage,
  set: ScreenPoint[],
): PlacePick | null {
  if (set.length < (preview === 'polygon' ? 3 : 2)) return null;
  const points = set.map(toPdf);
  return { page, rect: boundingRect(points), start: points[0], end: points.at(-1)!, scale, click: false, points };
}

/** Whether a press is the second click of the one that set the last point, and so ends the series. */
export function endsSeries(last: ScreenPoint | undefined, lastTime: number, point: ScreenPoint, time: number): boolean {
  return last !== undefined && time - lastTime < DOUBLE_CLICK_MS && distance(last, point) < DOUBLE_CLICK_SLOP;
}

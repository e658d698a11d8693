/** Where text that is being typed stands on the screen, and how movements on the screen read on the page. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { offsetInContainer } from '../../viewer/overlays/overlay-root.ts';
import { getPageView, getViewer, type PageView, pixelsPerPoint } from '../../viewer/registry.ts';

/** A place on a page: start of the baseline, text size, and the box the text belongs in. */
export interface PagePlace {
  /** Counts from 1. */
  page: number;
  x: number;
  y: number;
  size: number;
  cell: Box | null;
  /** Direction of the text on the page: degrees, against the clock. */
  angle: number;
}

/** Pixels in the scrolled content of the view. */
export interface PlacementGeometry {
  left: number;
  baseline: number;
  sizePx: number;
  /** Direction of the text on the screen: radians, with the clock. */
  turn: number;
  cell: { left: number; top: number; width: number; height: number } | null;
}

/** Null while the page isn't there. */
export function placementGeometry(
  viewId: string,
  { page, x, y, size, cell, angle }: PagePlace,
): PlacementGeometry | null {
  const viewer = getViewer(viewId);
  const view = getPageView(viewer, page);
  if (!viewer || !view) return null;
  const offset = offsetInContainer(viewer.container, view.div);
  const toScreen = (pageX: number, pageY: number) => {
    const [left, top] = view.viewport.convertToViewportPoint(pageX, pageY);
    return { left: left + offset.x, top: top + offset.y };
  };
  const start = toScreen(x, y);
  const radians = (angle * Math.PI) / 180;
  const ahead = toScreen(x + Math.cos(radians), y + Math.sin(radians));
  return {
    left: start.left,
    baseline: start.top,
    sizePx: size * pixelsPerPoint(view.viewport),
    turn: Math.atan2(ahead.top - start.top, ahead.left - start.left),
    cell: cell && boxBetween(toScreen(cell.x1, cell.y2), toScreen(cell.x2, cell.y1)),
  };
}

interface ScreenPoint {
  left: number;
  top: number;
}

/** On turned pages the corners change places. */
function boxBetween(a: ScreenPoint, b: ScreenPoint) {
  return {
    left: Math.min(a.left, b.left),
    top: Math.min(a.top, b.top),
    width: Math.abs(a.left - b.left),
    height: Math.abs(a.top - b.top),
  };
}

/** A movement on the screen in pixels as one on the page in points, whatever way the page is turned. */
export function moveOnPage({ viewport }: Pick<PageView, 'viewport'>, dx: number, dy: number): [dx: number, dy: number] {
  const [fromX, fromY] = viewport.convertToPdfPoint(0, 0);
  const [toX, toY] = viewport.convertToPdfPoint(dx, dy);
  return [toX - fromX, toY - fromY];
}

/** The other way round. */
export function moveOnScreen(
  { viewport }: Pick<PageView, 'viewport'>,
  dx: number,
  dy: number,
): [dx: number, dy: number] {
  const [fromX, fromY] = viewport.convertToViewportPoint(0, 0);
  const [toX, toY] = viewport.convertToViewportPoint(dx, dy);
  return [toX - fromX, toY - fromY];
}

/** Where text that is being typed stands on the screen. */

import type { Box } from '../pdf/text/rulings.ts';
import { offsetInContainer } from '../viewer/overlay-root.ts';
import { getPageView, getViewer } from '../viewer/registry.ts';
import type { OpenDocument } from '../workspace/documents/document-store.ts';

/** A place on a page: start of the baseline, text size, and the box the text belongs in. */
export interface PagePlace {
  /** Counts from 1. */
  page: number;
  x: number;
  y: number;
  size: number;
  cell: Box | null;
}

/** Pixels in the scrolled content of the view. */
export interface PlacementGeometry {
  left: number;
  baseline: number;
  sizePx: number;
  cell: { left: number; top: number; width: number; height: number } | null;
}

/** Null while the page isn't there. */
export function placementGeometry(
  document: Pick<OpenDocument, 'id'>,
  { page, x, y, size, cell }: PagePlace,
): PlacementGeometry | null {
  const viewer = getViewer(document.id);
  const view = getPageView(viewer, page);
  if (!viewer || !view) return null;
  const offset = offsetInContainer(viewer.container, view.div);
  const toScreen = (pageX: number, pageY: number) => {
    const [left, top] = view.viewport.convertToViewportPoint(pageX, pageY);
    return { left: left + offset.x, top: top + offset.y };
  };
  const start = toScreen(x, y);
  return {
    left: start.left,
    baseline: start.top,
    sizePx: size * view.viewport.scale,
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

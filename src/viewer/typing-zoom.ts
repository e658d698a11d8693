/** On a touch screen a whole page is too small to type on: it is brought closer before an editor opens. */

import { isTouchScreen } from '../ui/taps.ts';
import { getPageView, getViewer, pixelsPerPoint } from './registry.ts';

/** Pixels. Platforms zoom the window themselves for anything smaller that is typed into. */
const READABLE = 16;
/** Where the text then begins: beside the left edge, above the keyboard. */
const LEFT = 24;
const TOP_SHARE = 0.2;

/** `size` is that of the letters and `point` their start, both in units of the page. `page` counts from 1. */
export function zoomForTyping(
  viewId: string,
  page: number,
  point: readonly [x: number, y: number],
  size: number,
): void {
  const entry = getViewer(viewId);
  const view = getPageView(entry, page);
  if (!entry || !view || !isTouchScreen()) return;
  const factor = READABLE / (size * pixelsPerPoint(view.viewport));
  if (!(factor > 1)) return;
  const { viewer, container } = entry;
  viewer.updateScale({ scaleFactor: factor });
  const [x, y] = view.viewport.convertToViewportPoint(...point);
  const [pageBox, frame] = [view.div.getBoundingClientRect(), container.getBoundingClientRect()];
  container.scrollLeft += pageBox.left + x - frame.left - LEFT;
  container.scrollTop += pageBox.top + y - frame.top - TOP_SHARE * frame.height;
}

/** Whoever goes on to the next place of a form has to see it before typing: on a phone it mostly lies beside the window. */

import { getViewer } from '../../viewer/registry.ts';
import { type PagePlace, placementGeometry } from './placement-geometry.ts';

/** Pixels: what the words about the place need above it, and the handle before it. */
const ROOM = 36;

/** The least movement that shows the part, or where it begins when it is too long. */
function scrolledTo(from: number, seen: number, start: number, length: number): number {
  const end = start + Math.min(length, seen - 2 * ROOM) + ROOM;
  return start - ROOM < from ? start - ROOM : Math.max(from, end - seen);
}

export function bringPlaceIntoSight(documentId: string, place: PagePlace): void {
  const container = getViewer(documentId)?.container;
  const geometry = placementGeometry(documentId, place);
  if (!container || !geometry) return;
  const { left, baseline, sizePx } = geometry;
  const box = geometry.cell ?? { left, top: baseline - sizePx, width: 0, height: 1.3 * sizePx };
  // The keyboard of a touch screen may lie over the pages.
  const { offsetTop = 0, height = innerHeight } = window.visualViewport ?? {};
  const seenHeight = Math.min(container.clientHeight, offsetTop + height - container.getBoundingClientRect().top);
  container.scrollTo({
    left: scrolledTo(container.scrollLeft, container.clientWidth, box.left, box.width),
    top: scrolledTo(container.scrollTop, seenHeight, box.top, box.height),
    behavior: 'instant',
  });
}

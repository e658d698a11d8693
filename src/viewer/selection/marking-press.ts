/** One press of the mouse or pen with a tool that marks text, and what it selects. */

import { quadRect } from '../../pdf/geometry/quad.ts';
import { growRect } from '../../pdf/geometry/rect.ts';
import { hasWaitingChanges } from '../../workspace/documents/document-task.ts';
import { isTextToCome } from '../page-view/freeze-frame.ts';
import { CLICK_SLOP } from '../placing/placement-mode.ts';
import { getViewer, type ViewerEntry } from '../registry.ts';
import { stepsAskedFor } from '../undo-commands.ts';
import { type SeenPlace, seenPlace } from './seen-place.ts';
import { type PageQuads, selectionQuads } from './selection-quads.ts';

export interface MarkingPress {
  event: PointerEvent;
  start: SeenPlace | undefined;
  /**
   * While an edit swaps the pages, the browser selects nothing that lasts. And while other steps wait for the document, the
   * engine would mark before them.
   */
  isEarly: boolean;
}

const isTextMissing = ({ container }: ViewerEntry, { target }: Event) =>
  !!container.querySelector('.pv-freeze') || isTextToCome(target);

/** What people type into selects its own text. */
const FIELD = 'input, textarea, select, [contenteditable]';

/** Null where there is nothing to mark. */
export function beginPress(documentId: string, event: PointerEvent): MarkingPress | null {
  const entry = getViewer(documentId);
  const { target, button, pointerType } = event;
  if (!entry?.container.contains(target as Node) || (target as Element).closest(FIELD)) return null;
  if (button !== 0 || pointerType === 'touch') return null;
  const isBehind = !!stepsAskedFor(documentId) || hasWaitingChanges(documentId);
  return { event, start: seenPlace(entry, event), isEarly: isTextMissing(entry, event) || isBehind };
}

export const isNear = (one: MouseEvent, other: MouseEvent) =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) <= CLICK_SLOP;

/** Points that the selectable text may lie beside the page's own letters. */
const BESIDE = 12;

/** Where the text under the pointer can't be selected for a moment, browsers take the next that can: of another page, perhaps. */
function isWhereMeant(parts: readonly PageQuads[], start: SeenPlace, end: SeenPlace, isDrag: boolean): boolean {
  const quadsOn = (place: SeenPlace) => parts.find(({ page }) => page === place.page)?.quads;
  if (isDrag) return !!(quadsOn(start) ?? quadsOn(end));
  const [x, y] = end.point;
  return !!quadsOn(end)?.some((quad) => {
    const [left, bottom, right, top] = growRect(quadRect(quad), BESIDE);
    return x > left && x < right && y > bottom && y < top;
  });
}

/**
 * What the press has selected once it is released, also on pages whose text the window doesn't have yet. With `isExact`, a
 * drag that begins beside the text selects none.
 */
export async function pressedText(
  documentId: string,
  { event, start, isEarly }: MarkingPress,
  release: MouseEvent,
  isExact: boolean,
): Promise<PageQuads[]> {
  const entry = getViewer(documentId);
  const end = entry && seenPlace(entry, release);
  const selected = selectionQuads(documentId);
  if (!start || !end) return selected;
  const isDrag = !isNear(event, release);
  // An edit may also have come and gone in the middle of a drag.
  const isMissed = isEarly || isTextMissing(entry, release) || !(event.target as Node).isConnected;
  if (!isMissed && (selected.length === 0 || isWhereMeant(selected, start, end, isDrag))) return selected;
  const { clickedText, draggedText } = await import('./text-at-places.ts');
  return isDrag ? draggedText(documentId, start, end, isExact) : clickedText(documentId, end, release.detail);
}

/** Selects, shows, changes and deletes elements. Own texts have more in `text-commands.ts`. */

import { changeText } from '../../editing/own-text/own-text-edits.ts';
import { textPlacementStore } from '../../editing/placement/text-placement.ts';
import { hexToRgb } from '../../pdf/geometry/colors.ts';
import { createStore } from '../../ui/create-store.ts';
import { flashStore } from '../../viewer/overlays/flash-store.ts';
import { goToPage } from '../../viewer/view-commands.ts';
import {
  moveAnnotation,
  readAnnotationStyle,
  setAnnotationRect,
  setAnnotationStyle,
} from '../builders/change-annotation.ts';
import { changeComment, removeComment, rewriteComments } from '../comments/comment-commands.ts';
import { deleteLink } from '../links/link-commands.ts';
import { changedRect, type SeenBox } from './element-geometry.ts';
import type { AnnotationElement, ElementItem } from './element-item.ts';
import { keyEditedInPlace } from './text-commands.ts';

/**
 * The selection of every document in one place, so that the list and the properties below it read
 * the same key.
 */
interface ElementSelectionState {
  /**
   * Keyed by document id. Null and a missing entry both mean that nothing is selected. Keys are
   * held instead of elements, so a newly read list can find its element again.
   */
  byDoc: Record<string, string | null>;
  select: (documentId: string, key: string | null) => void;
}

export const elementSelectionStore = createStore<ElementSelectionState>((set) => ({
  byDoc: {},
  // Copies the map and replaces one entry, so the selections of other documents stay as they are.
  select: (documentId, key) => set(({ byDoc }) => ({ byDoc: { ...byDoc, [documentId]: key } })),
}));

export function showElement(documentId: string, { page, rect }: ElementItem): void {
  goToPage(documentId, page);
  flashStore.getState().show({ docId: documentId, page, rect });
}

/**
 * Takes one of three ways by kind: an own text is emptied, an annotation is removed under a label
 * with its own name, and a link goes through the link commands.
 */
export async function deleteElement(documentId: string, element: ElementItem) {
  const { page, label, key } = element;
  if (element.kind === 'text') {
    // An editor open on this very text is let go first, or it would stay on the page with a draft
    // of what is being deleted.
    if (keyEditedInPlace(documentId) === key) textPlacementStore.getState().set(null);
    return changeText(documentId, page, element.own.id, { text: '' });
  }
  if (element.kind !== 'link') return removeComment(documentId, `${label} löschen`, element);
  // The links behind it move up, and with them their keys.
  const { byDoc, select } = elementSelectionStore.getState();
  // The prefix ends in a colon, so deleting a link whose page is 3 clears a selection like "l:3:…"
  // but leaves "l:30:…" alone. Whichever link of that page was selected, its key could name
  // another one afterwards.
  if (byDoc[documentId]?.startsWith(`l:${element.link.page}:`)) select(documentId, null);
  return deleteLink(documentId, 'Link löschen', element.link);
}

export function changeElementContents(documentId: string, element: AnnotationElement, text: string) {
  return rewriteComments(documentId, [element], text, 'Kommentar ändern');
}

export function changeAnnotationStyle(
  documentId: string,
  element: AnnotationElement,
  { color, opacity, author }: { color?: string; opacity?: number; author?: string },
) {
  // Colour goes before opacity, and the author is what remains. Opacity is compared with
  // undefined, so 0 still counts as a change of opacity.
  const label = color ? 'Farbe ändern' : opacity === undefined ? 'Autor ändern' : 'Deckkraft ändern';
  const style = { color: color ? hexToRgb(color) : undefined, opacity, author };
  return changeComment(documentId, label, [element], (doc) =>
    setAnnotationStyle(doc, element.page - 1, element.id, style),
  );
}

export function moveOrResizeAnnotation(documentId: string, element: AnnotationElement, change: Partial<SeenBox>) {
  const { page, id, sheet } = element;
  // Asks whether the side is named at all, not what it holds. A change with only `left` or `top`
  // is a move.
  const isResized = 'width' in change || 'height' in change;
  return changeComment(documentId, isResized ? 'Größe ändern' : 'Verschieben', [element], (doc) => {
    // Read anew: the step before may still have been on its way when this one was asked for.
    const old = readAnnotationStyle(doc, page - 1, id)?.rect;
    // The annotation may be gone by the time the step runs; then nothing is written.
    if (!old) return false;
    const rect = changedRect(sheet, old, change);
    if (isResized) return setAnnotationRect(doc, page - 1, id, rect);
    // A move is handed on as an offset in page coordinates. On an unturned page whose crop starts
    // at x 10, a rectangle at x 50 with `left: 5` comes to x 15, so the offset is -35 and 0.
    return moveAnnotation(doc, page - 1, id, rect[0] - old[0], rect[1] - old[1]);
  });
}

/** What is selected in a document's view, and where a pointer stands in its text. */

import { getViewer } from '../registry.ts';

/** The selected text, when the selection starts in this view; else an empty text. */
export function selectedViewerText(viewId: string): string {
  const selection = getSelection();
  if (!selection || selection.isCollapsed) return '';
  return getViewer(viewId)?.container.contains(selection.anchorNode) ? selection.toString() : '';
}

/** The caret's place in the text under the pointer, or null where the platform can't tell. */
export function caretRangeAt(event: Pick<PointerEvent, 'clientX' | 'clientY'>): Range | null {
  const { clientX, clientY } = event;
  if ('caretPositionFromPoint' in document) {
    const position = document.caretPositionFromPoint(clientX, clientY);
    if (!position) return null;
    const range = document.createRange();
    range.setStart(position.offsetNode, position.offset);
    return range;
  }
  const older = document as { caretRangeFromPoint?: (x: number, y: number) => Range | null };
  return older.caretRangeFromPoint?.(clientX, clientY) ?? null;
}

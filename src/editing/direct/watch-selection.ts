/** Follows the text that is selected in a view: places the bar above it, and remembers it for the menu. */

import { isTextEntryTarget } from '../../ui/shortcut.ts';
import { overlayRoot } from '../../viewer/overlays/overlay-root.ts';
import { selectedViewerText } from '../../viewer/selection/selection.ts';
import { selectionQuads } from '../../viewer/selection/selection-quads.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { type DirectView, isTextOpen } from './hovered-text.ts';
import type { SelectedText, ShownSelection } from './selected-text-bar.tsx';

export type SelectionPlace = ShownSelection & { version: number };

export interface WatchedSelection {
  /** The last press was a finger's. */
  byFinger(): boolean;
  /** What is selected; else what was until a moment ago at this point of the window. */
  selectedAt(x: number, y: number): SelectedText | null;
  /** What was measured on the screen no longer lies where it did. */
  forget(): void;
}

export function watchSelection(
  { documentId, viewId, viewer: { container }, signal }: DirectView,
  showsBar: boolean,
  setBar: (place: SelectionPlace | null) => void,
): WatchedSelection {
  let isPressed = false;
  let byFinger = false;
  /** A right-click may clear the selection before its menu opens. */
  let last: (SelectedText & { rects: DOMRect[]; version: number }) | null = null;
  const version = () => getDocument(documentId)?.version ?? 0;

  const updateBar = () => {
    const selection = getSelection();
    const anchor = selection?.anchorNode;
    const element = anchor instanceof Element ? anchor : (anchor?.parentElement ?? null);
    const parts = selection?.isCollapsed === false && !isTextEntryTarget(element) ? selectionQuads(viewId) : [];
    if (!selection || parts.length === 0 || isTextOpen()) return setBar(null);
    const rect = selection.getRangeAt(0).getBoundingClientRect();
    const root = overlayRoot(container).getBoundingClientRect();
    const middle = rect.left + rect.width / 2;
    const place = { x: middle - root.left, y: rect.top - root.top, height: rect.height, byFinger };
    setBar({ ...place, parts, text: selectedViewerText(viewId), version: version() });
  };
  /** Whether there was something to remember. */
  const remember = () => {
    const selection = getSelection();
    if (!selection || selection.isCollapsed || !container.contains(selection.anchorNode)) return false;
    const parts = selectionQuads(viewId);
    if (parts.length === 0) return false;
    const rects = [...selection.getRangeAt(0).getClientRects()];
    last = { parts, text: selectedViewerText(viewId), rects, version: version() };
    return true;
  };
  const forget = () => {
    last = null;
  };

  container.addEventListener('scroll', forget, { signal });
  container.addEventListener(
    'pointerdown',
    (event) => {
      if (event.target instanceof Element && event.target.closest('.pv-selection-bar')) return;
      isPressed = true;
      byFinger = event.pointerType === 'touch';
      setBar(null);
    },
    { signal },
  );
  // A drag may end beside the view, and a finger that selects is taken over by the platform.
  const release = () => {
    // The selection is final only after this event.
    if (isPressed && showsBar) setTimeout(updateBar);
    isPressed = false;
  };
  document.addEventListener('pointerup', release, { signal });
  document.addEventListener('pointercancel', release, { signal });
  document.addEventListener(
    'selectionchange',
    () => {
      if (getSelection()?.isCollapsed !== false) return setBar(null);
      if (remember() && !isPressed && showsBar) updateBar();
    },
    { signal },
  );
  remember();

  return {
    byFinger: () => byFinger,
    selectedAt(x, y) {
      const parts = selectionQuads(viewId);
      if (parts.length > 0) return { parts, text: selectedViewerText(viewId) };
      const isOnLast = last?.rects.some(
        ({ left, right, top, bottom }) => x >= left - 2 && x <= right + 2 && y >= top - 2 && y <= bottom + 2,
      );
      return isOnLast && last?.version === version() ? last : null;
    },
    forget,
  };
}

/**
 * While the edit tool changes images, every image on the drawn pages gets a box to take hold of. With any other tool only
 * a picture that was just placed does, until the person presses elsewhere.
 */

import { useCallback, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { drawnPages, usePageMovements } from '../../viewer/overlays/drawn-pages.ts';
import { overlayRoot } from '../../viewer/overlays/overlay-root.ts';
import { getViewer } from '../../viewer/registry.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { useEditMode } from '../edit-mode.ts';
import { editToolStore } from '../edit-tool-store.ts';
import { writeMove } from './image-moves.ts';
import { type ImageSelection, PageImageOverlays } from './page-image-overlays.tsx';
import './images.css';

/** On the view: the layers above the pages take no pointer events. */
const ACTIVE_CLASS = 'pv-textedit';

/** On everything that belongs to the images: a press elsewhere ends the selection. */
const IMAGE_CONTROL = 'pv-image-control';

export function ImageEditOverlay({ documentId, viewId }: ViewPartProps) {
  const all = useEditMode(documentId) === 'image';
  const isPlaced = editToolStore(({ placedIn }) => placedIn === documentId);
  return all || isPlaced ? <ImageLayers key={String(all)} documentId={documentId} viewId={viewId} all={all} /> : null;
}

const endPlacing = () => editToolStore.getState().set({ placedIn: null });

function ImageLayers({ documentId, viewId, all }: ViewPartProps & { all: boolean }) {
  const doc = documentStore(({ docs }) => docs.find(({ id }) => id === documentId));
  const isActive = documentStore(({ active }) => active === documentId);
  const focus = editToolStore(({ imageFocus }) => imageFocus);
  const [selection, setSelection] = useState<ImageSelection | null>(null);
  const select = useCallback((next: ImageSelection | null) => {
    setSelection(next);
    if (!next) endPlacing();
  }, []);
  /** Pages keep their boxes while an edit swaps the document: the selected one has the keyboard. */
  const lastPages = useRef<number[]>([]);
  usePageMovements(viewId);
  const viewer = getViewer(viewId);

  useEffect(() => {
    if (!focus || !isActive) return;
    select(focus);
    editToolStore.getState().set({ imageFocus: null });
  }, [focus, isActive, select]);

  useEffect(() => {
    const container = viewer?.container;
    if (!container) return;
    // With one picture to take hold of, the press that leaves it is already meant for a field or a text.
    if (all) container.classList.add(ACTIVE_CLASS);
    const listening = new AbortController();
    const press = ({ target }: PointerEvent) => {
      if (target instanceof Element && !target.closest(`.${IMAGE_CONTROL}`)) select(null);
    };
    container.addEventListener('pointerdown', press, { signal: listening.signal });
    // Whatever is pressed next, an undo among it, finds the move written.
    const writeFirst = () => void writeMove(documentId);
    document.addEventListener('pointerdown', writeFirst, { capture: true, signal: listening.signal });
    return () => {
      listening.abort();
      if (all) container.classList.remove(ACTIVE_CLASS);
    };
  }, [viewer, documentId, select, all]);

  if (!viewer || !doc) return null;
  const drawn = drawnPages(viewId).map(({ page }) => page);
  const kept = lastPages.current.filter((page) => drawn.length === 0 || page === selection?.page);
  const pages = [...new Set([...drawn, ...kept])].filter((page) => page <= doc.proxy.numPages).sort((a, b) => a - b);
  lastPages.current = pages;
  return createPortal(
    pages.map((page) => (
      <PageImageOverlays
        key={page}
        doc={doc}
        viewId={viewId}
        page={page}
        selection={selection}
        select={select}
        all={all}
      />
    )),
    overlayRoot(viewer.container),
  );
}

/** Marks the places of flat forms where nothing is written yet. A click goes through to the page. */

import { useCallback, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { loadPageSlots } from '../../forms/slots/page-slots.ts';
import type { Slot } from '../../forms/slots/slot.ts';
import { drawnPages, usePageMovements } from '../../viewer/overlays/drawn-pages.ts';
import { offsetInContainer, overlayRoot } from '../../viewer/overlays/overlay-root.ts';
import { getPageView, getViewer, type ViewerEntry } from '../../viewer/registry.ts';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { useEditablePages } from '../edit-mode.ts';
import { slotsShownStore } from './slots-shown.ts';
import '../text-editors/text-editors.css';

/**
 * The boxes are mounted only while they are wanted and the pages can be edited, so no search runs
 * otherwise. Hiding them unmounts SlotBoxes, which also ends a search under way.
 */
export function SlotOverlay(props: ViewPartProps) {
  const isShown = slotsShownStore((state) => state.isShown);
  const isEditable = useEditablePages(props.documentId);
  return isShown && isEditable ? <SlotBoxes {...props} /> : null;
}

interface FoundSlots {
  /**
   * The document's version that was searched; the slots are drawn only as long as it is the
   * current one.
   */
  version: number;
  pages: { page: number; slots: Slot[] }[];
}

function SlotBoxes({ documentId, viewId }: ViewPartProps) {
  const version = documentStore(({ docs }) => docs.find(({ id }) => id === documentId)?.version);
  const [found, setFound] = useState<FoundSlots | null>(null);
  // Number of the latest search. It is a ref because raising it must not cause a render.
  const running = useRef(0);

  const find = useCallback(async () => {
    // Raising the number makes every earlier search stop at its next check.
    running.current++;
    const run = running.current;
    const record = getDocument(documentId);
    if (!record) return;
    const pages = [];
    // Page after page, so that the first ones appear soon and the rest holds up nothing.
    for (const { page } of drawnPages(viewId)) {
      // Filled slots and those marked as rest are left out. A page that fails to load counts as
      // one without slots and doesn't end the search.
      const slots = await loadPageSlots(record, page).then(
        (pageSlots) => pageSlots.slots.filter(({ filled, isRest }) => !filled && !isRest),
        () => [],
      );
      // Checked after each wait, so that an outdated search can't overwrite the result of a newer
      // one.
      if (run !== running.current) return;
      pages.push({ page, slots });
    }
    setFound({ version: record.version, pages });
  }, [documentId, viewId]);
  usePageMovements(viewId, find);
  useEffect(() => {
    void find();
    return () => {
      // Also stops a search that would otherwise set state after unmounting.
      running.current++;
    };
  }, [find]);

  const viewer = getViewer(viewId);
  // After an edit the old boxes disappear at once instead of marking places that may have moved or
  // been filled.
  if (!viewer || found?.version !== version) return null;
  return createPortal(
    found?.pages.map(({ page, slots }) => <PageSlotBoxes key={page} viewer={viewer} page={page} slots={slots} />),
    overlayRoot(viewer.container),
  );
}

function PageSlotBoxes({ viewer, page, slots }: { viewer: ViewerEntry; page: number; slots: readonly Slot[] }) {
  const view = getPageView(viewer, page);
  if (!view || slots.length === 0) return null;
  const offset = offsetInContainer(viewer.container, view.div);
  return slots.map(({ x1, y1, x2, y2, kind, label }, index) => {
    // The page counts upwards and the screen downwards, so the upper left corner is x1 with y2. On
    // turned pages the corners change places, hence the minimum and the absolute difference below:
    // 200 and 150 give left 150, width 50.
    const [ax, ay] = view.viewport.convertToViewportPoint(x1, y2);
    const [bx, by] = view.viewport.convertToViewportPoint(x2, y1);
    return (
      <div
        key={index}
        aria-hidden
        title={label}
        className={`pv-slot pv-slot-${kind}`}
        style={{
          left: Math.min(ax, bx) + offset.x,
          top: Math.min(ay, by) + offset.y,
          width: Math.abs(ax - bx),
          height: Math.abs(ay - by),
        }}
      />
    );
  });
}

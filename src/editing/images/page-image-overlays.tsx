/** The boxes of one page's images. */

import { useEffect, useRef } from 'react';
import { offsetInContainer } from '../../viewer/overlays/overlay-root.ts';
import { getPageView, getViewer } from '../../viewer/registry.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { ImageBox, type PagePlace } from './image-box.tsx';
import { frameCenter } from './image-geometry.ts';
import { usePageImages } from './use-page-images.ts';

/** Points between the selection and the middle of the image it means. */
const REACH = 4;

/** The page (1-based) and the middle of the selected image, which stays true when the document changes. */
export interface ImageSelection {
  page: number;
  at: readonly [x: number, y: number];
}

interface PageImageOverlaysProps {
  doc: OpenDocument;
  viewId: string;
  /** 1-based. */
  page: number;
  selection: ImageSelection | null;
  select: (selection: ImageSelection | null) => void;
  /** False shows a box only around the selected image. */
  all: boolean;
}

export function PageImageOverlays({ doc, viewId, page, selection, select, all }: PageImageOverlaysProps) {
  const pageImages = usePageImages(doc, page);
  const lastPlace = useRef<PagePlace | null>(null);
  const last = useRef<{ index: number; selection: ImageSelection | null }>({ index: -1, selection: null });
  const viewer = getViewer(viewId);
  const view = getPageView(viewer, page);
  // While the document is swapped there is no page for a moment.
  if (viewer && view?.viewport && view.div.isConnected) {
    lastPlace.current = { viewport: view.viewport, offset: offsetInContainer(viewer.container, view.div) };
  }

  const distances = pageImages.images.map(({ frame }) => {
    const [x, y] = frameCenter(frame);
    return selection?.page === page ? Math.hypot(x - selection.at[0], y - selection.at[1]) : Number.POSITIVE_INFINITY;
  });
  const nearest = Math.min(...distances);
  const selected = nearest < REACH ? distances.lastIndexOf(nearest) : -1;

  // An undo may take the selected image far away; its place in the order stays. One that was just placed is still to come.
  useEffect(() => {
    const image = pageImages.images[last.current.index];
    if (selected >= 0) last.current = { index: selected, selection };
    else if (last.current.selection !== selection) last.current = { index: -1, selection: null };
    else if (image && selection) select({ page, at: frameCenter(image.frame) });
  });

  const place = lastPlace.current;
  if (!place) return null;
  return pageImages.images.map(
    (image, index) =>
      (all || index === selected) && (
        <ImageBox
          // An image has no name of its own; its place in the order stays.
          key={index}
          viewId={viewId}
          page={page}
          image={image}
          place={place}
          pageImages={pageImages}
          isSelected={index === selected}
          select={(at) => select(at && { page, at })}
        />
      ),
  );
}

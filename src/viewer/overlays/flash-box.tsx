/** The box that marks for a moment the place to which a panel has jumped. */

import { useEffect } from 'react';
import { createPortal } from 'react-dom';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { getPageView, getViewer } from '../registry.ts';
import { usePageMovements } from './drawn-pages.ts';
import { flashStore } from './flash-store.ts';
import { offsetInContainer, overlayRoot } from './overlay-root.ts';

/** Milliseconds. */
const SHOWN = 1800;
/** Pixels around the place. */
const MARGIN = 4;

/** A page that is longer than the window starts at its top. Outside the component, so that it runs once for each box. */
const bringIntoView = (box: HTMLElement | null) => box?.scrollIntoView({ block: 'nearest', inline: 'nearest' });

export function FlashBox({ documentId, viewId }: ViewPartProps) {
  const flash = flashStore((state) => (state.flash?.docId === documentId ? state.flash : null));
  usePageMovements(viewId);
  useEffect(() => {
    if (!flash) return;
    const timer = setTimeout(() => flashStore.getState().clear(), SHOWN);
    return () => clearTimeout(timer);
  }, [flash]);

  const viewer = getViewer(viewId);
  const view = flash && getPageView(viewer, flash.page);
  if (!viewer || !view) return null;
  const [x1, y1, x2, y2] = flash.rect;
  const [ax, ay] = view.viewport.convertToViewportPoint(x1, y1);
  const [bx, by] = view.viewport.convertToViewportPoint(x2, y2);
  const offset = offsetInContainer(viewer.container, view.div);
  return createPortal(
    <div
      key={flash.at}
      ref={bringIntoView}
      aria-hidden
      className="pv-flash"
      style={{
        left: Math.min(ax, bx) + offset.x - MARGIN,
        top: Math.min(ay, by) + offset.y - MARGIN,
        width: Math.abs(ax - bx) + 2 * MARGIN,
        height: Math.abs(ay - by) + 2 * MARGIN,
      }}
    />,
    overlayRoot(viewer.container),
  );
}

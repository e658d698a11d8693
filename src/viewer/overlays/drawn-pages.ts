/** View hooks for what tools draw over the pages: which pages are drawn, and when to place things anew. */

import { useEffect, useReducer, useRef } from 'react';
import { getViewer, pageElementsOf } from '../registry.ts';

const EVENTS = [
  'pagerendered',
  'textlayerrendered',
  'pagesinit',
  'scalechanging',
  'rotationchanging',
  'scrollmodechanged',
  'spreadmodechanged',
];

/** Draws the component again whenever pages may have moved or changed their size on the screen. */
export function usePageMovements(viewId: string, onMove?: () => void): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const latest = useRef(onMove);
  latest.current = onMove;
  useEffect(() => {
    const entry = getViewer(viewId);
    if (!entry) return;
    const listening = new AbortController();
    let frame = 0;
    // The engine announces a new scale before its pages have their new size.
    const schedule = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => {
        redraw();
        latest.current?.();
      });
    };
    for (const name of EVENTS) entry.eventBus.on(name, schedule, { signal: listening.signal });
    const resizing = new ResizeObserver(schedule);
    resizing.observe(entry.container);
    return () => {
      listening.abort();
      resizing.disconnect();
      cancelAnimationFrame(frame);
    };
  }, [viewId]);
}

interface DrawnPage {
  /** 1-based. */
  page: number;
  element: HTMLElement;
}

export function drawnPages(viewId: string): DrawnPage[] {
  return pageElementsOf(getViewer(viewId)).flatMap((element) =>
    element.dataset.loaded ? [{ page: Number(element.dataset.pageNumber), element }] : [],
  );
}

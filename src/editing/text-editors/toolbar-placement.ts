/** Keeps a floating toolbar out of the way while nobody needs it. */

import { type RefObject, useLayoutEffect, useRef } from 'react';
import { keepInView, scrollParent } from '../../viewer/overlays/keep-in-view.ts';
import { TOOLBAR_HOLD_DISTANCE } from '../rich-text/editor-tables.ts';

function nearRect({ left, right, top, bottom }: DOMRect, x: number, y: number, margin: number): boolean {
  return x >= left - margin && x <= right + margin && y >= top - margin && y <= bottom + margin;
}

/** Wider than the gap between text and toolbar: a slow pointer must not lose the toolbar on its way there. */
const BESIDE_TEXT = 16;

interface Options {
  /** The toolbar is hidden until the person selects something or points at it. */
  startsAway?: boolean;
  /** Set up again when it changes. */
  key?: unknown;
}

/** View hook. `anchor` is what the toolbar belongs to. Call what it gives whenever the toolbar was moved. */
export function useToolbarPlacement(
  toolbarRef: RefObject<HTMLElement | null>,
  anchorRef: RefObject<HTMLElement | null>,
  { startsAway = false, key }: Options = {},
): () => void {
  const keepInsideRef = useRef(() => {});
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key asks for a fresh start
  useLayoutEffect(() => {
    const toolbar = toolbarRef.current;
    const anchor = anchorRef.current;
    if (!toolbar || !anchor) return;
    const listening = new AbortController();
    const { signal } = listening;

    const keepInside = () => keepInView(toolbar, startsAway ? undefined : anchor);
    keepInside();
    keepInsideRef.current = keepInside;
    const resizing = new ResizeObserver(keepInside);
    resizing.observe(toolbar);
    scrollParent(toolbar)?.addEventListener('scroll', keepInside, { signal, passive: true });

    let pointer: [x: number, y: number] | null = null;
    const setAway = (away: boolean) => toolbar.classList.toggle('pv-bar-away', away);
    const isInUse = () => {
      const focused = document.activeElement;
      return toolbar.contains(focused) && focused?.tagName !== 'BUTTON';
    };
    const isPointerNear = (element: Element, margin: number) =>
      pointer !== null && nearRect(element.getBoundingClientRect(), ...pointer, margin);
    const update = () => {
      if (!startsAway) {
        const near = isPointerNear(toolbar, TOOLBAR_HOLD_DISTANCE) || isPointerNear(anchor, TOOLBAR_HOLD_DISTANCE / 2);
        setAway(!isInUse() && !near);
        return;
      }
      const selection = getSelection();
      const hasSelected = !!selection && !selection.isCollapsed && anchor.contains(selection.anchorNode);
      const isShown = !toolbar.classList.contains('pv-bar-away');
      const isReached = isPointerNear(anchor, 4) || (isShown && isPointerNear(toolbar, BESIDE_TEXT));
      setAway(!(isInUse() || hasSelected || isReached));
    };
    setAway(startsAway);
    document.addEventListener(
      'pointermove',
      ({ clientX, clientY, buttons, pointerType }) => {
        // A finger only moves while it presses, and never rests anywhere.
        if (pointerType === 'touch') return;
        pointer = [clientX, clientY];
        if (buttons === 0) update();
        else if (!startsAway) setAway(false);
      },
      { signal },
    );
    if (startsAway) document.addEventListener('selectionchange', update, { signal });

    return () => {
      listening.abort();
      resizing.disconnect();
    };
  }, [toolbarRef, anchorRef, startsAway, key]);
  return () => keepInsideRef.current();
}

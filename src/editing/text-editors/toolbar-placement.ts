/** Keeps a floating toolbar out of the way while nobody needs it. */

import { type RefObject, useLayoutEffect, useRef } from 'react';
import { isTouchScreen } from '../../ui/taps.ts';
import { keepInView, scrollParent } from '../../viewer/overlays/keep-in-view.ts';
import { TOOLBAR_HOLD_DISTANCE } from '../rich-text/editor-tables.ts';

function nearRect({ left, right, top, bottom }: DOMRect, x: number, y: number, margin: number): boolean {
  return x >= left - margin && x <= right + margin && y >= top - margin && y <= bottom + margin;
}

/** Pixels between two boxes. A slow pointer must not lose the toolbar on its way there. */
function gapBetween(a: DOMRect, b: DOMRect): number {
  return Math.max(0, a.left - b.right, b.left - a.right, a.top - b.bottom, b.top - a.bottom);
}

/** Milliseconds that a pointer stays on the text before the toolbar comes: one that only passes means the next line. */
const REST = 400;

interface Options {
  /** The toolbar is hidden from the start, and not only while the person types, until they select something or rest the pointer on the text. */
  startsAway?: boolean;
  /** Puts the toolbar where it belongs. Nobody asks for that while it is hidden. */
  place?: () => void;
  /** Set up again when it changes. */
  key?: unknown;
}

/** View hook. `anchor` is what the toolbar belongs to. Call what it gives whenever the anchor may have moved. */
export function useToolbarPlacement(
  toolbarRef: RefObject<HTMLElement | null>,
  anchorRef: RefObject<HTMLElement | null>,
  { startsAway = false, place, key }: Options = {},
): () => void {
  const keepInsideRef = useRef(() => {});
  const placeRef = useRef(place);
  placeRef.current = place;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key asks for a fresh start
  useLayoutEffect(() => {
    const toolbar = toolbarRef.current;
    const anchor = anchorRef.current;
    if (!toolbar || !anchor) return;
    const listening = new AbortController();
    const { signal } = listening;

    const isAway = () => toolbar.classList.contains('pv-bar-away');
    // Measuring lays out the whole window, for each letter that somebody types.
    const keepInside = () => {
      if (isAway()) return;
      placeRef.current?.();
      keepInView(toolbar, startsAway ? undefined : anchor);
    };
    const setAway = (away: boolean) => {
      if (away === isAway()) return;
      toolbar.classList.toggle('pv-bar-away', away);
      keepInside();
    };
    setAway(startsAway);
    keepInside();
    keepInsideRef.current = keepInside;
    const resizing = new ResizeObserver(keepInside);
    resizing.observe(toolbar);
    scrollParent(toolbar)?.addEventListener('scroll', keepInside, { signal, passive: true });

    let pointer: [x: number, y: number] | null = null;
    /** Whoever has begun to type is shown what lies around the text, which mostly is what comes next. */
    let isShy = startsAway;
    const isInUse = () => {
      const focused = document.activeElement;
      return toolbar.contains(focused) && focused?.tagName !== 'BUTTON';
    };
    const isPointerNear = (element: Element, margin: number) =>
      pointer !== null && nearRect(element.getBoundingClientRect(), ...pointer, margin);
    const gapToText = () => gapBetween(toolbar.getBoundingClientRect(), anchor.getBoundingClientRect()) + 2;
    const update = () => {
      if (!isShy) {
        const near = isPointerNear(toolbar, TOOLBAR_HOLD_DISTANCE) || isPointerNear(anchor, TOOLBAR_HOLD_DISTANCE / 2);
        setAway(!isInUse() && !near);
        return;
      }
      const selection = getSelection();
      const hasSelected = !!selection && !selection.isCollapsed && anchor.contains(selection.anchorNode);
      const isShown = !isAway();
      const isOnText = isPointerNear(anchor, 4);
      if (!isOnText) leaveText();
      else if (!isShown && !resting) resting = setTimeout(() => setAway(false), REST);
      const isHeld = isShown && (isOnText || isPointerNear(toolbar, gapToText()));
      setAway(!(isInUse() || hasSelected || isHeld));
    };
    let resting: ReturnType<typeof setTimeout> | undefined;
    const leaveText = () => {
      clearTimeout(resting);
      resting = undefined;
    };
    signal.addEventListener('abort', leaveText);
    /** Who types doesn't point at anything, wherever the pointer was left. */
    const forgetPointer = () => {
      // A finger rests on nothing, and so would not get the toolbar back.
      if (!isShy && isTouchScreen()) return;
      isShy = true;
      pointer = null;
      update();
    };
    document.addEventListener(
      'pointermove',
      ({ clientX, clientY, buttons, pointerType }) => {
        // A finger only moves while it presses, and never rests anywhere.
        if (pointerType === 'touch') return;
        pointer = [clientX, clientY];
        if (buttons === 0) update();
        else if (!isShy) setAway(false);
      },
      { signal },
    );
    document.addEventListener('selectionchange', () => isShy && update(), { signal });
    anchor.addEventListener('input', forgetPointer, { signal });

    return () => {
      listening.abort();
      resizing.disconnect();
    };
  }, [toolbarRef, anchorRef, startsAway, key]);
  return () => keepInsideRef.current();
}

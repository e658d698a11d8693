/**
 * What the chosen tool does with text that gets selected. The release of a mouse or pen ends the selection and does it. A
 * finger goes on with the platform's handles, which nobody hears of: it gets a button beside the selection.
 */

import type { LucideIcon } from 'lucide-react';
import { useEffect, useEffectEvent } from 'react';
import { createStore } from '../../ui/create-store.ts';
import { CLICK_SLOP } from '../placing/placement-mode.ts';
import { getViewer } from '../registry.ts';
import { lateSelection } from './late-selection.ts';
import { type PageQuads, selectionQuads } from './selection-quads.ts';

export interface SelectionAction {
  label: string;
  Icon: LucideIcon;
  run: (parts: PageQuads[]) => unknown;
  /** The engine does it by itself. What it leaves selected is for `run`: text over several pages, or of a moment too early. */
  isEngines?: boolean;
}

interface SelectionActionStore {
  byDoc: Record<string, SelectionAction | undefined>;
}

export const selectionActionStore = createStore<SelectionActionStore>(() => ({ byDoc: {} }));

function offer(documentId: string, action: SelectionAction | undefined): void {
  selectionActionStore.setState(({ byDoc }) => ({ byDoc: { ...byDoc, [documentId]: action } }));
}

let engineMarks = 0;

/** To be told whenever the engine has marked selected text by itself. */
export const countEngineMark = () => {
  engineMarks++;
};

export function useSelectionAction(documentId: string, action: SelectionAction | undefined): void {
  const run = useEffectEvent((parts: PageQuads[]) => {
    if (action && parts.length > 0) action.run(parts);
  });
  const { label, Icon, isEngines } = action ?? {};
  useEffect(() => {
    if (!label || !Icon) return;
    const take = (parts: PageQuads[]) => {
      if (parts.length > 0) getSelection()?.removeAllRanges();
      run(parts);
    };
    if (!isEngines) offer(documentId, { label, Icon, run: take });
    const listening = new AbortController();
    const { signal } = listening;
    // On the window: the view may be set up later than the tool, and a drag may end beside it.
    let press: PointerEvent | null = null;
    let isInView = false;
    const begin = (event: PointerEvent) => {
      press = event;
      const isPressed = event.button === 0 && event.pointerType !== 'touch';
      isInView = isPressed && !!getViewer(documentId)?.container.contains(event.target as Node);
    };
    const end = async (event: MouseEvent) => {
      const container = getViewer(documentId)?.container;
      if (!isInView || !container || !press) return;
      isInView = false;
      const own = press;
      const late = lateSelection(container);
      if (late) {
        const isOnText = await late;
        if (signal.aborted) return;
        // Beside the text, the engine's tool draws.
        if (isEngines && !isOnText) getSelection()?.removeAllRanges();
        else take(selectionQuads(documentId));
        return;
      }
      // A busy window hears of the next press, or swaps the pages, before any timer: either takes the selection away.
      const isAway = ({ clientX, clientY }: MouseEvent) =>
        Math.hypot(clientX - own.clientX, clientY - own.clientY) > CLICK_SLOP;
      const isDrag = isAway(event);
      const dragged = isDrag || event.detail > 1 ? selectionQuads(documentId) : undefined;
      const marksBefore = engineMarks;
      // A click on selected text ends the selection only after the event.
      await new Promise((resolve) => setTimeout(resolve));
      if (signal.aborted) return;
      const isLast = press === own;
      // After a quick press the engine hears of the selection only now.
      if (isEngines && isLast && engineMarks !== marksBefore) return;
      // A third click selects the line instead of the word.
      if (!isLast && !isDrag && !isAway(press)) return;
      const parts = dragged ?? (isLast ? selectionQuads(documentId) : []);
      // The engine marks once the Shift key is up.
      if (isEngines && event.shiftKey && parts.length < 2) return;
      if (isLast) take(parts);
      else run(parts);
    };
    window.addEventListener('pointerdown', begin, { capture: true, signal });
    window.addEventListener('mouseup', end, { signal });
    return () => {
      listening.abort();
      offer(documentId, undefined);
    };
  }, [documentId, label, Icon, isEngines]);
}

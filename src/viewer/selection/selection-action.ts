/**
 * What the chosen tool does with text that gets selected. The release of a mouse or pen ends the selection and does it. A
 * finger goes on with the platform's handles, which nobody hears of: it gets a button beside the selection.
 */

import type { LucideIcon } from 'lucide-react';
import { useEffect, useEffectEvent } from 'react';
import { createStore } from '../../ui/create-store.ts';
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

export function useSelectionAction(documentId: string, action: SelectionAction | undefined): void {
  const run = useEffectEvent((parts: PageQuads[]) => {
    if (!action || parts.length === 0) return;
    getSelection()?.removeAllRanges();
    action.run(parts);
  });
  const { label, Icon, isEngines } = action ?? {};
  useEffect(() => {
    if (!label || !Icon) return;
    if (!isEngines) offer(documentId, { label, Icon, run: (parts) => run(parts) });
    const listening = new AbortController();
    const { signal } = listening;
    // On the window: the view may be set up later than the tool, and a drag may end beside it.
    let beganInView = false;
    const begin = ({ target, button, pointerType }: PointerEvent) => {
      const isPressed = button === 0 && pointerType !== 'touch';
      beganInView = isPressed && !!getViewer(documentId)?.container.contains(target as Node);
    };
    const take = async (isExtending: boolean) => {
      const container = getViewer(documentId)?.container;
      const late = container && lateSelection(container);
      const isOnText = await late;
      if (signal.aborted) return;
      const parts = selectionQuads(documentId);
      // The engine marks once the Shift key is up.
      if (isEngines && isExtending && !late && parts.length < 2) return;
      // Beside the text, the engine's tool draws.
      if (isEngines && late && !isOnText) getSelection()?.removeAllRanges();
      else run(parts);
    };
    // The selection is final only after the event.
    const end = ({ shiftKey }: PointerEvent) => beganInView && setTimeout(take, 0, shiftKey);
    window.addEventListener('pointerdown', begin, { capture: true, signal });
    window.addEventListener('pointerup', end, { capture: true, signal });
    return () => {
      listening.abort();
      offer(documentId, undefined);
    };
  }, [documentId, label, Icon, isEngines]);
}

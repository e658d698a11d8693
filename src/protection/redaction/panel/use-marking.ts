/** While the panel is open, selecting text or dragging a rectangle marks it. */

import { useEffect, useEffectEvent } from 'react';
import { type PlacePick, placementModeStore, setPlacementMode } from '../../../viewer/placing/placement-mode.ts';
import { getViewer } from '../../../viewer/registry.ts';
import { selectionQuads } from '../../../viewer/selection/selection-quads.ts';
import { type MarkLook, markPlaces, markSelection } from './mark-commands.ts';

export type MarkingMode = 'text' | 'area';

/** Every mark gets the `look` of its moment. `onAreaEnd` is called when Escape or another tool ends the dragging. */
export function useMarking(documentId: string, mode: MarkingMode, look: MarkLook, onAreaEnd: () => void): void {
  const markArea = useEffectEvent(({ page, rect, click }: PlacePick) => {
    if (!click) void markPlaces(documentId, 'Bereich markieren', [{ page, rect }], look);
  });
  const markText = useEffectEvent(() => {
    const parts = selectionQuads(documentId);
    if (parts.length === 0) return;
    getSelection()?.removeAllRanges();
    void markSelection(documentId, 'Text markieren', parts, look);
  });
  const endArea = useEffectEvent(onAreaEnd);

  useEffect(() => {
    if (mode !== 'area') return;
    const request = {
      mode: 'drag',
      preview: 'redact',
      sticky: true,
      onPlace: (pick: PlacePick) => markArea(pick),
    } as const;
    setPlacementMode(documentId, request);
    const stop = placementModeStore.subscribe(({ byDoc }) => byDoc[documentId] !== request && endArea());
    return () => {
      stop();
      if (placementModeStore.getState().byDoc[documentId] === request) setPlacementMode(documentId, null);
    };
  }, [documentId, mode]);

  useEffect(() => {
    if (mode !== 'text') return;
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    // On the window: the view may be set up later than the panel, and a drag may end beside it.
    let beganInView = false;
    const begin = ({ target, button }: PointerEvent) => {
      beganInView = button === 0 && !!getViewer(documentId)?.container.contains(target as Node);
    };
    window.addEventListener('pointerdown', begin, options);
    window.addEventListener('pointerup', () => beganInView && setTimeout(() => markText()), options);
    return () => listening.abort();
  }, [documentId, mode]);
}

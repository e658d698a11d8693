/** While the panel is open, selecting text or dragging a rectangle marks it. */

import { EyeOff } from 'lucide-react';
import { useEffect, useEffectEvent } from 'react';
import { type PlacePick, placementModeStore, setPlacementMode } from '../../../viewer/placing/placement-mode.ts';
import { useSelectionAction } from '../../../viewer/selection/selection-action.ts';
import type { PageQuads } from '../../../viewer/selection/selection-quads.ts';
import { doBehindSteps } from '../../../viewer/undo-commands.ts';
import { type MarkLook, markPlaces, markSelection } from './mark-commands.ts';

export type MarkingMode = 'text' | 'area';

/** Every mark gets the `look` of its moment. `onAreaEnd` is called when Escape or another tool ends the dragging. */
export function useMarking(documentId: string, mode: MarkingMode, look: MarkLook, onAreaEnd: () => void): void {
  // An effect event sees the look of the latest render, so a change of look needn't set up the
  // dragging again.
  const markArea = useEffectEvent(({ page, rect, click }: PlacePick) => {
    const mark = () => markPlaces(documentId, 'Bereich markieren', [{ page, rect }], look);
    // A click without dragging gives no area to mark.
    if (!click) void doBehindSteps(documentId, mark);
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
    // Compares by identity: as soon as the document's entry is anything but this very request, the
    // dragging has ended.
    const stop = placementModeStore.subscribe(({ byDoc }) => byDoc[documentId] !== request && endArea());
    // Unsubscribes first, or clearing the request below would count as an end from outside and
    // call onAreaEnd. The request is cleared just while it is still this one, so that of another
    // tool stays.
    return () => {
      stop();
      if (placementModeStore.getState().byDoc[documentId] === request) setPlacementMode(documentId, null);
    };
  }, [documentId, mode]);

  const markText = (parts: PageQuads[]) => markSelection(documentId, 'Text markieren', parts, look);
  useSelectionAction(
    documentId,
    mode === 'text' ? { label: 'Schwärzung markieren', Icon: EyeOff, run: markText } : undefined,
  );
}

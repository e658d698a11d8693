/** Answers the placing requests of one document in its main view, and shows what the user is asked to do. */

import { X } from 'lucide-react';
import { useEffect } from 'react';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { getViewer } from '../registry.ts';
import { listenForPlace } from './place-gestures.ts';
import { placementModeStore, setPlacementMode } from './placement-mode.ts';

export function PlacementModeController({ documentId }: { documentId: string }) {
  const mode = placementModeStore(({ byDoc }) => byDoc[documentId]);

  useEffect(() => {
    const entry = getViewer(documentId);
    if (mode && entry) return listenForPlace(entry, documentId, mode);
  }, [mode, documentId]);

  return (
    <div role="status" className="pointer-events-none absolute inset-x-0 top-3 z-30 flex justify-center px-3">
      {mode?.hint && (
        <div className="pointer-events-auto flex min-w-0 items-center gap-1 rounded-dialog border border-line bg-surface py-1 pr-1 pl-4 text-label font-medium text-ink shadow-pop">
          <span className="min-w-0 py-1">{mode.hint}</span>
          <IconButton
            size="sm"
            label="Abbrechen"
            styleClass="rounded-full"
            onClick={() => setPlacementMode(documentId, null)}
          >
            <X aria-hidden />
          </IconButton>
        </div>
      )}
    </div>
  );
}

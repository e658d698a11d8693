/** Answers the placing requests of one document in its main view, and shows what the user is asked to do. */

import { X } from 'lucide-react';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { classes } from '../../ui/controls/classes.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { isTouchScreen } from '../../ui/taps.ts';
import { getViewer } from '../registry.ts';
import { listenForPlace } from './place-gestures.ts';
import { cancelPlacement, type PlacementMode, placementModeStore } from './placement-mode.ts';

/** Pixels at the edge of the view that the hint takes. */
const COVERED = 90;

/** True where the hint would lie on the beginning of the document, which nobody could scroll out from under it. */
function useCoversBeginning(documentId: string, isShown: boolean): boolean {
  const [covers, setCovers] = useState(false);
  useLayoutEffect(() => {
    const container = isShown && getViewer(documentId)?.container;
    if (!container) return;
    const update = () => {
      // Pages that just fill the view have no end to spare either.
      const isFull = Math.abs(container.firstElementChild!.clientHeight - container.clientHeight) < COVERED;
      setCovers(container.scrollTop < COVERED && !isFull);
    };
    update();
    container.addEventListener('scroll', update, { passive: true });
    return () => container.removeEventListener('scroll', update);
  }, [documentId, isShown]);
  return covers;
}

/**
 * True while the pointer is where the hint covers the page, and after a tap there: the line to sign on may lie under it,
 * and the next press counts.
 */
function useIsUnderPointer(hint: RefObject<HTMLElement | null>, isShown: boolean): boolean {
  const [isUnder, setIsUnder] = useState(false);
  useEffect(() => {
    if (!isShown) return;
    const watching = new AbortController();
    const look = ({ clientX, clientY, target }: MouseEvent) => {
      const box = hint.current?.getBoundingClientRect();
      const isOver = box && clientX > box.left && clientX < box.right && clientY > box.top && clientY < box.bottom;
      setIsUnder(Boolean(isOver) && !hint.current?.contains(target as Node));
    };
    const { signal } = watching;
    // A finger has to see first what lies there. Its click comes after the tap has been answered.
    window.addEventListener('pointermove', (event) => event.pointerType !== 'touch' && look(event), { signal });
    window.addEventListener('click', look, { signal });
    return () => {
      watching.abort();
      setIsUnder(false);
    };
  }, [hint, isShown]);
  return isUnder;
}

const WITHOUT_POINTER = 'Ohne Maus: mit Tab zur Seite gehen und die Eingabetaste drücken.';

/** What to do, and for those who asked by keyboard also how to do it with that. */
function useHint(mode: PlacementMode | null | undefined): string {
  const [isByKeys, setIsByKeys] = useState(false);
  // Also for notes and stamps, which show at the pointer what they need and so have no hint of their own.
  const isAskable = !!mode && mode.mode !== 'points' && !isTouchScreen();
  useLayoutEffect(() => {
    const look = () => setIsByKeys(isAskable && document.activeElement?.matches(':focus-visible') === true);
    look();
    if (!isAskable) return;
    // A dialog that asked for a text before gives the focus back only now.
    window.addEventListener('focusin', look);
    return () => window.removeEventListener('focusin', look);
  }, [isAskable]);
  return [mode?.hint, isByKeys && WITHOUT_POINTER].filter(Boolean).join(' ');
}

export function PlacementModeController({ documentId }: { documentId: string }) {
  const mode = placementModeStore(({ byDoc }) => byDoc[documentId]);

  useEffect(() => {
    const entry = getViewer(documentId);
    if (mode && entry) return listenForPlace(entry, documentId, mode);
  }, [mode, documentId]);

  const text = useHint(mode);
  const atEnd = useCoversBeginning(documentId, Boolean(text));
  const hint = useRef<HTMLDivElement>(null);
  const isUnderPointer = useIsUnderPointer(hint, Boolean(text));

  return (
    <div
      role="status"
      className={classes(
        'pointer-events-none absolute inset-x-0 z-30 flex justify-center px-3',
        atEnd ? 'bottom-8' : 'top-3',
      )}
    >
      {text && (
        // A finger that begins here scrolls all the same.
        <div
          ref={hint}
          data-seen-through={isUnderPointer || undefined}
          className={classes(
            'pv-place-hint flex min-w-0 items-center gap-1 rounded-dialog border border-line bg-surface py-1 pr-1 pl-4 text-label font-medium text-ink shadow-pop transition-opacity',
            isUnderPointer && 'opacity-15',
          )}
        >
          <span className="min-w-0 py-1">{text}</span>
          <IconButton
            size="sm"
            label="Abbrechen"
            styleClass="pointer-events-auto rounded-full"
            onClick={() => cancelPlacement(documentId)}
          >
            <X aria-hidden />
          </IconButton>
        </div>
      )}
    </div>
  );
}

/**
 * A closed editor's text stays on the page as a picture of itself until the edited page is drawn: nothing flickers. One
 * that couldn't be written stays, marked, until its editor opens again.
 */

import { overlayRoot } from '../../viewer/overlays/overlay-root.ts';
import { getViewer } from '../../viewer/registry.ts';
import { keptTextStore } from './kept-texts.ts';

/** Around everything of an editor that looks like the page. */
export const TEXT_SHEET = 'pv-text-sheet';

/** Milliseconds from the end of the edit. */
const LONGEST = 2500;

interface DrawnEvent {
  pageNumber: number;
  cssTransform?: boolean;
}

/** Call it while the editor is still there. `isEmpty` shows the page without the text. */
export function leaveTextVisible(documentId: string, page: number, edit: Promise<boolean>, isEmpty = false): void {
  const viewer = getViewer(documentId);
  const root = viewer && overlayRoot(viewer.container);
  const sheet = root?.querySelector<HTMLElement>(`.${TEXT_SHEET}:not([inert])`);
  if (!viewer || !root || !sheet) return;
  const picture = sheet.cloneNode(true) as HTMLElement;
  const frame = sheet.parentElement!;
  picture.inert = true;
  picture.ariaHidden = 'true';
  picture.style.left = frame.style.left;
  picture.style.top = `${Number.parseFloat(frame.style.top) + Number.parseFloat(sheet.style.top)}px`;
  for (const box of picture.querySelectorAll('[contenteditable]')) {
    box.removeAttribute('contenteditable');
    if (isEmpty) box.replaceChildren();
  }
  root.prepend(picture);

  const listening = new AbortController();
  const { signal } = listening;
  const remove = () => {
    listening.abort();
    picture.remove();
  };
  const showRefused = () => {
    const refused = keptTextStore.getState().kept.findLast((text) => text.documentId === documentId);
    if (!refused) return remove();
    picture.classList.add('pv-text-refused');
    signal.addEventListener(
      'abort',
      keptTextStore.subscribe(({ kept }) => !kept.includes(refused) && remove()),
    );
  };
  /** The old page still lies over the new one for a moment. */
  const removeWhenShown = () => {
    if (viewer.container.querySelector('.pv-freeze')) requestAnimationFrame(removeWhenShown);
    else remove();
  };
  // The engine also announces the scale of every new document, which mostly is the old one.
  const { currentScale, pagesRotation } = viewer.viewer;
  const removeIfMoved = () => {
    if (viewer.viewer.currentScale !== currentScale || viewer.viewer.pagesRotation !== pagesRotation) remove();
  };
  viewer.eventBus.on('pagesread', removeIfMoved, { signal });
  viewer.eventBus.on('scalechanging', ({ scale }: { scale: number }) => scale !== currentScale && remove(), { signal });
  viewer.eventBus.on('rotationchanging', removeIfMoved, { signal });
  void edit.then((isWritten) => {
    if (signal.aborted) return;
    if (!isWritten) return showRefused();
    viewer.eventBus.on(
      'pagerendered',
      ({ pageNumber, cssTransform }: DrawnEvent) => {
        if (pageNumber === page && !cssTransform) removeWhenShown();
      },
      { signal },
    );
    setTimeout(remove, LONGEST);
  });
}

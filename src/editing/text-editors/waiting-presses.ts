/**
 * A click on a place to write may come before the text box of the last one is there, or while an edit swaps the pages and
 * nothing lies above them that takes it. It waits, and what is typed after it too.
 */

import { pagesInPlace } from '../../viewer/page-view/freeze-frame.ts';
import {
  isBoxAwaited,
  missTypeAhead,
  startTypeAhead,
  waitBehindTypeAhead,
} from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { pressedElement } from './pressed-element.ts';

/** What the edit tool lays over the pages. */
const PLACES = '.pv-line-button, .pv-text-sheet';

type Press = Pick<MouseEvent, 'clientX' | 'clientY'>;

export function pressAgain(target: Element, { clientX, clientY }: Press): void {
  const press = { bubbles: true, cancelable: true, detail: 1, clientX, clientY };
  // What ends the open text listens for these.
  for (const type of ['pointerdown', 'pointerup']) target.dispatchEvent(new PointerEvent(type, press));
  target.dispatchEvent(new MouseEvent('click', press));
}

async function answer(documentId: string, container: HTMLElement, press: Press, signal: AbortSignal): Promise<void> {
  // It was a press on the text that has opened meanwhile.
  if (signal.aborted || pressedElement(press)?.closest('.pv-text-edit')) return;
  const isAwaited = startTypeAhead(false, documentId);
  await pagesInPlace(container, signal);
  let place: Element | null | undefined;
  // The places come some time after the pages.
  while (isAwaited() && isBoxAwaited() && !place) {
    place = pressedElement(press)?.closest(PLACES);
    if (!place) await new Promise((resolve) => requestAnimationFrame(resolve));
  }
  if (!isAwaited()) return;
  if (place) pressAgain(place, press);
  else missTypeAhead();
}

export function keepWaitingPresses(documentId: string, container: HTMLElement, signal: AbortSignal): void {
  container.addEventListener(
    'click',
    (event) => {
      const { target, clientX, clientY, isTrusted } = event;
      // A button pressed by key has no place of its own.
      if (!(target instanceof Element) || !isTrusted || event.detail === 0) return;
      const isOnPlace = target.closest(PLACES) !== null;
      const isSwapping =
        container.querySelector('.pv-freeze') !== null && (target === container || target.closest('.page'));
      if (!isOnPlace && !isSwapping) return;
      const answerNow = () => void answer(documentId, container, { clientX, clientY }, signal);
      if (waitBehindTypeAhead(answerNow)) event.stopPropagation();
      else if (!isOnPlace) answerNow();
    },
    { capture: true, signal },
  );
}

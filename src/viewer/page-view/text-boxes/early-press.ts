/** A click on a page may come before the tools that answer it: it waits for them, and what is typed after it too. */

import { startTypeAhead } from './type-ahead.ts';

type Press = Pick<MouseEvent, 'clientX' | 'clientY' | 'target'>;

interface Waiting {
  press: Press | null;
  stop: () => void;
}

const waiting = new WeakMap<HTMLElement, Waiting>();

/** What answers a click by itself. */
const OWN_ANSWER = '.annotationLayer section, a, button, input, textarea, select';

export function keepEarlyPress(container: HTMLElement, closing: AbortSignal): void {
  const listening = new AbortController();
  const signal = AbortSignal.any([closing, listening.signal]);
  const early: Waiting = { press: null, stop: () => listening.abort() };
  waiting.set(container, early);
  // Another press means another place, and after scrolling another place lies there.
  for (const type of ['pointerdown', 'scroll']) {
    container.addEventListener(
      type,
      () => {
        early.press = null;
      },
      { signal },
    );
  }
  container.addEventListener(
    'click',
    ({ target, clientX, clientY }) => {
      if (!(target instanceof Element) || !target.closest('.page') || target.closest(OWN_ANSWER)) return;
      if (getSelection()?.isCollapsed === false) return;
      early.press = { target, clientX, clientY };
      startTypeAhead();
    },
    { signal },
  );
}

/** For the tool that answers clicks from now on. */
export function takeEarlyPress(container: HTMLElement): Press | null {
  const early = waiting.get(container);
  waiting.delete(container);
  early?.stop();
  return early?.press ?? null;
}

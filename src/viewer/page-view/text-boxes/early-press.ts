/** A click on a page may come before the tools that answer it: it waits for them, and what is typed after it too. */

import { dropTypeAhead, startTypeAhead } from './type-ahead.ts';

interface Press extends Pick<MouseEvent, 'clientX' | 'clientY' | 'target'> {
  /** It was the second on a text, which opens that. */
  opensText: boolean;
}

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
        if (!early.press) return;
        early.press = null;
        // Or the next press would wait behind letters that nobody takes.
        dropTypeAhead();
      },
      { signal },
    );
  }
  for (const type of ['click', 'dblclick'] as const) {
    container.addEventListener(
      type,
      ({ target, clientX, clientY }) => {
        if (!(target instanceof Element) || !target.closest('.page') || target.closest(OWN_ANSWER)) return;
        if (type === 'click' && getSelection()?.isCollapsed === false) return;
        const opensText = type === 'dblclick' && target.closest('.textLayer span') !== null;
        early.press = { target, clientX, clientY, opensText };
        startTypeAhead();
      },
      { signal },
    );
  }
}

/** For the tool that answers clicks from now on. */
export function takeEarlyPress(container: HTMLElement): Press | null {
  const early = waiting.get(container);
  waiting.delete(container);
  early?.stop();
  return early?.press ?? null;
}

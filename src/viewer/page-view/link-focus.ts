/**
 * When a link or bookmark is followed, the engine puts the focus on that page as soon as its text is there. That can be
 * long after, even at the next edit: whoever is typing or has gone elsewhere by then keeps the focus.
 */

import type { EventBus } from 'pdfjs-dist/web/pdf_viewer.mjs';
import { isTextEntryTarget } from '../../ui/shortcut.ts';

/** What the engine's link service uses of the view's events. It listens only for the page's text. */
export function eventsForLinks(eventBus: EventBus): EventBus {
  const on = (name: string, focusPage: (event: unknown) => void, options: { signal: AbortSignal }) => {
    const focused = document.activeElement;
    const left = new AbortController();
    const unlessLeft = (event: unknown) => {
      if (document.activeElement === focused && !isTextEntryTarget(focused)) focusPage(event);
      else left.abort();
    };
    eventBus.on(name, unlessLeft, { ...options, signal: AbortSignal.any([options.signal, left.signal]) });
  };
  return { on, dispatch: (name: string, data: object) => eventBus.dispatch(name, data) } as EventBus;
}

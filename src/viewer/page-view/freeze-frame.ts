/**
 * Keeps the visible pages on the screen while an edit swaps the document beneath them, until the new ones are drawn.
 * The old page elements themselves stay: form fields and marks included, scrolling with the view, nothing copied.
 */

import { getPageView, type PageView, type ViewerEntry } from '../registry.ts';
import { holdTyping } from './text-boxes/typed-fields.ts';

export const LONGEST_FROZEN_MS = 2500;
const FADE_MS = 160;

interface RenderedEvent {
  pageNumber: number;
  /** At high zoom a page is drawn coarsely first, then its visible part sharply. */
  source: { detailView?: object | null };
  cssTransform?: boolean;
  isDetailView?: boolean;
}

/** The engine empties the layer that it made as soon as it lets the page go; the fields stay in one of their own. */
function keepFields(page: HTMLElement): void {
  const layer = page.querySelector('.annotationLayer');
  const kept = layer?.cloneNode() as HTMLElement | undefined;
  kept?.append(...layer!.childNodes);
  if (kept) layer!.replaceWith(kept);
}

/**
 * What the engine takes away as soon as it lets the page go: its marks of the selected text, and what was drawn or marked
 * and isn't in the file yet. These copies it doesn't know.
 */
const MARKS = '.canvasWrapper > :is(.selection, svg)';

function keepMarks(page: HTMLElement): void {
  for (const mark of page.querySelectorAll(MARKS)) mark.replaceWith(mark.cloneNode(true));
}

/** The views that the old pages had: one goes on drawing where one sees them. */
export const keptViews = new WeakMap<Element, PageView>();

/** Call it right before the view gets its new document. False when there is no drawn page to keep in sight. */
export function freezeViewerFrame(entry: ViewerEntry): boolean {
  const { container, eventBus } = entry;
  // The next edit came before the pages were drawn: what stands there is still the best picture.
  if (container.querySelector('.pv-freeze:not(.pv-freeze-out)')) return true;
  const pagesElement = container.querySelector<HTMLElement>('.pdfViewer');
  const view = container.getBoundingClientRect();
  if (!pagesElement || view.width === 0 || view.height === 0) return false;

  const frame = document.createElement('div');
  frame.className = 'pdfViewer removePageBorders pv-freeze';
  // A picture to look at: the new pages beneath it are the ones to press and to read aloud.
  frame.inert = true;
  frame.ariaHidden = 'true';
  frame.style.setProperty('--scale-factor', pagesElement.style.getPropertyValue('--scale-factor'));
  // As large as the content was, so that the scroll position holds while there are no new pages yet.
  frame.style.width = `${container.scrollWidth}px`;
  frame.style.height = `${container.scrollHeight}px`;

  const visible = [...pagesElement.querySelectorAll<HTMLElement>('.page[data-loaded]')]
    .map((page) => ({ page, number: Number(page.dataset.pageNumber), rect: page.getBoundingClientRect() }))
    .filter(
      ({ rect }) =>
        rect.bottom > view.top && rect.top < view.bottom && rect.right > view.left && rect.left < view.right,
    );
  if (visible.length === 0) return false;

  // In place before the pages leave, and without the browser's own correction: the view would scroll away otherwise.
  container.append(frame);
  container.style.overflowAnchor = 'none';
  const typing = holdTyping(container);
  for (const { page, number, rect } of visible) {
    keepMarks(page);
    keptViews.set(page, getPageView(entry, number)!);
    // No longer a page that tools could find.
    delete page.dataset.pageNumber;
    page.style.left = `${rect.left - view.left + container.scrollLeft}px`;
    page.style.top = `${rect.top - view.top + container.scrollTop}px`;
    frame.append(page);
    keepFields(page);
  }
  if (typing) {
    frame.inert = false;
    frame.ariaHidden = null;
    typing.stay();
  }

  /** Pages still to be drawn, and pages whose form fields are still to come. */
  const waiting = new Set(visible.flatMap(({ number }) => [`page ${number}`, `fields ${number}`]));
  const listening = new AbortController();
  const settle = (what: string) => {
    waiting.delete(what);
    if (waiting.size === 0) fade();
  };
  const options = { signal: listening.signal };
  eventBus.on(
    'pagerendered',
    ({ pageNumber, source, cssTransform, isDetailView }: RenderedEvent) => {
      if (!cssTransform && (isDetailView || !source.detailView)) settle(`page ${pageNumber}`);
    },
    options,
  );
  eventBus.on('annotationlayerrendered', ({ pageNumber }: RenderedEvent) => settle(`fields ${pageNumber}`), options);

  const fade = () => {
    container.style.overflowAnchor = '';
    typing?.moveOn();
    listening.abort();
    clearTimeout(timer);
    if (
      matchMedia('(prefers-reduced-motion: reduce)').matches ||
      document.documentElement.dataset.motion === 'reduce'
    ) {
      frame.remove();
      return;
    }
    frame.classList.add('pv-freeze-out');
    setTimeout(() => frame.remove(), FADE_MS);
  };
  const timer = setTimeout(fade, LONGEST_FROZEN_MS);
  return true;
}

export const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** While an edit swaps the pages there are none for a moment; what is seen is the picture of the old ones. */
export async function pagesInPlace(container: HTMLElement, signal?: AbortSignal): Promise<void> {
  while (!signal?.aborted && container.querySelector('.pv-freeze:not(.pv-freeze-out)')) await nextFrame();
}

/** A page is drawn some time before its layers are there. Where one never comes, the clock ends the wait. */
export async function partInPlace(
  target: () => EventTarget | null,
  part: string,
  isAwaited: () => boolean = () => true,
): Promise<void> {
  const latest = performance.now() + LONGEST_FROZEN_MS;
  while (isAwaited() && performance.now() < latest) {
    const element = target();
    const page = element instanceof Element && element.closest('.page');
    if (!page || page.querySelector(part)) return;
    await nextFrame();
  }
}

/** It is hidden while the page is drawn anew. */
const WHOLE_TEXT = '.textLayer:not([hidden]) .endOfContent';

export const textInPlace = (target: () => EventTarget | null, isAwaited: () => boolean) =>
  partInPlace(target, WHOLE_TEXT, isAwaited);

/** On a busy device that may take longer than the picture of the old page stays. */
export function isTextToCome(target: EventTarget | null): boolean {
  const page = target instanceof Element && target.closest('.page');
  return Boolean(page && !page.querySelector(WHOLE_TEXT));
}

/**
 * The Tab key leads from the last field of a page to the first one of the next that has any. By itself it stops at the
 * next page's text, where whatever is typed is lost, or leaves pages that aren't drawn yet.
 */

import { missTypeAhead, startTypeAhead } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { beginTyping } from '../../viewer/page-view/text-boxes/typed-fields.ts';
import type { PageView, ViewerEntry } from '../../viewer/registry.ts';

const STOPS = '.annotationLayer :is(:is(input, select, textarea, button):enabled, a[href])';

const stopsOn = (page: Element) =>
  [...page.querySelectorAll<HTMLElement>(STOPS)].filter((stop) => stop.tabIndex >= 0 && stop.checkVisibility());

/** The key leaves a group of options as a whole. */
const isSameGroup = (one: HTMLElement, other: HTMLElement) =>
  [one, other].every((stop) => stop.matches('[type="radio"]')) &&
  one.getAttribute('name') === other.getAttribute('name');

/** As the key itself does it: an entry is selected, so that typing replaces it. */
function enterStop(stop: HTMLElement): void {
  stop.focus();
  if (stop instanceof HTMLInputElement || stop instanceof HTMLTextAreaElement) stop.select();
  if (!beginTyping(stop)) missTypeAhead();
}

export function tabOverPages({ container, eventBus, viewer }: ViewerEntry, signal: AbortSignal): void {
  /** Those of the document whose field had the focus last. */
  let pagesWithFields: ReadonlySet<number> = new Set();

  const readPages = async ({ target }: FocusEvent) => {
    if (!(target instanceof Element) || !target.matches(STOPS)) return;
    const fields = (await viewer.pdfDocument?.getFieldObjects()) as Map<string, { page: number }[]> | null | undefined;
    pagesWithFields = new Set([...(fields?.values() ?? [])].flat().map(({ page }) => page + 1));
  };

  const enterPage = (pageNumber: number, isBackwards: boolean) => {
    container.focus({ preventScroll: true });
    const isAwaited = startTypeAhead();
    const drawn = new AbortController();
    const onLayer = ({ source }: { source: PageView }) => {
      if (!isAwaited()) drawn.abort();
      if (drawn.signal.aborted || source.id !== pageNumber) return;
      drawn.abort();
      const stop = stopsOn(source.div).at(isBackwards ? -1 : 0);
      if (stop) enterStop(stop);
      else missTypeAhead();
    };
    eventBus.on('annotationlayerrendered', onLayer, { signal: AbortSignal.any([signal, drawn.signal]) });
    viewer.scrollPageIntoView({ pageNumber });
  };

  const goOn = (event: KeyboardEvent) => {
    const { target, key, shiftKey: isBackwards, defaultPrevented } = event;
    const isOther = key !== 'Tab' || event.ctrlKey || event.altKey || event.metaKey || defaultPrevented;
    if (isOther || !(target instanceof HTMLElement) || !target.matches(STOPS)) return;
    const own = target.closest<HTMLElement>('.page[data-page-number]');
    const stops = own ? stopsOn(own) : [];
    const at = stops.indexOf(target);
    const ahead = isBackwards ? stops.slice(0, Math.max(0, at)) : stops.slice(at + 1);
    if (!own || ahead.some((stop) => !isSameGroup(stop, target))) return;
    const step = isBackwards ? -1 : 1;
    for (
      let number = Number(own.dataset.pageNumber) + step;
      number > 0 && number <= viewer.pagesCount;
      number += step
    ) {
      const page = container.querySelector(`.page[data-page-number="${number}"]`);
      const next = page && stopsOn(page).at(isBackwards ? -1 : 0);
      const isDrawn = !!page?.querySelector('.annotationLayer');
      if (!next && (isDrawn || !pagesWithFields.has(number))) continue;
      event.preventDefault();
      if (next) enterStop(next);
      else enterPage(number, isBackwards);
      return;
    }
  };

  container.addEventListener('focusin', (event) => void readPages(event).catch(() => {}), { signal });
  container.addEventListener('keydown', goOn, { signal });
}

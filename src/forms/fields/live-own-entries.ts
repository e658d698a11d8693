/** Some lists take a text of one's own. The engine only lets people choose from them: here the last choice opens a line. */

import { useEffect } from 'react';
import { choose, OWN_TEXTS } from '../../viewer/page-view/fields/chosen-entries.ts';
import { getViewer, type PageView, type ViewerEntry } from '../../viewer/registry.ts';
import { storageOf } from '../../workspace/documents/pending-input.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { FIELD_FLAGS } from './form-fields.ts';

const OWN_TEXT = 'Eigener Text …';
/** No list of a form offers this value. */
const OWN_TEXT_VALUE = '\u0000';

const takesOwnText = (flags = 0) => (flags & FIELD_FLAGS.combo) !== 0 && (flags & FIELD_FLAGS.editable) !== 0;

async function offerOwnTexts({ viewer }: ViewerEntry, page: PageView): Promise<void> {
  const lists = page.div.querySelectorAll<HTMLSelectElement>('.annotationLayer select[data-element-id]:enabled');
  if (lists.length === 0) return;
  const annotations: { id: string; fieldFlags?: number }[] =
    (await page.pdfPage?.getAnnotations({ intent: 'display' })) ?? [];
  const proxy = viewer.pdfDocument;
  for (const list of lists) {
    const id = list.dataset.elementId!;
    const isOpen = takesOwnText(annotations.find((one) => one.id === id)?.fieldFlags);
    if (!isOpen || OWN_TEXTS in list.dataset) continue;
    list.dataset[OWN_TEXTS] = '';
    list.add(new Option(OWN_TEXT, OWN_TEXT_VALUE));
    // What was typed before the page was drawn anew.
    if (proxy) choose(list, storageOf(proxy).getRawValue(id)?.value);
  }
}

/** A line over the list. What is typed there counts at once, so that nothing has to be confirmed. */
function openLine(list: HTMLSelectElement, before: string): void {
  const line = document.createElement('input');
  const { font, color, backgroundColor, textAlign } = getComputedStyle(list);
  // As the engine writes it, the size follows the zoom, which changes when a small field is tapped on a phone.
  const { fontSize } = list.style;
  Object.assign(line.style, {
    position: 'absolute',
    inset: '0',
    width: '100%',
    height: '100%',
    boxSizing: 'border-box',
  });
  Object.assign(line.style, { font, color, textAlign, outline: '1px solid' });
  // Many lists have no colour of their own, and their old choice would show between the letters.
  Object.assign(line.style, { fontSize, background: `linear-gradient(${backgroundColor} 0 0) white` });
  line.autocomplete = 'off';
  line.ariaLabel = list.ariaLabel || list.name;
  line.value = before;
  const enter = (text: string, { inputType, data }: Partial<InputEvent> = {}) => {
    choose(list, text);
    list.dispatchEvent(new InputEvent('input', { bubbles: true, inputType, data }));
  };
  line.addEventListener('input', (event) => {
    event.stopPropagation();
    enter(line.value, event as InputEvent);
  });
  line.addEventListener('change', (event) => event.stopPropagation());
  line.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Escape' && list.value !== before) enter(before);
    list.focus();
  });
  line.addEventListener('blur', () => {
    line.remove();
    list.dispatchEvent(new Event('change', { bubbles: true }));
  });
  list.after(line);
  line.focus();
  line.select();
}

/** Ends when `signal` aborts. */
export function takeOwnEntries(entry: ViewerEntry, signal: AbortSignal): void {
  const { container, eventBus, viewer } = entry;
  const offer = (page: PageView) => void offerOwnTexts(entry, page).catch(() => {});
  eventBus.on('annotationlayerrendered', ({ source }: { source: PageView }) => offer(source), { signal });
  for (const page of container.querySelectorAll<HTMLElement>('.page[data-loaded][data-page-number]'))
    offer(viewer.getPageView(Number(page.dataset.pageNumber) - 1));
  const chosen = new WeakMap<EventTarget, string>();
  const remember = ({ target }: Event) => {
    if (target instanceof HTMLSelectElement && OWN_TEXTS in target.dataset) chosen.set(target, target.value);
  };
  for (const event of ['focusin', 'pointerdown', 'keydown'])
    container.addEventListener(event, remember, { signal, capture: true });
  // Before the engine takes the choice for an entry.
  const onChoice = (event: Event) => {
    const { target: list } = event;
    if (!(list instanceof HTMLSelectElement) || !(OWN_TEXTS in list.dataset)) return;
    if (list.value !== OWN_TEXT_VALUE) return remember(event);
    event.stopImmediatePropagation();
    const before = chosen.get(list)?.trim() ?? '';
    choose(list, before);
    openLine(list, before);
  };
  container.addEventListener('input', onChoice, { signal, capture: true });
}

export function LiveOwnEntries({ viewId }: ViewPartProps): null {
  useEffect(() => {
    const viewer = getViewer(viewId);
    if (!viewer) return;
    const listening = new AbortController();
    takeOwnEntries(viewer, listening.signal);
    return () => listening.abort();
  }, [viewId]);
  return null;
}

/**
 * A list that stands in several places of a form is one field. The engine carries texts and ticks over to the other places,
 * but no choice: there the old one would show, and could win over the new one in the saved file.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { storageOf } from '../../../workspace/documents/pending-input.ts';
import { otherViewers, type PageView, type ViewerEntry } from '../../registry.ts';

const LISTS = '.annotationLayer select[data-element-id]';

/** The ids of each field's places by its name. */
const placesOf = new WeakMap<PDFDocumentProxy, Map<string, string[]>>();

async function readPlaces(proxy: PDFDocumentProxy): Promise<void> {
  // The engine has them ready: it draws no list before.
  const fields = (await proxy.getFieldObjects()) as Map<string, { id: string; page: number }[]> | null;
  // The record around several places is on no page.
  const idsOf = (records: { id: string; page: number }[]) =>
    records.filter(({ page }) => page >= 0).map(({ id }) => id);
  placesOf.set(proxy, new Map([...(fields ?? [])].map(([name, records]) => [name, idsOf(records)])));
}

/** In the data of a list that also takes texts it doesn't offer. */
export const OWN_TEXTS = 'ownTexts';

export function choose(list: HTMLSelectElement, entered: unknown): void {
  const chosen = Array.isArray(entered) ? entered : typeof entered === 'string' ? [entered] : null;
  if (!chosen) return;
  const isChosen = ({ value }: HTMLOptionElement) => chosen.includes(value);
  if (OWN_TEXTS in list.dataset && chosen.length > 0 && ![...list.options].some(isChosen)) {
    list.querySelector('[data-own]')?.remove();
    const own = new Option(chosen[0], chosen[0]);
    own.dataset.own = '';
    list.add(own, 0);
  }
  // The browser would choose the first instead of none.
  if (!list.multiple) list.selectedIndex = [...list.options].findIndex(isChosen);
  else for (const option of list.options) option.selected = isChosen(option);
}

/** TeX lists only the first option of a group, and the engine would save each other one that was ever chosen. */
function leaveOtherOptions({ viewer, container }: ViewerEntry, { target }: Event): void {
  const proxy = viewer.pdfDocument;
  if (!proxy || !(target instanceof HTMLInputElement) || target.type !== 'radio' || !target.checked) return;
  const storage = storageOf(proxy);
  for (const option of container.querySelectorAll<HTMLInputElement>('.annotationLayer input[type=radio]')) {
    const id = option.dataset.elementId;
    if (!id || option === target || option.name !== target.name) continue;
    if (storage.getRawValue(id)?.value === true) storage.setValue(id, { value: false });
  }
}

export function keepChoices(entry: ViewerEntry, signal: AbortSignal): void {
  const { viewer, container, eventBus } = entry;
  eventBus.on('annotationlayerrendered', ({ source }: { source: PageView }) => {
    const proxy = viewer.pdfDocument;
    const lists = source.div.querySelectorAll<HTMLSelectElement>(LISTS);
    if (!proxy || lists.length === 0) return;
    // Of what was entered before, the engine also chooses what is only a part of it: "Herr" for "Herr Dr.".
    for (const list of lists) choose(list, storageOf(proxy).getRawValue(list.dataset.elementId!)?.value);
    if (!placesOf.has(proxy)) void readPlaces(proxy);
  });
  const onChoice = ({ target }: Event) => {
    const proxy = viewer.pdfDocument;
    if (!proxy || !(target instanceof HTMLSelectElement) || !target.matches(LISTS)) return;
    const storage = storageOf(proxy);
    // Of no choice the engine stores null, and then can't draw a page's fields any more.
    const value = storage.getRawValue(target.dataset.elementId!)?.value ?? '';
    const places = placesOf.get(proxy)?.get(target.name) ?? [];
    if (places.length < 2) return;
    for (const id of places) storage.setValue(id, { value });
    for (const view of [entry, ...otherViewers(entry)]) {
      if (view.viewer.pdfDocument !== proxy) continue;
      for (const list of view.container.querySelectorAll<HTMLSelectElement>(LISTS))
        if (list !== target && places.includes(list.dataset.elementId!)) choose(list, value);
    }
  };
  container.addEventListener('input', onChoice, { signal });
  container.addEventListener('change', (event) => leaveOtherOptions(entry, event), { signal });
}

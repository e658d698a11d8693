/** Frames the fields that wait for a signature, which the engine leaves invisible, and leads from them to the signing tool. */

import { useEffect } from 'react';
import { pdfDocumentCache } from '../pdf/document-cache.ts';
import { getViewer, type PageView } from '../viewer/registry.ts';
import { documentStore, getDocument } from '../workspace/documents/document-store.ts';
import type { ViewPartProps } from '../workspace/tools/contributions.ts';
import { unsignedWidgetIds } from './digital/signature-field.ts';
import './live-signature-places.css';

interface SignatureAnnotation {
  id: string;
  fieldType?: string;
  alternativeText?: string;
  rect: [left: number, bottom: number, right: number, top: number];
}

const PLACE = 'pv-signature-place';

function makePlace(
  page: PageView,
  { id, alternativeText, rect }: SignatureAnnotation,
  sign: (place: HTMLElement) => void,
): HTMLElement {
  const [left, bottom, right, top] = page.viewport.viewBox;
  const place = document.createElement('button');
  place.type = 'button';
  place.className = PLACE;
  place.dataset.annotationId = id;
  place.ariaLabel = place.title = ['Hier unterschreiben', alternativeText?.trim()].filter(Boolean).join(': ');
  // Parts of the page, because the layer grows and turns with it.
  const percent = (part: number, whole: number) => `${(100 * part) / whole}%`;
  Object.assign(place.style, {
    left: percent(rect[0] - left, right - left),
    top: percent(top - rect[3], top - bottom),
    width: percent(rect[2] - rect[0], right - left),
    height: percent(rect[3] - rect[1], top - bottom),
  });
  place.addEventListener('click', () => sign(place));
  return place;
}

/** Milliseconds in which the signing tool has taken its room. */
const OPENING = 2000;

/** On a phone the tool opens over the lower half of the window, where the field may lie. */
function keepInSight({ dataset }: HTMLElement, container: HTMLElement): void {
  // The page may be drawn anew meanwhile.
  const place = () => container.querySelector(`.${PLACE}[data-annotation-id="${dataset.annotationId}"]`);
  const resizing = new ResizeObserver(() => place()?.scrollIntoView({ block: 'nearest', inline: 'nearest' }));
  resizing.observe(container);
  setTimeout(() => resizing.disconnect(), OPENING);
}

async function framePlaces(documentId: string, container: HTMLElement, page: PageView): Promise<void> {
  const annotations: SignatureAnnotation[] = (await page.pdfPage?.getAnnotations({ intent: 'display' })) ?? [];
  const fields = annotations.filter(({ fieldType, rect }) => fieldType === 'Sig' && rect[2] > rect[0]);
  const record = getDocument(documentId);
  if (!record || fields.length === 0) return;
  const free = unsignedWidgetIds(await pdfDocumentCache(record.bytes, record.password));
  const layer = page.div.querySelector('.annotationLayer');
  if (!layer || getDocument(documentId)?.version !== record.version) return;
  for (const old of layer.querySelectorAll(`.${PLACE}`)) old.remove();
  const sign = (place: HTMLElement) => {
    documentStore.getState().patch(documentId, { tool: 'sign' });
    keepInSight(place, container);
  };
  layer.append(...fields.filter(({ id }) => free.has(id)).map((field) => makePlace(page, field, sign)));
}

export function LiveSignaturePlaces({ documentId, viewId }: ViewPartProps): null {
  useEffect(() => {
    const viewer = getViewer(viewId);
    if (!viewer) return;
    const listening = new AbortController();
    // A damaged form keeps its pages as they are.
    const frame = (page: PageView) => void framePlaces(documentId, viewer.container, page).catch(() => {});
    const onLayer = ({ source }: { source: PageView }) => frame(source);
    viewer.eventBus.on('annotationlayerrendered', onLayer, { signal: listening.signal });
    for (const page of viewer.container.querySelectorAll<HTMLElement>('.page[data-loaded][data-page-number]'))
      frame(viewer.viewer.getPageView(Number(page.dataset.pageNumber) - 1));
    return () => listening.abort();
  }, [documentId, viewId]);
  return null;
}

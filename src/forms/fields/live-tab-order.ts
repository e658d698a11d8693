/** Lets the Tab key go through the fields of a view in the order that each page asks for. */

import { useEffect } from 'react';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { nameAt } from '../../pdf/objects/dict-entries.ts';
import { getPageView, getViewer, type PageView } from '../../viewer/registry.ts';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { tabOverPages } from './tab-over-pages.ts';
import { inReadingOrder, TAB_ORDERS } from './whole-form.ts';

interface StructNode {
  type?: string;
  id?: string;
  children?: StructNode[];
}

/** A field as the engine has put it on the page. */
interface Place {
  id: string;
  section: HTMLElement;
  rect: DOMRect;
}

function structureIds(node: StructNode | null): string[] {
  if (!node) return [];
  return [...(node.type === 'annotation' && node.id ? [node.id] : []), ...(node.children ?? []).flatMap(structureIds)];
}

/** The Tab key follows the elements. The one in use stays, since moving it would take its focus. */
function arrange(sections: readonly HTMLElement[]): void {
  const inUse = Math.max(
    0,
    sections.findIndex((section) => section.contains(document.activeElement)),
  );
  sections[inUse].before(...sections.slice(0, inUse));
  sections[inUse].after(...sections.slice(inUse + 1));
}

async function orderPage(documentId: string, page: PageView, pageNumber: number): Promise<void> {
  const record = getDocument(documentId);
  const sections = page.div.querySelectorAll<HTMLElement>(
    '.annotationLayer > [data-annotation-id]:has(input, textarea, select)',
  );
  if (!record || sections.length === 0) return;
  const pdf = await pdfDocumentCache(record.bytes, record.password);
  const wanted = nameAt(pdf.getPage(pageNumber - 1).node, 'Tabs');
  const order = TAB_ORDERS.find(({ value }) => value === wanted)?.value;
  const places = [...sections].map((section): Place => {
    return { id: section.dataset.annotationId!, section, rect: section.getBoundingClientRect() };
  });
  let ordered: Place[];
  if (order === 'R' || order === 'C') ordered = inReadingOrder(places, order);
  else if (order === 'S') {
    const ids = structureIds((await page.pdfPage?.getStructTree()) as StructNode | null);
    const at = ({ id }: Place) => ids.findIndex((one) => one.endsWith(`_${id}`) || one === id);
    // What the structure doesn't name comes last.
    ordered = places.toSorted((a, b) => (at(a) + 1 || Infinity) - (at(b) + 1 || Infinity) || 0);
  } else return;
  arrange(ordered.map(({ section }) => section));
}

export function LiveTabOrder({ documentId, viewId }: ViewPartProps): null {
  const version = documentStore(({ docs }) => docs.find(({ id }) => id === documentId)?.version);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version may ask for another order
  useEffect(() => {
    const viewer = getViewer(viewId);
    if (!viewer) return;
    const listening = new AbortController();
    const order = (pageNumber: number) => {
      const page = getPageView(viewer, pageNumber);
      // Without an order of its own, a page keeps that of the file.
      if (page) orderPage(documentId, page, pageNumber).catch(() => {});
    };
    const onLayer = ({ pageNumber }: { pageNumber: number }) => order(pageNumber);
    viewer.eventBus.on('annotationlayerrendered', onLayer, { signal: listening.signal });
    tabOverPages(viewer, listening.signal);
    for (const page of viewer.container.querySelectorAll<HTMLElement>('.page[data-loaded][data-page-number]')) {
      order(Number(page.dataset.pageNumber));
    }
    return () => listening.abort();
  }, [documentId, viewId, version]);
  return null;
}

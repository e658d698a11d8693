/**
 * The text of a selection where the window has another: it lacks that of pages which were scrolled past too quickly to be
 * drawn, and also has what lies on layers that are switched off.
 */

import { normalizeUnicode, type PDFDocumentProxy } from 'pdfjs-dist';
import type { ShownText } from '../../workspace/files/converters.ts';
import { contributed } from '../../workspace/tools/contributed.ts';
import { pageElementsOf, type ViewerEntry, viewerAround, viewersShown } from '../registry.ts';

const textLayerOf = (page: HTMLElement) => page.querySelector('.textLayer:has(.endOfContent)');

/** The selected part of a page, as it is in the window now. */
interface SelectedPart {
  copy: DocumentFragment;
  /** Its place among the texts of the page. */
  firstText: number;
}

const TEXTS = 'span[role=presentation]';

function selectedIn(layer: Element, { startContainer, startOffset, endContainer, endOffset }: Range): SelectedPart {
  const part = document.createRange();
  part.selectNodeContents(layer);
  if (layer.contains(startContainer)) part.setStart(startContainer, startOffset);
  if (layer.contains(endContainer)) part.setEnd(endContainer, endOffset);
  const firstText = [...layer.querySelectorAll(TEXTS)].findIndex((text) => part.intersectsNode(text));
  return { copy: part.cloneContents(), firstText };
}

/** `all` are the texts of the page; none where all of them are shown. */
function textOfPart({ copy, firstText }: SelectedPart, all: readonly ShownText[] = []): string {
  for (const [index, text] of copy.querySelectorAll(TEXTS).entries()) {
    if (all[firstText + index]?.isShown !== false) continue;
    if (text.nextSibling instanceof HTMLBRElement) text.nextSibling.remove();
    text.remove();
  }
  for (const lineEnd of copy.querySelectorAll('br')) lineEnd.replaceWith('\n');
  return copy.textContent;
}

async function readPageText(proxy: PDFDocumentProxy, number: number): Promise<string> {
  const { items } = await (await proxy.getPage(number)).getTextContent({ disableNormalization: true });
  return items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('');
}

/** Strg+A selects the whole window. The engine puts this element before its pages to notice that. */
const isWholeViewSelected = (selection: Selection) => (entry: ViewerEntry) => {
  const start = entry.container.querySelector('#hiddenCopyElement');
  return !!start && selection.getRangeAt(0).intersectsNode(start);
};

/** The view whose pages are selected. */
export function selectedViewer(): ViewerEntry | undefined {
  const selection = getSelection();
  if (!selection || selection.isCollapsed) return undefined;
  return viewerAround(selection.anchorNode) ?? viewersShown().find(isWholeViewSelected(selection));
}

/** The views with a layer switched off. Whoever copies can't wait for the engine to tell. */
const hidingLayers = new WeakSet<ViewerEntry>();

export function followHiddenLayers(entry: ViewerEntry, signal: AbortSignal): void {
  const { viewer, eventBus } = entry;
  const look = async () => {
    const layers = [...((await viewer.optionalContentConfigPromise) ?? [])];
    if (layers.some(([, { visible }]) => !visible)) hidingLayers.add(entry);
    else hidingLayers.delete(entry);
  };
  for (const event of ['pagesinit', 'optionalcontentconfigchanged']) eventBus.on(event, look, { signal });
}

const numberOf = (page: HTMLElement) => Number(page.dataset.pageNumber);

async function readShownTexts({ viewer }: ViewerEntry, proxy: PDFDocumentProxy, pages: readonly HTMLElement[]) {
  const layers = (await viewer.optionalContentConfigPromise) ?? [];
  const read = await contributed.converters.shownTexts?.();
  return read?.(proxy, layers, pages.map(numberOf));
}

/** Null where the browser itself can copy the selection: the window has the text of all its pages, and no other. */
export function longSelectionText(): Promise<string> | null {
  const selection = getSelection();
  const entry = selectedViewer();
  const pdfDocument = entry?.viewer.pdfDocument;
  // Forms that are laid out by the window have all their pages there.
  if (!selection || !pdfDocument || pdfDocument.isPureXfa) return null;
  const range = selection.getRangeAt(0);
  const pages = pageElementsOf(entry).filter((page) => range.intersectsNode(page));
  const hidesLayers = hidingLayers.has(entry);
  // The engine would copy the whole document after reading it, which Safari no longer allows then.
  if (!hidesLayers && pages.every(textLayerOf) && !isWholeViewSelected(selection)(entry)) return null;
  const shown = hidesLayers ? readShownTexts(entry, pdfDocument, pages) : undefined;
  const texts = pages.map(async (page) => {
    const layer = textLayerOf(page);
    // Before anything is waited for: the selection may be gone then.
    const part = layer && selectedIn(layer, range);
    const all = (await shown)?.get(numberOf(page));
    if (part) return textOfPart(part, all);
    if (!all) return readPageText(pdfDocument, numberOf(page));
    return all.map(({ text, isShown }) => (isShown ? text : '')).join('');
  });
  return Promise.all(texts).then((all) => normalizeUnicode(all.join('\n')).replaceAll('\0', ''));
}

/** The pages that are selected from their first to their last word. */
export function wholePagesSelected(): { proxy: PDFDocumentProxy; pageNumbers: number[] } | undefined {
  const entry = selectedViewer();
  const proxy = entry?.viewer.pdfDocument;
  const range = proxy && getSelection()?.getRangeAt(0);
  if (!range) return undefined;
  const isIn = (page: HTMLElement) =>
    range.isPointInRange(page, 0) && range.isPointInRange(page, page.childNodes.length);
  const pages = pageElementsOf(entry).filter(isIn);
  return pages.length > 0 ? { proxy, pageNumbers: pages.map(numberOf) } : undefined;
}

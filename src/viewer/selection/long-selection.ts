/** The text of a selection that also goes over pages which were scrolled past too quickly to be drawn: the window lacks theirs. */

import { normalizeUnicode, type PDFDocumentProxy } from 'pdfjs-dist';
import { pageElementsOf, type ViewerEntry, viewerAround, viewersShown } from '../registry.ts';

const textLayerOf = (page: HTMLElement) => page.querySelector('.textLayer:has(.endOfContent)');

function selectedIn(layer: Element, { startContainer, startOffset, endContainer, endOffset }: Range): string {
  const part = document.createRange();
  part.selectNodeContents(layer);
  if (layer.contains(startContainer)) part.setStart(startContainer, startOffset);
  if (layer.contains(endContainer)) part.setEnd(endContainer, endOffset);
  const copy = part.cloneContents();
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

/** Null where the browser itself can copy the selection: the window has the text of all its pages. */
export function longSelectionText(): Promise<string> | null {
  const selection = getSelection();
  const entry = selectedViewer();
  const pdfDocument = entry?.viewer.pdfDocument;
  // Forms that are laid out by the window have all their pages there.
  if (!selection || !pdfDocument || pdfDocument.isPureXfa) return null;
  const range = selection.getRangeAt(0);
  const pages = pageElementsOf(entry).filter((page) => range.intersectsNode(page));
  // The engine would copy the whole document after reading it, which Safari no longer allows then.
  if (pages.every(textLayerOf) && !isWholeViewSelected(selection)(entry)) return null;
  const texts = pages.map((page) => {
    const layer = textLayerOf(page);
    return layer ? selectedIn(layer, range) : readPageText(pdfDocument, Number(page.dataset.pageNumber));
  });
  return Promise.all(texts).then((all) => normalizeUnicode(all.join('\n')).replaceAll('\0', ''));
}

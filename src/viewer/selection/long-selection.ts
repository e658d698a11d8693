/** The text of a selection that also goes over pages which were scrolled past too quickly to be drawn: the window lacks theirs. */

import { normalizeUnicode, type PDFDocumentProxy } from 'pdfjs-dist';
import { pageElementsOf, viewerAround } from '../registry.ts';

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

/** Null where the window has the text of all selected pages. */
export function longSelectionText(): Promise<string> | null {
  const selection = getSelection();
  const entry = selection?.isCollapsed === false ? viewerAround(selection.anchorNode) : undefined;
  const pdfDocument = entry?.viewer.pdfDocument;
  // Forms that are laid out by the window have all their pages there.
  if (!selection || !pdfDocument || pdfDocument.isPureXfa) return null;
  const range = selection.getRangeAt(0);
  const pages = pageElementsOf(entry).filter((page) => range.intersectsNode(page));
  if (pages.every(textLayerOf)) return null;
  const texts = pages.map((page) => {
    const layer = textLayerOf(page);
    return layer ? selectedIn(layer, range) : readPageText(pdfDocument, Number(page.dataset.pageNumber));
  });
  return Promise.all(texts).then((all) => normalizeUnicode(all.join('\n')).replaceAll('\0', ''));
}

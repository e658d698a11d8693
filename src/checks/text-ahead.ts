/** The text of the pages, which the engine reads in its worker while the caller is at other work. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type PageTextItem, pageTextItems } from '../pdf/text/page-text-items.ts';

/** Enough to keep the engine busy, and few enough to come back in order and let the pages in view get their turn. */
const PAGES_AT_ONCE = 20;

export async function textOfPage(proxy: PDFDocumentProxy, pageIndex: number): Promise<readonly PageTextItem[]> {
  return pageTextItems(await proxy.getPage(pageIndex + 1));
}

/** Starts on these pages, or on all. A page that fails does so again for whoever asks for its text. */
export function readTextAhead(
  proxy: PDFDocumentProxy,
  signal?: AbortSignal,
  pageIndices = Array.from({ length: proxy.numPages }, (_, index) => index),
): void {
  let next = 0;
  const readOn = async () => {
    while (next < pageIndices.length && !signal?.aborted) {
      // Fetched a round early: else the engine would stand idle between a page's two questions.
      const later = pageIndices[next + PAGES_AT_ONCE];
      if (later !== undefined) proxy.getPage(later + 1).catch(() => {});
      await textOfPage(proxy, pageIndices[next++]);
    }
  };
  for (let reader = 0; reader < PAGES_AT_ONCE; reader++) readOn().catch(() => {});
}

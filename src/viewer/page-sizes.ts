/** The size of every page of a document, read once per engine document. */

import type { PDFDocumentProxy } from 'pdfjs-dist';

export interface PageSize {
  /** PDF units, with the page's own rotation applied. */
  width: number;
  height: number;
  /** The page's own rotation in degrees. */
  rotate: number;
}

const sizesOf = new WeakMap<PDFDocumentProxy, Promise<PageSize[]>>();

/** Pages asked for at once: enough to keep the engine busy, few enough to let the view's own requests through. */
const BATCH = 64;

async function readPageSizes(proxy: PDFDocumentProxy): Promise<PageSize[]> {
  const sizes: PageSize[] = [];
  while (sizes.length < proxy.numPages) {
    const count = Math.min(BATCH, proxy.numPages - sizes.length);
    const first = sizes.length + 1;
    const pages = await Promise.all(Array.from({ length: count }, (_, index) => proxy.getPage(first + index)));
    for (const page of pages) {
      const { width, height } = page.getViewport({ scale: 1 });
      sizes.push({ width, height, rotate: page.rotate });
    }
  }
  return sizes;
}

export function getPageSizes(proxy: PDFDocumentProxy): Promise<PageSize[]> {
  const known = sizesOf.get(proxy);
  if (known) return known;
  const sizes = readPageSizes(proxy);
  sizesOf.set(proxy, sizes);
  sizes.catch(() => sizesOf.delete(proxy));
  return sizes;
}

/** Looks at pages as they are drawn: which are blank, and where the content of one lies. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { boundingRect, growRect, type Rect } from '../../pdf/geometry/rect.ts';
import { renderGrayByLongSide } from '../../pdf/raster/gray-page.ts';
import { readTextContent } from '../../pdf/text/page-text-items.ts';
import { isPageInView } from '../../viewer/registry.ts';
import { findContentBox, isBlankImage } from './page-ink.ts';

async function drawGray(proxy: PDFDocumentProxy, pageNumber: number, longSide: number) {
  const drawn = await renderGrayByLongSide(proxy, pageNumber, longSide);
  // The engine would keep the unpacked scans of all pages.
  if (!isPageInView(proxy, pageNumber)) drawn.page.cleanup();
  return drawn;
}

/** Gives indices; `progress` gets the number of each page that is done. */
export async function findBlankPages(
  proxy: PDFDocumentProxy,
  progress?: (pageNumber: number) => void,
): Promise<number[]> {
  const blank: number[] = [];
  for (let pageNumber = 1; pageNumber <= proxy.numPages; pageNumber++) {
    const { items } = await readTextContent(await proxy.getPage(pageNumber));
    const hasText = items.some(({ str }) => str.trim());
    if (!hasText && isBlankImage((await drawGray(proxy, pageNumber, 160)).image)) blank.push(pageNumber - 1);
    progress?.(pageNumber);
  }
  return blank;
}

/** In points of the page, `margin` wider on every side; null for an empty page. */
export async function detectContentBox(proxy: PDFDocumentProxy, pageNumber: number, margin = 6): Promise<Rect | null> {
  const { image, viewport } = await drawGray(proxy, pageNumber, 900);
  const box = findContentBox(image);
  if (!box) return null;
  const corner = (x: number, y: number) => viewport.convertToPdfPoint(x, y) as [number, number];
  return growRect(boundingRect([corner(box[0], box[1]), corner(box[2], box[3])]), margin);
}

/** The places that typing on a page leads to: those that it draws, and on a scan those that its picture shows. */

import { picturedText } from '../../pdf/content/pictured-text.ts';
import { isScanWithoutText } from '../../pdf/content/stamped-scans.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { loadPageSlots, type PageSlots, readPageSlots, type ShownDocument } from './page-slots.ts';

/** Pages count from 1. */
export async function isScannedPage({ bytes, password }: ShownDocument, pageNumber: number): Promise<boolean> {
  const document = await pdfDocumentCache(bytes, password);
  const page = document.getPage(pageNumber - 1);
  return picturedText(document, page) === 'recognised' || isScanWithoutText(document, page);
}

/** Without the texts that are left out, the places are as if those had never been written. */
export async function loadTypingSlots(
  document: ShownDocument,
  pageNumber: number,
  isLeftOut?: (item: PageTextItem) => boolean,
): Promise<PageSlots> {
  if (await isScannedPage(document, pageNumber)) {
    const { loadScanSlots } = await import('./scan-slots.ts');
    return loadScanSlots(document, pageNumber, isLeftOut);
  }
  return isLeftOut ? readPageSlots(document, pageNumber, isLeftOut) : loadPageSlots(document, pageNumber);
}

/** Scans with a few words added, such as "Anlage 1": to a reader of texts they look like short pages, though their own text is missing. */

import { pdfDocumentCache } from '../document-cache.ts';
import { isScanWithoutText } from './stamped-scans.ts';

/** In characters. What is added to a scan is shorter, and most other pages needn't be looked at. */
const LONGEST_NOTE = 300;

export interface PdfFile {
  bytes: Uint8Array;
  password?: string;
}

/** `text` is all that can be read on the page. A file that can't be looked into has none. */
export async function isNotedScan({ bytes, password }: PdfFile, pageNumber: number, text: string): Promise<boolean> {
  if (text.length > LONGEST_NOTE) return false;
  const doc = await pdfDocumentCache(bytes, password).catch(() => undefined);
  return !!doc && pageNumber <= doc.getPageCount() && isScanWithoutText(doc, doc.getPage(pageNumber - 1));
}

/** The blank pages of an open document, also those that the program itself has numbered or marked. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { countStampedPages, removeStamps, type StampKind } from '../../pdf/content/stamp-markers.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { readTextContent } from '../../pdf/text/page-text-items.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { findBlankPages } from '../format/page-detection.ts';
import { withRenderDocument } from '../with-render-document.ts';

/** The texts on a page; only their numbers differ from page to page. */
async function textsOn(proxy: PDFDocumentProxy, index: number): Promise<string[]> {
  const { items } = await readTextContent(await proxy.getPage(index + 1));
  return items.flatMap(({ str }) => str.replace(/\d+/g, '').trim() || []);
}

/** Marks that no page with content has are content themselves: a sheet that says "Anlage 3" parts what lies around it. */
async function withoutDividers(proxy: PDFDocumentProxy, blank: readonly number[]): Promise<number[]> {
  const marks = new Map<number, string[]>();
  for (const index of blank) marks.set(index, await textsOn(proxy, index));
  const left = new Set([...marks.values()].flat());
  for (let index = 0; index < proxy.numPages && left.size > 0; index++) {
    if (!marks.has(index)) for (const text of await textsOn(proxy, index)) left.delete(text);
  }
  return blank.filter((index) => !marks.get(index)!.some((text) => left.has(text)));
}

/** Gives indices; `progress` gets the number of each page that is done. */
export async function findBlankPagesBeneathMarks(
  { bytes, password, proxy }: Pick<OpenDocument, 'bytes' | 'password' | 'proxy'>,
  progress?: (pageNumber: number) => void,
): Promise<number[]> {
  const counts = countStampedPages(await pdfDocumentCache(bytes, password));
  const kinds = (Object.keys(counts) as StampKind[]).filter((kind) => counts[kind] > 0);
  if (kinds.length === 0) return findBlankPages(proxy, progress);
  const doc = await loadPdf(bytes, password);
  for (const kind of kinds) removeStamps(doc, kind);
  const unmarked = await savePdf(doc);
  const blank = await withRenderDocument({ open: openRenderDocument }, unmarked, (shown) =>
    findBlankPages(shown, progress),
  );
  return withoutDividers(proxy, blank);
}

/** The blank pages of an open document, also those that the program itself has numbered or marked. */

import { countStampedPages, removeStamps, type StampKind } from '../../pdf/content/stamp-markers.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { findBlankPages } from '../format/page-detection.ts';
import { withRenderDocument } from '../with-render-document.ts';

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
  return withRenderDocument({ open: openRenderDocument }, unmarked, (shown) => findBlankPages(shown, progress));
}

/** A list that a panel reads from the document's objects, whose entries are addressed by their position. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { pdfDocumentCache } from '../pdf/document-cache.ts';
import { useLoaded } from '../ui/use-loaded.ts';
import type { OpenDocument } from '../workspace/documents/document-store.ts';

/** The list before an edit stays in sight until the next is read; meanwhile it `isStale` and must start no edit. */
export function useDocumentList<Entry>({ bytes, password, busy }: OpenDocument, list: (doc: PDFDocument) => Entry[]) {
  const read = async () => list(await pdfDocumentCache(bytes, password));
  const { value, loading, error } = useLoaded(read, [bytes, password], { keep: true });
  return { entries: value, error, isStale: loading || busy !== null };
}

/** A search through an open document as a task of its own. */

import { documentStore, getDocument, type OpenDocument } from '../workspace/documents/document-store.ts';
import { runDocumentTask } from '../workspace/documents/document-task.ts';
import type { PageWalk } from './collect-from-pages.ts';

/** Gives nothing when the search failed, or ended quietly because the document was closed. */
export function searchDocument<Found>(
  documentId: string,
  label: string,
  search: (record: OpenDocument, walk: PageWalk) => Promise<Found>,
): Promise<Found | undefined> {
  return runDocumentTask(documentId, label, async (record) => {
    const closed = new AbortController();
    const unsubscribe = documentStore.subscribe(() => getDocument(documentId) || closed.abort());
    try {
      const found = await search(record, { signal: closed.signal });
      return closed.signal.aborted ? undefined : found;
    } catch (error) {
      if (closed.signal.aborted) return undefined;
      throw error;
    } finally {
      unsubscribe();
    }
  });
}

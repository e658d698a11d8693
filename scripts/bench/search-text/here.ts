/*
 * Searches the long document through the program's own stores. It is opened and the query set
 * once; each run then puts a newly opened proxy under the same id, searches, and fails unless the
 * first result holds exactly one hit.
 */
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { runSearch } from '../../../src/viewer/search/search-run.ts';
import { searchStore } from '../../../src/viewer/search/search-store.ts';
import { documentStore, getDocument } from '../../../src/workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../../src/workspace/files/open-document.ts';
import { longDocument } from '../first-page/document.ts';

export async function prepare() {
  const bytes = await longDocument();
  const id = (await openDocumentBytes('Vertrag.pdf', bytes))!;
  searchStore.setState({ query: '299.17 Der Vertrag' });
  return async () => {
    const before = getDocument(id)!.proxy;
    documentStore.getState().patch(id, { proxy: await openRenderDocument(bytes) });
    await runSearch(id);
    const hits = searchStore.getState().results?.[0]?.hits.length;
    if (hits !== 1) throw new Error(`${hits} hits`);
    // The replaced proxy is destroyed only now, after the search on its successor.
    setTimeout(() => before.loadingTask.destroy());
  };
}

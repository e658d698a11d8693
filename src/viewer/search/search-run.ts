/** One run of the search: through a document, all open ones, or the files of a folder. Only the newest run publishes. */

import { documentStore, getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import type { FolderListing } from '../../workspace/files/pick-files.ts';
import { closeFind, findInView } from '../view-commands.ts';
import { findHits } from './find-hits.ts';
import { type FileTexts, folderFileTexts } from './folder-texts.ts';
import { nextPageText } from './page-text.ts';
import { buildSearchPattern } from './search-pattern.ts';
import { SEARCH_HIT_LIMIT, type SearchResult, searchStore } from './search-store.ts';

/** Pages after which the list on the screen grows. */
const PUBLISH_EVERY = 25;
let searchGeneration = 0;

/** Ends the run that is going on, if there is one. */
export function stopSearch(): void {
  searchGeneration++;
  if (searchStore.getState().running) searchStore.setState({ running: false });
}

interface Run {
  pattern: RegExp;
  isCurrent: () => boolean;
  /** Whether the list grows while the run goes on. */
  publish: (progress: Partial<ReturnType<typeof searchStore.getState>>) => void;
}

const countHits = (results: readonly SearchResult[]) => results.reduce((sum, { hits }) => sum + hits.length, 0);

function searchTexts(result: SearchResult, texts: FileTexts, pattern: RegExp, limit: number): void {
  const unread: number[] = [];
  for (const [index, text] of texts.entries()) {
    if (text === null) unread.push(index + 1);
    else result.hits.push(...findHits(text, index + 1, pattern, limit - result.hits.length));
  }
  result.unread = unread;
}

async function searchFolder(folder: FolderListing, run: Run): Promise<SearchResult[]> {
  const results: SearchResult[] = [];
  const files = { done: 0, total: folder.files.length, unreadable: 0 };
  let scanned = 0;
  run.publish({ files: { ...files } });
  for (const file of folder.files) {
    const left = SEARCH_HIT_LIMIT - countHits(results);
    if (left <= 0) break;
    const texts = await folderFileTexts(file);
    if (!run.isCurrent()) return results;
    const result: SearchResult = { docId: `folder:${file.path}`, name: file.path, hits: [], unread: 'all' };
    if (texts) searchTexts(result, texts, run.pattern, left);
    else files.unreadable++;
    results.push(result);
    files.done++;
    scanned += texts?.length ?? 0;
    run.publish({ scanned, results: [...results], files: { ...files } });
  }
  searchStore.setState({ scanned, files });
  return results;
}

async function searchDocuments(documents: readonly OpenDocument[], run: Run): Promise<SearchResult[]> {
  const results: SearchResult[] = [];
  let scanned = 0;
  let left = SEARCH_HIT_LIMIT;
  for (const { id, name, proxy } of documents) {
    const unread: number[] = [];
    const result: SearchResult = { docId: id, name, hits: [], unread };
    results.push(result);
    for (let page = 1; page <= proxy.numPages && left > 0; page++) {
      const text = await nextPageText(proxy, page);
      if (!run.isCurrent()) return results;
      if (text === null) unread.push(page);
      const hits = findHits(text ?? '', page, run.pattern, left);
      result.hits.push(...hits);
      left -= hits.length;
      if (++scanned % PUBLISH_EVERY === 0) {
        run.publish({ scanned, results: results.map((entry) => ({ ...entry, hits: [...entry.hits] })) });
      }
    }
  }
  searchStore.setState({ scanned });
  return results;
}

/**
 * Searches for what the store holds and fills its results. `keepPlace` renews list and marks after an edit or in a
 * newly shown document: the view stays where it is, and the old list until the new one is complete.
 */
export async function runSearch(documentId: string, { keepPlace = false } = {}): Promise<void> {
  const generation = ++searchGeneration;
  const isCurrent = () => generation === searchGeneration;
  const { query, caseSensitive, wholeWord, regex, scope, folder, results, set } = searchStore.getState();
  if (!query.trim() || (scope === 'folder' && !folder)) {
    set({ results: null, error: null, running: false });
    closeFind(documentId);
    return;
  }
  let pattern: RegExp;
  try {
    pattern = buildSearchPattern({ query, caseSensitive, wholeWord, regex });
  } catch (error) {
    set({ results: null, error: (error as Error).message, running: false });
    closeFind(documentId);
    return;
  }

  const renews = keepPlace && results !== null;
  if (!renews) set({ running: true, scanned: 0 });
  set({ error: null });
  if (!regex && scope !== 'folder') {
    findInView(documentId, { query, caseSensitive, entireWord: wholeWord, matchDiacritics: true, keepPlace });
  } else if (!keepPlace) {
    closeFind(documentId);
  }

  const run: Run = { pattern, isCurrent, publish: (progress) => !renews && set(progress) };
  const { docs } = documentStore.getState();
  const documents = scope === 'open' ? docs : [getDocument(documentId)].filter((doc) => doc !== undefined);
  const found = scope === 'folder' ? await searchFolder(folder!, run) : await searchDocuments(documents, run);
  if (isCurrent()) set({ results: found, running: false });
}

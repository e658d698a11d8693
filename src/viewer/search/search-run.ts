/** One run of the search: through a document, all open ones, or the files of a folder. Only the newest run publishes. */

import { documentStore, getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import type { FolderListing } from '../../workspace/files/pick-files.ts';
import { closeFind, findInView } from '../view-commands.ts';
import { folderFileTexts } from './folder-texts.ts';
import { findHitsInWorker } from './hits-in-worker.ts';
import { findAcrossBreak } from './page-breaks.ts';
import { isTextless, nextPageText } from './page-text.ts';
import { buildSearchPattern } from './search-pattern.ts';
import { SEARCH_HIT_LIMIT, type SearchResult, searchStore } from './search-store.ts';

/** Pages that are searched at once. Then the list on the screen grows: first soon, later seldom. */
const [FIRST_BATCH, BATCH] = [5, 25];

let latestRun = new AbortController();

/** What the list was made for, once its run has come to the end. A run that was stopped leaves only a part. */
let completedFor: unknown[] = [];

/** Ends the run that is going on, if there is one. */
export function stopSearch(): void {
  latestRun.abort();
  if (searchStore.getState().running) searchStore.setState({ running: false });
}

interface Run {
  pattern: RegExp;
  /** How far a match may reach, in characters; 0 for an expression of the person's own, which may take long. */
  reach: number;
  /** Aborted when a newer run has begun. */
  signal: AbortSignal;
  results: SearchResult[];
  /** How many hits the run may still collect. */
  left: number;
  scanned: number;
  /** Whether the list grows while the run goes on. */
  publish: (progress: Partial<ReturnType<typeof searchStore.getState>>) => void;
}

interface PageReader {
  /** Gives null for a page that can't be read. */
  readText: (page: number) => Promise<string | null> | string | null;
  isTextless: (page: number) => Promise<boolean> | boolean;
}

/** Goes through the pages of one document or file. */
async function searchPages(
  run: Run,
  { docId, name }: Pick<SearchResult, 'docId' | 'name'>,
  pages: number,
  reader: PageReader,
): Promise<void> {
  const place = run.results.length;
  let result: SearchResult = { docId, name, hits: [], unread: [], textless: [] };
  run.results.push(result);
  let nextPage = 1;
  let lastText: string | null = null;
  while (nextPage <= pages && run.left > 0) {
    const firstPage = nextPage;
    nextPage += firstPage === 1 ? FIRST_BATCH : BATCH;
    const texts: (string | null)[] = [];
    const unread: number[] = [];
    const textless: number[] = [];
    for (let page = firstPage; page < nextPage && page <= pages; page++) {
      const text = await reader.readText(page);
      const hasNothing = text !== null && (await reader.isTextless(page));
      if (run.signal.aborted) return;
      texts.push(text);
      if (text === null) unread.push(page);
      else if (hasNothing) textless.push(page);
    }
    const onPages = await findHitsInWorker({ pattern: run.pattern, texts, firstPage, limit: run.left }, run.signal);
    if (run.signal.aborted) return;
    const above = [lastText, ...texts];
    const acrossBreaks = texts.flatMap((text, index) =>
      run.reach > 0 ? findAcrossBreak([above[index] ?? '', text ?? ''], firstPage + index - 1, run) : [],
    );
    lastText = texts.at(-1) ?? null;
    const hits = [...onPages, ...acrossBreaks].sort((a, b) => a.page - b.page || a.index - b.index).slice(0, run.left);
    run.left -= hits.length;
    run.scanned += texts.length;
    // A new record, because the list on the screen holds the last one.
    result = {
      docId,
      name,
      hits: [...result.hits, ...hits],
      unread: [...(result.unread as number[]), ...unread],
      textless: [...result.textless, ...textless],
    };
    run.results[place] = result;
    run.publish({ scanned: run.scanned, results: [...run.results] });
  }
}

async function searchFolder({ files }: FolderListing, run: Run): Promise<void> {
  const progress = { done: 0, total: files.length, unreadable: 0 };
  run.publish({ files: { ...progress } });
  for (const file of files) {
    if (run.left <= 0) break;
    const read = await folderFileTexts(file);
    if (run.signal.aborted) return;
    const source = { docId: `folder:${file.path}`, name: file.path };
    if (read) {
      const { texts, textless } = read;
      await searchPages(run, source, texts.length, {
        readText: (page) => texts[page - 1],
        isTextless: (page) => textless.has(page),
      });
      if (run.signal.aborted) return;
    } else {
      run.results.push({ ...source, hits: [], unread: 'all', textless: [] });
      progress.unreadable++;
    }
    progress.done++;
    run.publish({ results: [...run.results], files: { ...progress } });
  }
  searchStore.setState({ files: progress });
}

async function searchDocuments(documents: readonly OpenDocument[], run: Run): Promise<void> {
  for (const { id, name, proxy } of documents) {
    await searchPages(run, { docId: id, name }, proxy.numPages, {
      readText: (page) => nextPageText(proxy, page),
      isTextless: (page) => isTextless(proxy, page),
    });
    if (run.signal.aborted) return;
  }
}

/**
 * Searches for what the store holds and fills its results. `keepPlace` renews list and marks after an edit or in a
 * newly shown document: the view stays where it is, and the old list until the new one is complete.
 */
export async function runSearch(documentId: string, { keepPlace = false } = {}): Promise<void> {
  latestRun.abort();
  latestRun = new AbortController();
  const { signal } = latestRun;
  const { query, caseSensitive, wholeWord, regex, scope, folder, results, scanned, set } = searchStore.getState();
  const endWithout = (error: string | null) => {
    set({ results: null, error, running: false });
    closeFind(documentId);
  };
  if (!query.trim() || (scope === 'folder' && !folder)) return endWithout(null);
  try {
    const pattern = buildSearchPattern({ query, caseSensitive, wholeWord, regex });
    const request = [query, caseSensitive, wholeWord, regex, scope, folder];
    const keepsList = keepPlace && results !== null;
    const renews = keepsList && request.every((part, index) => part === completedFor[index]);
    if (!renews) {
      completedFor = [];
      set({ running: true, scanned: 0 });
    }
    set({ error: null });
    if (!regex && scope !== 'folder') {
      findInView(documentId, { query, caseSensitive, entireWord: wholeWord, matchDiacritics: true, keepPlace });
    } else if (!keepPlace) {
      closeFind(documentId);
    }

    const publish: Run['publish'] = (progress) => {
      // The part of a list that is there stays until this run has come as far.
      if (!renews) set(keepsList && run.scanned < scanned ? { ...progress, results } : progress);
    };
    // Divided words and accents that stand alone take more room than what is typed.
    const reach = regex ? 0 : 2 * query.length;
    const run: Run = { pattern, reach, signal, results: [], left: SEARCH_HIT_LIMIT, scanned: 0, publish };
    const { docs } = documentStore.getState();
    const documents = scope === 'open' ? docs : [getDocument(documentId)].filter((doc) => doc !== undefined);
    await (scope === 'folder' ? searchFolder(folder!, run) : searchDocuments(documents, run));
    if (signal.aborted) return;
    completedFor = request;
    set({ results: run.results, scanned: run.scanned, running: false });
  } catch (error) {
    if (!signal.aborted) endWithout((error as Error).message);
  }
}

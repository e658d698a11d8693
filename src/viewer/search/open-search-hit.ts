/** Shows a hit of the search list at its place, in whichever document or file it is. */

import { documentStore, getDocument, isNarrowScreen } from '../../workspace/documents/document-store.ts';
import type { ListedFile } from '../../workspace/files/pick-files.ts';
import { getViewer } from '../registry.ts';
import { findInView, uncoverPages } from '../view-commands.ts';
import { readViewState, viewStore } from '../view-store.ts';
import { shareFileTexts } from './folder-texts.ts';
import { hitKey, type SearchHit, searchStore } from './search-store.ts';

/** A document of thousands of pages needs a while before it can be moved. */
const LONGEST_WAIT_MS = 60_000;

/** The documents opened for files of a folder. By the listing's record: two folders may hold files of the same name. */
const openedFolderHits = new WeakMap<ListedFile, string>();

async function documentOfFile(file: ListedFile): Promise<string | null> {
  const opened = openedFolderHits.get(file);
  if (opened && getDocument(opened)) return opened;
  const { openDocumentBytes, reportUnreadable } = await import('../../workspace/files/open-document.ts');
  try {
    const source = await file.read();
    const bytes = new Uint8Array(await source.arrayBuffer());
    // The list stays in sight beside the new document.
    const id = await openDocumentBytes(file.name, bytes, { panel: isNarrowScreen() ? undefined : 'search' });
    if (!id) return null;
    openedFolderHits.set(file, id);
    await shareFileTexts(file, source, getDocument(id)!.proxy);
    return id;
  } catch (error) {
    reportUnreadable(file.name, error);
    return null;
  }
}

/** False when the document is closed again or doesn't get ready. */
export function viewReady(documentId: string): Promise<boolean> {
  if (readViewState(documentId).ready) return Promise.resolve(true);
  return new Promise((resolve) => {
    const finish = (ready: boolean) => {
      stopListening();
      clearTimeout(timer);
      resolve(ready);
    };
    const stopListening = viewStore.subscribe(() => {
      if (readViewState(documentId).ready) finish(true);
      else if (!getDocument(documentId)) finish(false);
    });
    const timer = setTimeout(() => finish(false), LONGEST_WAIT_MS);
  });
}

/** Time for the window to show a tab that was just activated. */
const TAB_SWITCH_MS = 20;

let latest = 0;

/** `docId` is that of the hit's result. */
export async function openSearchHit(docId: string, hit: SearchHit): Promise<void> {
  const turn = ++latest;
  const { folder, query, regex, caseSensitive, wholeWord } = searchStore.getState();
  searchStore.setState({ openedHit: hitKey(docId, hit) });

  let target: string | null = docId;
  if (docId.startsWith('folder:')) {
    const file = folder?.files.find(({ path }) => `folder:${path}` === docId);
    target = file ? await documentOfFile(file) : null;
  }
  if (!target || !getDocument(target) || turn !== latest) return;
  if (documentStore.getState().active !== target) documentStore.getState().activate(target);
  uncoverPages(target);

  await new Promise((resolve) => setTimeout(resolve, TAB_SWITCH_MS));
  // A tool that fills the window hides the pages.
  if (!getViewer(target) && getDocument(target)?.tool) documentStore.getState().patch(target, { tool: null });
  if (!(await viewReady(target)) || turn !== latest) return;
  findInView(target, {
    ...(regex ? { query: hit.match, caseSensitive: true } : { query, caseSensitive, entireWord: wholeWord }),
    matchDiacritics: true,
    target: hit,
  });
}

/** In a narrow window, or one zoomed far, the match that Enter has led to lies behind the panel. */
export function uncoverMarkedHit(documentId: string): void {
  if (!isNarrowScreen()) return;
  const { current } = readViewState(documentId).find;
  const result = searchStore.getState().results?.find(({ docId }) => docId === documentId);
  const hit = result?.hits.filter(({ isTyped }) => !isTyped)[current - 1];
  if (hit) void openSearchHit(documentId, hit);
  else uncoverPages(documentId);
}

/** What the keys for searching do. */

import { showPanel } from '../../workspace/documents/document-store.ts';
import { findInView } from '../view-commands.ts';
import { searchStore } from './search-store.ts';

export const searchInputId = (documentId: string) => `search-input-${documentId}`;

/** The document whose panel takes the focus as soon as it is there. */
let awaitedPanel: string | null = null;

/** Puts the cursor into the search field of the document's panel and selects what stands in it. */
export function focusSearchInput(documentId: string): void {
  const input = document.getElementById(searchInputId(documentId));
  if (!(input instanceof HTMLInputElement)) return;
  awaitedPanel = null;
  input.focus();
  input.select();
}

/** Shows the search panel with the cursor in its field, also when it still has to load. */
export function openSearch(documentId: string): void {
  showPanel(documentId, 'search');
  awaitedPanel = documentId;
  requestAnimationFrame(() => focusSearchInput(documentId));
}

/** Call it when the panel of a document has appeared. */
export function focusAwaitedPanel(documentId: string): void {
  if (awaitedPanel === documentId) focusSearchInput(documentId);
}

/** Goes to the next or previous match of what was searched for last. */
export function findAgain(documentId: string, backwards = false): void {
  const { query, regex, caseSensitive, wholeWord } = searchStore.getState();
  if (!query || regex) return;
  findInView(documentId, {
    query,
    again: true,
    previous: backwards,
    caseSensitive,
    entireWord: wholeWord,
    matchDiacritics: true,
  });
}

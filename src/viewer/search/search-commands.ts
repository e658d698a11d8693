/** What the keys for searching do. */

import { documentStore, leaveField } from '../../workspace/documents/document-store.ts';
import { contributed } from '../../workspace/tools/contributed.ts';
import { findInView } from '../view-commands.ts';
import { searchStore } from './search-store.ts';

export const searchInputId = (documentId: string) => `search-input-${documentId}`;

/** Puts the cursor into the search field of the document's panel and selects what stands in it. */
function focusSearchInput(documentId: string): boolean {
  const input = document.getElementById(searchInputId(documentId));
  if (!(input instanceof HTMLInputElement)) return false;
  input.focus();
  input.select();
  return true;
}

/** The panel that is about to appear. What is typed meanwhile is meant for it, not for the document. */
let awaited: { documentId: string; typed: string; arrival: AbortController } | null = null;

const LONGEST_LOADING_MS = 5000;

function awaitPanel(documentId: string): void {
  awaited?.arrival.abort();
  const panel = { documentId, typed: '', arrival: new AbortController() };
  const { signal } = panel.arrival;
  const keep = (event: KeyboardEvent) => {
    if (event.key.length > 1 || event.ctrlKey || event.metaKey) return;
    panel.typed += event.key;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('keydown', keep, { capture: true, signal });
  setTimeout(() => panel.arrival.abort(), LONGEST_LOADING_MS);
  awaited = panel;
}

export const isSearchAwaited = () => awaited !== null && !awaited.arrival.signal.aborted;

/** Shows the search panel with the cursor in its field. A view that has taken the pages' place makes way. */
export function openSearch(documentId: string): void {
  leaveField();
  documentStore
    .getState()
    .patch(documentId, ({ tool }) => ({ panel: 'search', tool: tool && tool in contributed.mainViews ? null : tool }));
  // A busy device may take a while until the next frame.
  awaitPanel(documentId);
  requestAnimationFrame(() => welcomePanel(documentId));
}

/** Call it when the panel of a document has appeared. */
export function welcomePanel(documentId: string): void {
  if (awaited?.documentId !== documentId || awaited.arrival.signal.aborted) return;
  if (!focusSearchInput(documentId)) return;
  awaited.arrival.abort();
  if (awaited.typed) searchStore.setState({ query: awaited.typed });
  awaited = null;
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

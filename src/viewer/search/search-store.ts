/** What is searched for and what was found. One for the whole window, so that it stays when the document changes. */

import { createStore } from '../../ui/create-store.ts';
import type { FolderListing } from '../../workspace/files/pick-files.ts';
import type { SearchOptions } from './search-pattern.ts';

/** A search stops collecting at this many hits. */
export const SEARCH_HIT_LIMIT = 1000;

export interface SearchHit {
  /** 1-based. */
  page: number;
  /** Where the match starts in the page's text. */
  index: number;
  match: string;
  /** What stands around it, with single blanks for line breaks. */
  before: string;
  after: string;
  /** It stands in a form field, in a text box or on two pages, where nothing gets marked. */
  isTyped?: boolean;
}

export interface SearchResult {
  /** Of an open document; of a file in the folder `folder:` and its path. */
  docId: string;
  /** The document's name or the file's path. */
  name: string;
  hits: SearchHit[];
  /** What could not be read of it: pages by number, or all of it. */
  unread: number[] | 'all';
  /** Pages without any text, such as scans: what they show can't be found. */
  textless: number[];
}

export type SearchScope = 'doc' | 'open' | 'folder';

interface SearchState extends SearchOptions {
  scope: SearchScope;
  folder: FolderListing | null;
  /** Other documents in it, by name: only PDF files are searched. */
  leftOut: string[];
  /** Of the last search; null when nothing was searched for. */
  results: SearchResult[] | null;
  running: boolean;
  /** Pages searched so far. */
  scanned: number;
  /** How far the search in a folder is. */
  files: { done: number; total: number; unreadable: number };
  error: string | null;
  /** The hit that was opened last, see `hitKey`. */
  openedHit: string | null;
  set: (patch: Partial<SearchState>) => void;
}

export const searchStore = createStore<SearchState>((set) => ({
  query: '',
  caseSensitive: false,
  wholeWord: false,
  regex: false,
  scope: 'doc',
  folder: null,
  leftOut: [],
  results: null,
  running: false,
  scanned: 0,
  files: { done: 0, total: 0, unreadable: 0 },
  error: null,
  openedHit: null,
  set,
}));

export function hitKey(docId: string, { page, index }: SearchHit): string {
  return `${docId}:${page}:${index}`;
}

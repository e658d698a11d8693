/** The line above the search results, as a sentence. */

import { NUMBER_FORMAT } from '../../ui/formats.ts';
import { SEARCH_HIT_LIMIT, type SearchResult, type searchStore } from './search-store.ts';

type SearchState = ReturnType<typeof searchStore.getState>;

const number = (value: number) => NUMBER_FORMAT.format(value);

function unreadSentence({ scope, results, files }: SearchState): string {
  const pages = (results ?? []).flatMap(({ unread }) => (unread === 'all' ? [] : unread));
  const sentences = [];
  if (scope === 'folder' && files.unreadable > 0) {
    const subject = files.unreadable === 1 ? 'Eine Datei ließ' : `${number(files.unreadable)} Dateien ließen`;
    sentences.push(`${subject} sich nicht lesen.`);
  }
  if (pages.length > 0) {
    const subject = pages.length === 1 ? 'Eine Seite ließ' : `${number(pages.length)} Seiten ließen`;
    sentences.push(`${subject} sich nicht lesen.`);
  }
  const textless = (results ?? []).reduce((sum, result) => sum + result.textless.length, 0);
  if (textless > 0) {
    const subject =
      textless === 1
        ? 'Eine Seite ohne Text, etwa ein Scan, wird'
        : `${number(textless)} Seiten ohne Text, etwa Scans, werden`;
    sentences.push(`${subject} erst nach der Texterkennung durchsucht.`);
  }
  return sentences.join(' ');
}

/** `marked` is what the engine's own search reports for the view. */
export function searchStatus(state: SearchState, marked: { current: number; total: number }): string {
  const { query, regex, scope, results, running, scanned, files, error } = state;
  if (error) return error;
  if (running) {
    return scope === 'folder'
      ? `Durchsucht ${number(files.done)} von ${number(files.total)} Dateien …`
      : `Durchsucht ${number(scanned)} Seiten …`;
  }
  if (!results || !query) return '';
  const unread = unreadSentence(state);
  const withHits = results.filter(({ hits }) => hits.length > 0);
  const hits = withHits.reduce((sum, result) => sum + result.hits.length, 0);
  if (hits === 0) return ['Keine Treffer.', unread].filter(Boolean).join(' ');

  const pages = withHits.reduce((sum, result) => sum + new Set(result.hits.map(({ page }) => page)).size, 0);
  let text = `${number(hits)}${hits >= SEARCH_HIT_LIMIT ? '+' : ''} Treffer auf ${number(pages)} ${pages === 1 ? 'Seite' : 'Seiten'}`;
  if (scope === 'folder') text += ` in ${number(withHits.length)} ${withHits.length === 1 ? 'Datei' : 'Dateien'}`;
  else if (!regex && marked.total > 0) text += `, ${number(marked.current)} von ${number(marked.total)} markiert`;
  return unread ? `${text}. ${unread}` : text;
}

/** What a search could not read, for the end of the list. */
export function unreadNames(results: readonly SearchResult[]): string[] {
  return results.flatMap(({ name, unread }) => {
    if (unread === 'all') return [name];
    return unread.map((page) => `${name}, Seite ${page}`);
  });
}

/** The documents and files with pages that hold no text, each once: scans have hundreds of such pages. */
export function textlessNames(results: readonly SearchResult[]): string[] {
  return [...new Set(results.filter(({ textless }) => textless.length > 0).map(({ name }) => name))];
}

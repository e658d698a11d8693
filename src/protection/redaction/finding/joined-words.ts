/** Where letters are set so tightly that the blanks take no room, a page's text reads "ErfurtGröße" for "Erfurt Größe". */

import { findSensitiveMatches } from './sensitive-matches.ts';

/** Words without a capital letter inside are left out: reading what the page writes takes a while. */
const JOINED = /\S*\p{Ll}\p{Lu}\S*/gu;
/** Letters that stand apart from each other are one word. */
const SPACED_LETTERS = /(?<!\S)\p{L}\s+\p{L}(?!\S)/u;

/** The places in `written` that are the word but for their blanks. */
function writtenAs(word: string, letters: readonly { 0: string; index: number }[], bare: string, written: string) {
  const places: string[] = [];
  for (let at = bare.indexOf(word); at >= 0; at = bare.indexOf(word, at + 1))
    places.push(written.slice(letters[at].index, letters[at + word.length - 1].index + 1));
  return places;
}

/** The places of `terms` inside such words. `readWritten` gives the page's text with all blanks that it writes. */
export function findInJoinedWords(
  text: string,
  terms: readonly string[],
  readWritten: () => string,
): { start: number; end: number }[] {
  const plain = (part: string) => part.replace(/\s+/g, '').toLowerCase();
  const sought = terms.map(plain).filter(Boolean);
  const words = Array.from(text.matchAll(JOINED)).filter(([word]) => sought.some((term) => plain(word).includes(term)));
  if (words.length === 0) return [];
  const written = readWritten();
  const letters = Array.from(written.matchAll(/\S/g));
  const bare = letters.join('');
  return words.flatMap(({ 0: word, index }) => {
    const places = writtenAs(word, letters, bare, written);
    if (places.length === 0 || !places.every((place) => /\s/.test(place) && !SPACED_LETTERS.test(place))) return [];
    const offset = (at: number) => index + places[0].slice(0, at).replace(/\s+/g, '').length;
    return findSensitiveMatches(places[0], [], terms).map(({ start, end }) => ({
      start: offset(start),
      end: offset(end),
    }));
  });
}

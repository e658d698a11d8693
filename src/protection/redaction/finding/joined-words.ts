/** Where letters are set so tightly that the blanks take no room, a page's text reads "ErfurtGröße" for "Erfurt Größe". */

import { findSensitiveMatches, type SensitiveMatch } from './sensitive-matches.ts';

/** Shorter parts of a name stand in too many words, and reading what the page writes takes a while. */
const SHORTEST_PART = 4;
/** Letters that stand apart from each other are one word. */
const SPACED_LETTERS = /(?<!\S)\p{L}\s+\p{L}(?!\S)/u;

/** The places in `written` that are the word but for their blanks. */
function writtenAs(word: string, letters: readonly { 0: string; index: number }[], bare: string, written: string) {
  const places: string[] = [];
  for (let at = bare.indexOf(word); at >= 0; at = bare.indexOf(word, at + 1))
    places.push(written.slice(letters[at].index, letters[at + word.length - 1].index + 1));
  return places;
}

/** Whether the word goes on in front of or behind something sought. */
function holdsMore(word: string, sought: readonly string[]): boolean {
  const letters = word.toLowerCase();
  return sought.some((part) => {
    const at = letters.indexOf(part);
    return at >= 0 && /\p{L}/u.test(letters.slice(Math.max(0, at - 1), at) + letters.charAt(at + part.length));
  });
}

/** The places of `terms` that lie in such words. `readWritten` gives the page's text with all blanks that it writes. */
export function findInJoinedWords(text: string, terms: readonly string[], readWritten: () => string): SensitiveMatch[] {
  const parts = terms.flatMap((term) => term.split(/\s+/)).filter(({ length }) => length >= SHORTEST_PART);
  const sought = [...terms.map((term) => term.replace(/\s+/g, '')), ...parts]
    .filter(Boolean)
    .map((part) => part.toLowerCase());
  const words = Array.from(text.matchAll(/\S+/g)).filter(([word]) => holdsMore(word, sought));
  if (words.length === 0) return [];
  const written = readWritten();
  const letters = Array.from(written.matchAll(/\S/g));
  const bare = letters.join('');
  let apart = '';
  /** For every sign of `apart` its place in `text`. */
  const origins: number[] = [];
  const take = (part: string, start: number) => {
    let at = start;
    for (const sign of part.split('')) {
      apart += sign;
      origins.push(at);
      if (sign === text[at]) at++;
    }
  };
  let end = 0;
  for (const { 0: word, index } of words) {
    const places = writtenAs(word, letters, bare, written);
    if (places.length === 0 || !places.every((place) => /\s/.test(place) && !SPACED_LETTERS.test(place))) continue;
    take(text.slice(end, index), end);
    take(places[0], index);
    end = index + word.length;
  }
  if (end === 0) return [];
  take(text.slice(end), end);
  return findSensitiveMatches(apart, [], terms).map((found) => {
    const [start, last] = [origins[found.start], origins[found.end - 1]];
    return { ...found, start, end: last + 1, match: text.slice(start, last + 1) };
  });
}

/** Terms in web and e-mail addresses, which write "Weißenburger Straße" as "Wei%C3%9Fenburger-Stra%C3%9Fe". */

import { withoutCharacterCodes } from './character-codes.ts';
import { findSensitiveMatches, type SensitiveMatch } from './sensitive-matches.ts';

const ADDRESS = /\S*(?::\/\/|www\.|@|%[\dA-F]{2})\S*/gi;
const CODES = /(?:%[\dA-F]{2})+/gi;
/** What stands for the blanks between words. */
const BETWEEN_WORDS = /[-_+.=/]/g;

/** The letters that are meant, and the place of each in `text`, with the end of the last. */
function decoded(text: string): { letters: string; places: number[] } {
  const places: number[] = [];
  let letters = '';
  const add = (part: string, placeOf: (at: number) => number) => {
    for (let at = 0; at < part.length; at++) places.push(placeOf(at));
    letters += part;
  };
  let end = 0;
  for (const { 0: codes, index } of text.matchAll(CODES)) {
    const from = end;
    add(text.slice(from, index), (at) => from + at);
    add(withoutCharacterCodes(codes), () => index);
    end = index + codes.length;
  }
  add(text.slice(end), (at) => end + at);
  return { letters, places: [...places, text.length] };
}

const withBlanks = (text: string) => text.replace(ADDRESS, (address) => address.replace(BETWEEN_WORDS, ' '));

/** As somebody would say it. */
export const spokenAddress = (address: string) => withoutCharacterCodes(address).replace(BETWEEN_WORDS, ' ');

/** Where such a term stands in `text`. */
export function findInAddresses(text: string, terms: readonly string[]): SensitiveMatch[] {
  const spread = withBlanks(text);
  if (spread === text && text.search(CODES) < 0) return [];
  return [text, spread].flatMap((form) => {
    const { letters, places } = decoded(form);
    return findSensitiveMatches(letters, [], terms).map((found) => {
      const [start, end] = [places[found.start], places[found.end]];
      return { ...found, start, end, match: text.slice(start, end) };
    });
  });
}

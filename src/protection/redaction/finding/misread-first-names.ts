/**
 * "Ise Fuchs" for "Ilse Fuchs". A surname that was read well tells who is meant, so the first name beside it may be read
 * worse than a word that stands by itself.
 */

import { differences } from './letter-differences.ts';

/** Every third letter may be another, be left out or come in addition. */
const MISREAD_SHARE = 1 / 3;
/** "Anne" is no misread "Anna", nor "Paula" or "Pauline" a "Paul": such names differ in their last letters. */
const OWN_ENDING = 2;

function isMisread(read: string, printed: string): boolean {
  const most = Math.floor(printed.length * MISREAD_SHARE);
  if (Math.abs(read.length - printed.length) > most) return false;
  const same = [...printed].findIndex((letter, at) => letter !== read[at]);
  return same >= 0 && same < printed.length - OWN_ENDING && differences(read, printed) <= most;
}

/** `text` is that of a scan. */
export function findMisreadFirstNames(text: string, terms: readonly string[]): { start: number; end: number }[] {
  return terms.flatMap((term) => {
    const [first, surname, ...others] = term.normalize('NFC').trim().split(/\s+/);
    if (!surname || others.length > 0 || !/^\p{L}[\p{L}-]+$/u.test(first + surname)) return [];
    const word = "[\\p{L}|!1'’-]+";
    const names = new RegExp(
      `(?<![\\p{L}\\p{N}-])(?:(?<before>${word})\\s{1,2}${surname}|${surname},\\s{1,2}(?<behind>${word}))(?![\\p{L}\\p{N}-])`,
      'gu',
    );
    return Array.from(text.matchAll(names))
      .filter(({ groups }) => isMisread(groups?.before ?? groups?.behind ?? '', first))
      .map(({ 0: match, index }) => ({ start: index, end: index + match.length }));
  });
}

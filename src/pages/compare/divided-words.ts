/** Puts words together again that a line end divides: the other version may end its lines elsewhere. */

import { WORD_PATTERN } from './compare-words.ts';

const DIVISION = /(?<=\p{L})-\n(?=\p{L})/gu;
/** Longer ones aren't looked for. */
const LONGEST_PART = 60;

/**
 * Only words that stand undivided elsewhere in the texts, with their hyphen or without it. So "Nord-" stays apart from
 * the "und" in the next line.
 */
export function joinDividedWords(versions: readonly (readonly string[])[]): readonly (readonly string[])[] {
  if (!versions.some((texts) => texts.some((text) => text.search(DIVISION) >= 0))) return versions;
  const known = new Set(versions.flat().flatMap((text) => text.match(WORD_PATTERN) ?? []));
  const join = (division: string, at: number, text: string) => {
    const [head] = /[\p{L}\p{N}'’-]+$/u.exec(text.slice(Math.max(0, at - LONGEST_PART), at))!;
    const next = at + division.length;
    const [tail] = /^[\p{L}\p{N}'’-]*[\p{L}\p{N}]/u.exec(text.slice(next, next + LONGEST_PART))!;
    if (known.has(head + tail)) return '';
    return known.has(`${head}-${tail}`) ? '-' : division;
  };
  return versions.map((texts) => texts.map((text) => text.replace(DIVISION, join)));
}

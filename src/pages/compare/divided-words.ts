/** Puts words together again that a line end divides: the other version may end its lines elsewhere. */

import { type TextPiece, WORD_PATTERN } from './compare-words.ts';

const DIVISION = /(?<=\p{L})-\n(?=\p{L})/gu;
/** Longer ones aren't looked for. */
const LONGEST_PART = 60;

/**
 * Only words that stand undivided elsewhere in the texts, with their hyphen or without it. So "Nord-" stays apart from
 * the "und" in the next line.
 */
export function joinDividedWords(versions: readonly (readonly TextPiece[])[]): readonly (readonly TextPiece[])[] {
  if (!versions.some((pieces) => pieces.some(({ text }) => text.search(DIVISION) >= 0))) return versions;
  const known = new Set(versions.flat().flatMap(({ text }) => text.match(WORD_PATTERN) ?? []));
  const join = (division: string, at: number, text: string) => {
    const [head] = /[\p{L}\p{N}'’-]+$/u.exec(text.slice(Math.max(0, at - LONGEST_PART), at))!;
    const next = at + division.length;
    const [tail] = /^[\p{L}\p{N}'’-]*[\p{L}\p{N}]/u.exec(text.slice(next, next + LONGEST_PART))!;
    if (known.has(head + tail)) return '';
    return known.has(`${head}-${tail}`) ? '-' : division;
  };
  return versions.map((pieces) => pieces.map(({ text, page }) => ({ text: text.replace(DIVISION, join), page })));
}

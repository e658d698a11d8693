/**
 * Where only a part of a name is bold or slanted, TeX sets the rest a little apart, by as much as some fonts have between
 * words: "Pfiff elmann". So both readings count.
 */

const SHORTEST = 6;

/** Only the beginning of a name has a capital letter. Two words that happen to make up one are hardly ever written so. */
const PARTED = /(?<![\p{L}\p{M}])(\p{Lu}[\p{L}\p{M}]+) (?=(\p{Ll}[\p{L}\p{M}]+))/gu;

export interface PartedWord {
  /** Without the gap. */
  word: string;
  /** Of its first letter in the text. */
  index: number;
}

export function partedWords(text: string): PartedWord[] {
  return Array.from(text.matchAll(PARTED), ({ 1: start, 2: rest, index }) => ({ word: start + rest, index })).filter(
    ({ word }) => word.length >= SHORTEST,
  );
}

/** Whether `match` is the term but for such a gap. */
export const isParted = (match: string, term: string): boolean =>
  match.split(/\s+/).length > term.split(/\s+/).length && partedWords(match).length > 0;

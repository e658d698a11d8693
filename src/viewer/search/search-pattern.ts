/** From what the person typed to the pattern that the page texts are searched with. */

import { looseAccent } from '../../pdf/text/loose-accents.ts';

export interface SearchOptions {
  query: string;
  caseSensitive: boolean;
  wholeWord: boolean;
  /** The query is a regular expression. */
  regex: boolean;
}

/** Only these: any other escape is an error in a pattern with the Unicode flag. */
const PATTERN_CHARACTERS = /[\\^$.*+?()[\]{}|/]/g;
const WORD_CHARACTER = '[\\p{L}\\p{N}_]';

/** Between two letters a word may be divided at the end of a line, or hold the mark where it could be. */
const DIVISION = '(?:[-\\u2010\\u00AD]\\n|\\u00AD)?';

/** A small letter after a divided word goes on with it: "den" is no word of its own in "Kun-den". */
const NOT_IN_DIVIDED_WORD = '(?<!\\p{L}[-\\u2010\\u00AD]\\n)';

/** Nobody types the quotation marks that the page has. A line may end after a hyphen. */
const ALIKE = [
  { found: '["“”„‟]', typed: /["“”„‟]/u },
  { found: "['‘’‚‛]", typed: /['‘’‚‛]/u },
  { found: '[-\\u2010\\u2011]\\n?', typed: /[-\u2010\u2011]/u },
  { found: '(?:ß|ss)', typed: /ß/u },
];

/** Letters that fonts often join to a single character, or that capitals write as two. */
const LIGATURES: Record<string, string> = {
  ss: 'ß',
  SS: 'ß',
  ff: 'ﬀ',
  fi: 'ﬁ',
  fl: 'ﬂ',
  ffi: 'ﬃ|ﬀi|fﬁ',
  ffl: 'ﬄ|ﬀl|fﬂ',
};

const PIECES = /\s+|ff[il]|f[fil]|ss|SS|./gu;

function pieceSource(piece: string, afterLetter: boolean, division: string): string {
  if (!piece.trim()) return '\\s+';
  // Capitals mostly write it as two letters.
  if (piece === 'ß') return `(?:ß|S${division}S)`;
  const alike = ALIKE.find(({ typed }) => typed.test(piece));
  if (alike) return alike.found;
  if (LIGATURES[piece]) return `(?:${[...piece].join(division)}|${LIGATURES[piece]})`;
  // Some files write "ü" as "u" and its two dots, and TeX draws the dots first, which may look like a line of their own.
  const parts = piece.normalize('NFD');
  const drawn = looseAccent(parts.slice(1));
  const before = afterLetter ? ' ?' : '';
  if (parts !== piece) return `(?:${piece}|${parts}${drawn ? `|${before}${drawn}\\s?${parts[0]}` : ''})`;
  return piece.replace(PATTERN_CHARACTERS, '\\$&');
}

/**
 * Finds a text in every spelling that looks the same on the page, as the marks on the pages do. `division` is what may
 * stand between two letters.
 */
export function literalSource(query: string, division = DIVISION): string {
  let source = '';
  let afterLetter = false;
  const letters = query
    .replace(/\p{L}\p{M}+/gu, (letter) => letter.normalize('NFC'))
    .replace(/[ﬀ-ﬆ]/gu, (ligature) => ligature.normalize('NFKC'));
  for (const [piece] of letters.matchAll(PIECES)) {
    const isLetter = /\p{L}/u.test(piece);
    source += (isLetter && afterLetter ? division : '') + pieceSource(piece, afterLetter, division);
    afterLetter = isLetter;
  }
  return source;
}

/**
 * Turkish has two letters i, neither of which is a capital of the other for the pattern: "YILDIZ" is "Yıldız", and a
 * German keyboard only has "Yildiz". No escape in the source holds an i.
 */
const withAnyI = (source: string) => source.replace(/[iıİ]/gi, '[iıİ]');

/** Fails with the sentence for the person when the expression is none. */
export function buildSearchPattern({ query, caseSensitive, wholeWord, regex }: SearchOptions): RegExp {
  const literal = regex ? query : literalSource(query);
  const source = regex || caseSensitive ? literal : withAnyI(literal);
  const flags = caseSensitive ? 'gu' : 'giu';
  try {
    // On its own first, so that what is missing in it isn't completed by what stands around it.
    const pattern = new RegExp(source, flags);
    if (!wholeWord) return pattern;
    const start = !regex && /^\p{Ll}/u.test(query) ? NOT_IN_DIVIDED_WORD : '';
    return new RegExp(`(?<!${WORD_CHARACTER})${start}(?:${source})(?!${WORD_CHARACTER})`, flags);
  } catch (error) {
    throw new Error(`Der reguläre Ausdruck ist ungültig: ${(error as Error).message}`);
  }
}

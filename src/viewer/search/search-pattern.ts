/** From what the person typed to the pattern that the page texts are searched with. */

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

/** Fails with the sentence for the person when the expression is none. */
export function buildSearchPattern({ query, caseSensitive, wholeWord, regex }: SearchOptions): RegExp {
  const source = regex ? query : query.replace(PATTERN_CHARACTERS, '\\$&').replace(/\s+/g, '\\s+');
  const flags = caseSensitive ? 'gu' : 'giu';
  try {
    // On its own first, so that what is missing in it isn't completed by what stands around it.
    const pattern = new RegExp(source, flags);
    return wholeWord ? new RegExp(`(?<!${WORD_CHARACTER})(?:${source})(?!${WORD_CHARACTER})`, flags) : pattern;
  } catch (error) {
    throw new Error(`Der reguläre Ausdruck ist ungültig: ${(error as Error).message}`);
  }
}

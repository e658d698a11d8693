/** Text as the words that are compared, and words as text again. */

export interface CompareWord {
  word: string;
  /** Counted from 1, in the version it comes from. */
  page: number;
  /** Only where formatting is compared. */
  style?: string;
}

/** Letters and digits with apostrophes and hyphens between them, or any other single sign. */
const WORD_PATTERN = /[\p{L}\p{N}]+(?:['’-]+[\p{L}\p{N}]+)*|[^\s\p{L}\p{N}]/gu;

const NO_BLANK_BEFORE = new Set('.,;:!?)]}»“%');
const NO_BLANK_AFTER = new Set('([{„«');

/** Pieces of text, each with the page and style that its words get. */
export function tokenize(pieces: readonly { text: string; page: number; style?: string }[]): CompareWord[] {
  const words: CompareWord[] = [];
  for (const { text, page, style } of pieces) {
    for (const word of text.match(WORD_PATTERN) ?? []) words.push({ word, page, style });
  }
  return words;
}

export function tokenizePages(texts: readonly string[]): CompareWord[] {
  return tokenize(texts.map((text, index) => ({ text, page: index + 1 })));
}

export function isPunctuation({ word }: CompareWord): boolean {
  return !/^[\p{L}\p{N}]/u.test(word);
}

export function joinWords(words: readonly CompareWord[]): string {
  return words
    .map(({ word }, index) =>
      index === 0 || NO_BLANK_BEFORE.has(word) || NO_BLANK_AFTER.has(words[index - 1].word) ? word : ` ${word}`,
    )
    .join('');
}

/** Text as the words that are compared, and words as text again. */

import { NOTE_MARK } from './note-marks.ts';

/** A page, or a part of one in a single style. */
export interface TextPiece {
  text: string;
  /** Counted from 1, in the version it comes from. */
  page: number;
}

/** The words of a version. A long document has hundreds of thousands, so they are numbers and no records. */
export interface WordList<Piece> {
  /** Words that count as equal have the same number. */
  keys: Int32Array;
  /** The words as a sentence. */
  textOf(from: number, to: number): string;
  pieceAt(index: number): Piece;
}

export interface CompareOptions {
  ignoreCase?: boolean;
  ignorePunctuation?: boolean;
}

const NUMBER = '\\p{Nd}+(?:[.,:]\\p{Nd}+)+';
const WORD = "[\\p{L}\\p{Nd}\\p{Nl}]+(?:['’-]+[\\p{L}\\p{Nd}\\p{Nl}]+)*";
const RAISED = `${NOTE_MARK}?\\p{No}+`;
const OTHER_SIGN = '[^\\s\\p{L}\\p{N}]';

/**
 * Numbers with their separators, letters and digits with apostrophes and hyphens between them, raised numbers and
 * fractions, or any other single sign.
 */
export const WORD_PATTERN = new RegExp([NUMBER, WORD, RAISED, OTHER_SIGN].join('|'), 'gu');
const WITHOUT_PUNCTUATION = new RegExp([NUMBER, WORD, RAISED].join('|'), 'gu');

const NO_BLANK_BEFORE = new Set('.,;:!?)]}»“%');
const NO_BLANK_AFTER = new Set('([{„«');

function remembering<Value>(make: (text: string) => Value): (text: string) => Value {
  const known = new Map<string, Value>();
  return (text) => {
    let value = known.get(text);
    if (value === undefined) {
      value = make(text);
      known.set(text, value);
    }
    return value;
  };
}

/** Only lists that are made together can be compared. */
export function tokenize<Piece extends TextPiece>(
  versions: readonly (readonly Piece[])[],
  { ignoreCase, ignorePunctuation }: CompareOptions = {},
): WordList<Piece>[] {
  const vocabulary: string[] = [];
  const numberOf = remembering((word) => vocabulary.push(word) - 1);
  const keyOf = (word: number) => {
    const text = vocabulary[word];
    if (text.startsWith(NOTE_MARK)) return numberOf(NOTE_MARK);
    return ignoreCase ? lowerOf(text) : word;
  };
  const pattern = ignorePunctuation ? WITHOUT_PUNCTUATION : WORD_PATTERN;
  // Most lines stand in both versions.
  const wordsOf = remembering((line) => {
    let end = 0;
    return (line.match(pattern) ?? []).map((word) => {
      const start = line.indexOf(word, end);
      const isAttached = start === end && start > 0;
      end = start + word.length;
      return 2 * numberOf(word) + Number(isAttached);
    });
  });
  const lowerOf = remembering((word) => numberOf(word.toLowerCase()));
  return versions.map((pieces) => {
    const cut = pieces.map(({ text }) => text.split('\n').map(wordsOf));
    /** Twice the word's number, and one more when no blank stands before it. */
    const words = new Int32Array(cut.flat().reduce((sum, line) => sum + line.length, 0));
    const pieceIndexes = new Int32Array(words.length);
    let end = 0;
    for (const [index, lines] of cut.entries()) {
      const start = end;
      for (const line of lines) {
        words.set(line, end);
        end += line.length;
      }
      pieceIndexes.fill(index, start, end);
    }
    return {
      keys: words.map((word) => keyOf(word >> 1)),
      textOf: (from, to) =>
        joinWords(
          Array.from(words.subarray(from, to), (word) => [vocabulary[word >> 1].replace(NOTE_MARK, ''), word % 2]),
        ),
      pieceAt: (index) => pieces[pieceIndexes[index]],
    };
  });
}

function joinWords(words: readonly (readonly [word: string, isAttached: number])[]): string {
  const needsBlank = (index: number) =>
    index > 0 && !words[index][1] && !NO_BLANK_BEFORE.has(words[index][0]) && !NO_BLANK_AFTER.has(words[index - 1][0]);
  return words.map(([word], index) => (needsBlank(index) ? ` ${word}` : word)).join('');
}

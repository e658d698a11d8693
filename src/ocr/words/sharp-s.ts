/** The English alphabet has no "ß": the engine then reads "Strauß" as "StrauB", and nobody finds the name. */

import { DOUBTFUL, type RecognizedLine } from './words.ts';

/** Within a word, behind a vowel. Names such as "eBay" have a single letter before. */
const MISREAD = /(?<=\p{L}[aeiouyäöü])B(?=\p{Ll}|[^\p{L}\d]|$)/gu;

/** Mends the words in place, and has them reviewed. */
export function mendSharpS(lines: readonly RecognizedLine[]): void {
  for (const word of lines.flatMap(({ words }) => words)) {
    const text = word.text.replace(MISREAD, 'ß');
    if (text !== word.text) Object.assign(word, { text, confidence: Math.min(word.confidence, DOUBTFUL) });
  }
}

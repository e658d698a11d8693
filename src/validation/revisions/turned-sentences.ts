/** Finds short entries that turn what was signed around them: a "nicht" in a sentence, a "Mio." behind a number. */

import type { PlacedGlyph } from './annotation-glyphs.ts';
import { gapBetween, readWords, wordsOf } from './signed-letters.ts';

/** As shares of the text size: fields mostly leave some room behind what is entered. */
const TO_SENTENCE = 5;
const TO_NUMBER = 1.5;

const NEGATION = /^(nicht|nie|niemals|ohne|un|k|keine?[nmrs]?)$/i;
const UNIT = /^(mio|mrd|tsd|tausend|million|milliarde|prozent|t?eur|usd|chf|[%$€£])/i;

interface Turned {
  kind: 'before' | 'behind';
  text: string;
  signedText: string;
}

export function turnsSentence(signed: readonly PlacedGlyph[], entry: readonly PlacedGlyph[]): Turned | undefined {
  const [first, last] = [entry[0], entry.at(-1)];
  const text = entry.map((glyph) => glyph.text).join('');
  const [isNegation, isUnit] = [NEGATION.test(text), UNIT.test(text)];
  if (!first || !last || !(isNegation || isUnit)) return undefined;
  const words = wordsOf(signed);
  const nearest = (gapOf: (glyphs: readonly PlacedGlyph[]) => number, farthest: number) => {
    const gaps = words.map(({ glyphs }) => gapOf(glyphs));
    const least = Math.min(...gaps);
    return least <= farthest ? readWords([words[gaps.indexOf(least)]]) : undefined;
  };
  const before = nearest((glyphs) => gapBetween(glyphs.at(-1)!, first), isUnit ? TO_NUMBER : TO_SENTENCE);
  if (isUnit) return before && /\d/.test(before) ? { kind: 'behind', text, signedText: before } : undefined;
  const next = nearest((glyphs) => gapBetween(last, glyphs[0]), TO_SENTENCE);
  if (next) return { kind: 'before', text, signedText: next };
  return before ? { kind: 'behind', text, signedText: before } : undefined;
}

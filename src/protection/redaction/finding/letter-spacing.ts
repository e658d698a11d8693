/** Words set with wide gaps, or typed with blanks between their letters, read like any other. */

import { LOOSE_ACCENTS } from '../../../pdf/text/loose-accents.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { letterStops } from '../../../pdf/text/text-item-quad.ts';

/**
 * Three single letters or digits in a row are no words of their own. Addresses and numbers have signs among them, and
 * the dots of an "ü" may be drawn by themselves. Brackets and commas may stand close to the first and last letter, but
 * not to a digit: that would be another number.
 */
const SPACED = new RegExp(
  `(?:(?<!\\S)|(?<![\\p{L}\\p{M}\\p{N}])(?=\\p{L}))(?:\\+ )?[\\p{L}\\p{N}] [\\p{L}\\p{N}](?: [\\p{L}\\p{N}${LOOSE_ACCENTS}@.:/_\\u2010-\\u2013\\u2212-])+(?:(?!\\S)|(?<=\\p{L})(?![\\p{L}\\p{M}\\p{N}]))`,
  'gu',
);
/** The rest of an account number, whose groups end where they will. */
const TWO_DIGITS = /^\d \d$/;

/** Where the blanks are that only keep letters apart. A list number before the word stays apart from it. */
function needlessBlanks(text: string): Set<number> {
  const blanks = new Set<number>();
  if (TWO_DIGITS.test(text)) blanks.add(1);
  for (const { 0: run, index } of text.matchAll(SPACED)) {
    for (let at = run.indexOf(' '); at >= 0; at = run.indexOf(' ', at + 1)) {
      if (!/\d \p{L}/u.test(run.slice(at - 1, at + 2))) blanks.add(index + at);
    }
  }
  return blanks;
}

function withoutAt<Part>(parts: readonly Part[], places: ReadonlySet<number>): Part[] {
  return parts.filter((_, index) => !places.has(index));
}

export function closeLetterSpacing(text: string): string {
  const blanks = needlessBlanks(text);
  return blanks.size > 0 ? withoutAt(text.split(''), blanks).join('') : text;
}

/** Its letters stay where they are on the page. */
export function closeItemSpacing(item: PageTextItem): PageTextItem {
  const blanks = needlessBlanks(item.str);
  if (blanks.size === 0) return item;
  return {
    ...item,
    str: withoutAt(item.str.split(''), blanks).join(''),
    letterStops: withoutAt(letterStops(item), blanks),
    letterEnds: item.letterEnds && withoutAt(item.letterEnds, blanks),
    wordReach: item.wordReach && withoutAt(Array.from(item.wordReach), blanks),
    letterRises: item.letterRises && withoutAt(item.letterRises, blanks),
    letterInk: item.letterInk && withoutAt(Array.from(item.letterInk), blanks),
  };
}

/** One more footnote gives all that follow another number. Where they stand is compared, not how they count. */

import { asRaised } from './raised-numbers.ts';

/** Before the number of a note. */
export const NOTE_MARK = '\u0002';

const START = /^\s*([\d⁰¹²³⁴-⁹]{1,3})(?![\d.,])/gm;
/** Raised numbers behind words and punctuation, but not those that count themselves, as in 10³, x² and km². */
const IN_TEXT = /(?<=\p{L}{2}|[^\p{L}\p{N}\s])(?<![cdkm]m)[⁰¹²³⁴-⁹]+/gu;

interface PageWithNotes {
  lines: string[];
  /** One line below the other. */
  notes: string;
}

/** All pages of both versions, as one of them may have its notes at the end. */
export function markNotes(pages: readonly PageWithNotes[]): void {
  const numbers = new Set<string>();
  for (const page of pages) {
    page.notes = page.notes.replace(START, (_, digits: string) => {
      const number = asRaised(digits);
      numbers.add(number);
      return NOTE_MARK + number;
    });
  }
  if (numbers.size === 0) return;
  const mark = (number: string) => (numbers.has(number) ? NOTE_MARK + number : number);
  for (const page of pages) page.lines = page.lines.map((line) => line.replace(IN_TEXT, mark));
}

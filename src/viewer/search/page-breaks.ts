/** Finds a phrase that begins at the end of one page and ends at the start of the next. */

import { findHits, TYPED } from './find-hits.ts';
import type { SearchHit } from './search-store.ts';

/** The last lines of a page may be its footer, and the first ones of the next its header. */
const MOST_LINES = 8;

interface Wanted {
  pattern: RegExp;
  /** The most characters on either side of the break. */
  reach: number;
}

interface Line {
  start: number;
  end: number;
}

function linesOf(text: string): Line[] {
  return [...text.matchAll(/[^\n]*\S/g)].map(({ 0: line, index }) => ({ start: index, end: index + line.length }));
}

/** What was typed into fields follows the printed text and is no part of it. */
const printedText = (text: string) => text.split(TYPED, 1)[0];

/** `page` is the number of the first page. The pages hold no mark for such a match, as for one in a field. */
export function findAcrossBreak(
  [text, next]: readonly [string, string],
  page: number,
  { pattern, reach }: Wanted,
): SearchHit[] {
  const [above, below] = [printedText(text), printedText(next)];
  const found = new Map<number, SearchHit>();
  for (const { end } of linesOf(above).slice(-MOST_LINES).reverse()) {
    const from = Math.max(0, end - reach);
    const last = above.slice(from, end);
    for (const { start } of linesOf(below).slice(0, MOST_LINES)) {
      const around = `${last}\n${below.slice(start, start + reach)}`;
      for (const hit of findHits(around, page, pattern)) {
        const isAcross = hit.index < last.length && hit.index + hit.match.length > last.length + 1;
        const index = from + hit.index;
        if (isAcross && !found.has(index)) found.set(index, { ...hit, index, isTyped: true });
      }
    }
  }
  return [...found.values()];
}

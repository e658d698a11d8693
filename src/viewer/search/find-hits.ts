/** The matches of a pattern in one page's text, with what stands around them. */

import type { SearchHit } from './search-store.ts';

/** Stands in a page's text before each entry of a form field or a text box. */
export const TYPED = '\f';

const oneBlank = (text: string) => text.replace(/\s+/g, ' ');

/** The matches on one page. `pattern` has to be global. */
export function findHits(text: string, page: number, pattern: RegExp, limit = Number.POSITIVE_INFINITY): SearchHit[] {
  const hits: SearchHit[] = [];
  if (limit <= 0) return hits;
  const printed = text.indexOf(TYPED);
  for (const { 0: match, index } of text.matchAll(pattern)) {
    if (!match) continue;
    const end = index + match.length;
    hits.push({
      page,
      index,
      match,
      before: oneBlank(text.slice(Math.max(0, index - 40), index)).trimStart(),
      after: oneBlank(text.slice(end, end + 60)).trimEnd(),
      ...(printed >= 0 && end > printed && { isTyped: true }),
    });
    if (hits.length >= limit) break;
  }
  return hits;
}

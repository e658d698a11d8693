/** Which pages of two versions belong together: after an inserted page all others stand one further. */

import type { Pair } from './compare-versions.ts';
import { diffWords } from './word-diff.ts';

/** Counted from 1; absent when the other version alone has the page. */
export type PagePair = Pair<number | undefined>;

/** Takes one text per page of each version. Pages whose text changed go with those in the same place between their neighbours. */
export function pairPages(versions: Pair<readonly string[]>): PagePair[] {
  const numbers = new Map<string, number>();
  const numberOf = (text: string) => {
    // Headers count the pages.
    const key = text.replace(/\d+/g, '#').replace(/\s+/g, '');
    if (!numbers.has(key)) numbers.set(key, numbers.size);
    return numbers.get(key)!;
  };
  const [before, after] = versions.map((texts) => Int32Array.from(texts, numberOf));
  const pairs: PagePair[] = [];
  let [x, y] = [0, 0];
  const pairUpTo = (endX: number, endY: number) => {
    for (; x < endX || y < endY; x++, y++) pairs.push([x < endX ? x + 1 : undefined, y < endY ? y + 1 : undefined]);
    [x, y] = [endX, endY];
  };
  for (const { type, a, b, count } of diffWords(before, after)) {
    if (type !== 'same') continue;
    pairUpTo(a, b);
    pairUpTo(a + count, b + count);
  }
  pairUpTo(before.length, after.length);
  return pairs;
}

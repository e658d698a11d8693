/** The words that redacting has taken off the pages, to recognise them where the file repeats them. */

import type { SortedItem } from './invisible-text.ts';

const WORD = /[\p{L}\p{M}\p{N}]+/gu;
/** Shorter words tell nothing by themselves. */
const SHORTEST = 3;
/** From this length a word also counts inside a longer one: "Mustermanns", "Kapitel20Mustermann". */
const SHORTEST_PART = 5;
const LONGEST = 60;

const fold = (word: string) => word.normalize('NFKC').toLowerCase();
const wordsIn = (text: string) => (text.match(WORD) ?? []).map(fold);

export class LostWords {
  private readonly covered = new Set<string>();
  private readonly standing = new Set<string>();
  private readonly notedPages = new Set<number>();

  notePage(pageIndex: number, sorted: readonly SortedItem[]): void {
    this.notedPages.add(pageIndex);
    const text = sorted.map(({ item }) => (item.hasEOL ? `${item.str}\n` : item.str)).join('');
    const fates = sorted.flatMap(({ item, fates }) => (item.hasEOL ? [...fates, 'kept'] : fates));
    for (const { 0: word, index } of text.matchAll(WORD)) {
      const isCovered = fates.slice(index, index + word.length).includes('covered');
      if (!isCovered) this.standing.add(fold(word));
      else if (word.length >= SHORTEST) this.covered.add(fold(word));
    }
  }

  private isLost(word: string): boolean {
    if (this.standing.has(word)) return false;
    if (this.covered.has(word)) return true;
    for (let start = 0; start < Math.min(word.length, LONGEST); start++) {
      for (let end = start + SHORTEST_PART; end <= Math.min(word.length, start + LONGEST); end++) {
        const part = word.slice(start, end);
        if (this.covered.has(part) && !this.standing.has(part)) return true;
      }
    }
    return false;
  }

  foundIn(text: string): boolean {
    return this.covered.size > 0 && wordsIn(text).some((word) => this.isLost(word));
  }

  /** A word that another page still shows is no secret. These pages are read only as long as one of the texts is in doubt. */
  async compareWithPages(texts: string[], pageCount: number, readText: (pageIndex: number) => Promise<string>) {
    let doubtful = [...new Set(texts.flatMap(wordsIn))];
    for (let pageIndex = 0; pageIndex < pageCount; pageIndex++) {
      if (this.notedPages.has(pageIndex)) continue;
      doubtful = doubtful.filter((word) => this.isLost(word));
      if (doubtful.length === 0) return;
      for (const word of wordsIn(await readText(pageIndex).catch(() => ''))) this.standing.add(word);
    }
  }

  blackOut(text: string): string {
    return text.replace(WORD, (word) => (this.isLost(fold(word)) ? '[…]' : word));
  }
}

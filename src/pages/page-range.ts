/** Page ranges as people type them: "1-3, 5, 8-". */

/** 0-based pages in the order of their first mention. Fails with the sentence to show. */
export function parsePageRange(text: string, pageCount: number): number[] {
  const pages = new Set<number>();
  for (const piece of text.split(/[,;]/).map((part) => part.trim())) {
    if (!piece) continue;
    const match = /^(\d*)\s*(-|–|bis)\s*(\d*)$/.exec(piece) ?? /^(\d+)$/.exec(piece);
    if (!match) throw new Error(`„${piece}“ ist keine Seitenangabe. Beispiel: 1-3, 5, 8-`);
    const [, from, separator, to] = match;
    const start = from ? Number(from) : 1;
    const end = separator ? (to ? Number(to) : pageCount) : start;
    if (start < 1 || start > end || end > pageCount) {
      throw new Error(`„${piece}“ liegt außerhalb von 1 bis ${pageCount}.`);
    }
    for (let page = start; page <= end; page++) pages.add(page - 1);
  }
  if (pages.size === 0) throw new Error('Gib mindestens eine Seite an.');
  return [...pages];
}

/** Undefined for a blank text, which means all pages. */
export function parseOptionalPageRange(text: string, pageCount: number): number[] | undefined {
  return text.trim() ? parsePageRange(text, pageCount) : undefined;
}

/** The indices of `count` pages from `first` on. */
export function pageRun(first: number, count: number): number[] {
  return Array.from({ length: count }, (_, offset) => first + offset);
}

/** Lists in a sentence: the first few, then how many more there are. */

export function listWithMore(items: readonly (string | number)[], most = 6): string {
  const rest = items.length - most;
  return items.slice(0, most).join(', ') + (rest > 0 ? ` und ${rest} weitere` : '');
}

export function listPagesWithMore(pages: readonly number[]): string {
  return listWithMore(pages, 8);
}

/** "Seite 3", "Seiten 1, 3", and from the seventh page on "… und weitere"; each page once, ascending. */
export function pageListText(pageNumbers: Iterable<number>): string {
  const pages = [...new Set(pageNumbers)].sort((a, b) => a - b);
  if (pages.length === 1) return `Seite ${pages[0]}`;
  return `Seiten ${pages.slice(0, 6).join(', ')}${pages.length > 6 ? ' und weitere' : ''}`;
}

/** Lists in a sentence: the first few, then how many more there are. */

export function listWithMore(items: readonly (string | number)[], most = 6): string {
  const rest = items.length - most;
  return items.slice(0, most).join(', ') + (rest > 0 ? ` und ${rest} weitere` : '');
}

export function listPagesWithMore(pages: readonly number[]): string {
  return listWithMore(pages, 8);
}

/** What an import of comments reports, and the sentence that says it. */

export interface CommentImportResult {
  /** Comments that are new, or newer than the document's own. */
  added: number;
  /** Of the added comments, each once, in the order of their first. */
  authors: string[];
  /** Some of the added comments name no author. */
  hasNameless?: boolean;
  /** How many comments stayed behind, by what they are. */
  leftOut?: ReadonlyMap<string, number>;
  /** Some stayed behind because they were dealt with here. */
  hasSettled?: boolean;
  /** Names of the files that could not be read. */
  unreadable?: string[];
}

export const ON_MISSING_PAGES = 'Kommentare auf Seiten, die das Dokument nicht hat';

/** Takes the author of each added comment, empty where it has none, and what each one left out is. */
export function importResultOf(authors: readonly string[], leftOut: readonly string[]): CommentImportResult {
  const counts = new Map<string, number>();
  for (const what of leftOut) counts.set(what, (counts.get(what) ?? 0) + 1);
  return {
    added: authors.length,
    authors: [...new Set(authors.map((author) => author.trim()).filter(Boolean))],
    hasNameless: authors.some((author) => !author.trim()),
    leftOut: counts,
  };
}

export function describeCommentImport({
  added,
  authors,
  hasNameless = false,
  leftOut = new Map(),
  hasSettled = false,
  unreadable = [],
}: CommentImportResult): string {
  const count = added === 1 ? 'Ein Kommentar' : `${added} Kommentare`;
  // Beside others, those without a name would pass for theirs.
  const people = hasNameless ? [...authors, 'Unbekannt'] : authors;
  const from = authors.length > 0 ? ` von ${people.join(', ')}` : '';
  const missing = Array.from(leftOut, ([what, number]) => (number > 1 ? `${what} (${number})` : what));
  return [
    added > 0 && `${count}${from} übernommen.`,
    added === 0 && missing.length === 0 && 'Keine neuen Kommentare.',
    hasSettled && 'Was hier schon erledigt ist, bleibt weg.',
    missing.length > 0 && `Nicht übernommen: ${missing.join(', ')}.`,
    unreadable.length > 0 && `Nicht lesbar: ${unreadable.join(', ')}.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** What an import of comments reports, and the sentence that says it. */

export interface CommentImportResult {
  added: number;
  /** Of the added comments, each once, in the order of their first. */
  authors: string[];
  /** Names of the files that could not be read. */
  unreadable?: string[];
}

/** Takes the author of each added comment, empty where it has none. */
export function importResultOf(authors: readonly string[]): CommentImportResult {
  return { added: authors.length, authors: [...new Set(authors.map((author) => author.trim()).filter(Boolean))] };
}

export function describeCommentImport({ added, authors, unreadable = [] }: CommentImportResult): string {
  const count = added === 1 ? 'Ein Kommentar' : `${added} Kommentare`;
  const from = authors.length > 0 ? ` von ${authors.join(', ')}` : '';
  const taken = added === 0 ? 'Keine neuen Kommentare.' : `${count}${from} übernommen.`;
  return unreadable.length > 0 ? `${taken} Nicht lesbar: ${unreadable.join(', ')}.` : taken;
}

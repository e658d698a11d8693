import type { OpenDocument } from './document-store.ts';

/** What lists of the open documents call them: two versions of one name are told apart by the place of their tab. */
export function listedNames(docs: readonly Pick<OpenDocument, 'name'>[]): string[] {
  const isOnly = (name: string) => docs.filter((other) => other.name === name).length === 1;
  return docs.map(({ name }, index) => (isOnly(name) ? name : `${name} (${index + 1}. Tab)`));
}

/**
 * Text that is being typed onto a page and that no bytes hold yet. Its editors register here; whoever saves, prints or
 * closes a document has it written first.
 */

export interface DraftEditor {
  /** Whether something was typed into this document that would be lost. */
  isTyping: (documentId: string) => boolean;
  /** Writes what was typed into the document and closes the editor; ends with the edit. */
  write: (documentId: string) => Promise<unknown>;
}

const editors = new Set<DraftEditor>();

export function registerDraftEditor(editor: DraftEditor): void {
  editors.add(editor);
}

export function hasDraft(documentId: string): boolean {
  return [...editors].some((editor) => editor.isTyping(documentId));
}

export async function writeDrafts(documentId: string): Promise<void> {
  await Promise.all([...editors].map((editor) => editor.write(documentId)));
}

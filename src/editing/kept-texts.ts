/** Typed text that could not be written: its editor opens again as soon as its document is shown and no other is open. */

import { createStore } from '../ui/create-store.ts';
import { getDocument } from '../workspace/documents/document-store.ts';

interface KeptText {
  documentId: string;
  reopen: () => void;
}

export const keptTextStore = createStore<{ kept: KeptText[] }>(() => ({ kept: [] }));

/** Waits for an edit. When it failed or the person declined it, what was typed is kept. */
export async function keepUnlessWritten(
  documentId: string,
  edit: Promise<true | undefined>,
  reopen: () => void,
): Promise<boolean> {
  if (await edit) return true;
  if (getDocument(documentId)) {
    keptTextStore.setState(({ kept }) => ({ kept: [...kept, { documentId, reopen }] }));
  }
  return false;
}

export function reopenKeptText(documentId: string): void {
  const { kept } = keptTextStore.getState();
  const next = kept.find((text) => text.documentId === documentId);
  if (!next) return;
  keptTextStore.setState({ kept: kept.filter((text) => text !== next) });
  next.reopen();
}

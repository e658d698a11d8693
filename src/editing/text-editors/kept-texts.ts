/** Typed text that could not be written: its editor opens again as soon as its document is shown and no other is open. */

import { createStore } from '../../ui/create-store.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';

interface KeptText {
  documentId: string;
  reopen: () => void;
}

export const keptTextStore = createStore<{ kept: KeptText[] }>(() => ({ kept: [] }));

const running = new Set<{ documentId: string; edit: Promise<unknown> }>();

/** Ends when nothing typed into the document is on its way any more. */
export async function textsWritten(documentId?: string): Promise<void> {
  const meant = [...running].filter((write) => !documentId || write.documentId === documentId);
  await Promise.all(meant.map(({ edit }) => edit));
}

export function isWritingText(documentId: string): boolean {
  return [...running].some((write) => write.documentId === documentId);
}

/** Waits for an edit. When it failed or the person declined it, what was typed is kept. */
export async function keepUnlessWritten(
  documentId: string,
  edit: Promise<true | undefined>,
  reopen: () => void,
): Promise<boolean> {
  const write = { documentId, edit };
  running.add(write);
  const isWritten = await edit.finally(() => running.delete(write));
  if (isWritten) return true;
  if (getDocument(documentId)) keepText(documentId, reopen);
  return false;
}

export function keepText(documentId: string, reopen: () => void): void {
  keptTextStore.setState(({ kept }) => ({ kept: [...kept, { documentId, reopen }] }));
}

export function reopenKeptText(documentId: string): void {
  const { kept } = keptTextStore.getState();
  const next = kept.find((text) => text.documentId === documentId);
  if (!next) return;
  keptTextStore.setState({ kept: kept.filter((text) => text !== next) });
  next.reopen();
}

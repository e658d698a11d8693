/**
 * Typed text that could not be written: its editor opens again as soon as its document is shown and nothing else is being
 * typed, or where the person goes back to its place.
 */

import { createStore } from '../../ui/create-store.ts';
import { notify, toastStore } from '../../ui/notify.ts';
import { noteGivenUp } from '../../viewer/undo-commands.ts';
import { keepWhileWriting } from '../../workspace/documents/closed-drafts.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { isLastChangeDeclined } from '../../workspace/documents/edit-document.ts';

interface KeptText {
  documentId: string;
  reopen: () => void;
  /** What was typed, and where. */
  record?: unknown;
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

/** What was typed, as it was when it couldn't be written. Trying again would only fail again. */
const failed = new WeakSet<object>();

export const isKnownToFail = (typed: object) => failed.has(typed);

/** Waits for an edit, and gives whether `typed` is in the document now. */
export async function awaitWriting(documentId: string, edit: Promise<unknown>, typed: object): Promise<boolean> {
  const write = { documentId, edit };
  running.add(write);
  const isWritten = !!(await edit.catch(() => undefined));
  const isDeclined = !isWritten && isLastChangeDeclined(documentId);
  // Whoever closes the document hears of a declined text first, and leaves it open.
  if (isDeclined) setTimeout(() => running.delete(write));
  else running.delete(write);
  if (!isWritten && !isDeclined) failed.add(typed);
  return isWritten;
}

/** The name of the text editors' drafts. */
export const TEXT_DRAFT = 'text';

/**
 * The same for an editor that has closed. When the edit failed, what was typed is kept: `reopen` shows it again in its
 * editor. Whoever declined the change is left alone, and only offered the text. `record` outlives a crash meanwhile.
 */
export async function keepUnlessWritten(
  documentId: string,
  edit: Promise<unknown>,
  typed: object,
  record: unknown,
  reopen: () => void,
): Promise<boolean> {
  void keepWhileWriting(documentId, { name: TEXT_DRAFT, record }, edit);
  if (await awaitWriting(documentId, edit, typed)) return true;
  if (!getDocument(documentId)) return false;
  if (isKnownToFail(typed)) keepText(documentId, reopen, record);
  else offerText('Das Dokument bleibt unverändert, dein Text steht nicht darin.', documentId, reopen);
  return false;
}

function offerText(notice: string, documentId: string, reopen: () => void): void {
  notify.info(notice, { label: 'Weiterschreiben', run: () => keepText(documentId, reopen) });
}

/**
 * Document id to the version into which undo brought back a text. Given up again, that is meant, and undo goes on to the
 * step before.
 */
const broughtBack = new Map<string, number | undefined>();

/** For typed text that the person gave up: the key for that is easily hit by mistake. */
export function offerGivenUpText(documentId: string, reopen: () => void): void {
  const { push, dismiss } = toastStore.getState();
  const goOn = () => {
    dismiss(notice);
    noteGivenUp(documentId, null);
    keepText(documentId, reopen);
  };
  const action = { label: 'Weiterschreiben', run: goOn };
  const notice = push({ tone: 'info', text: 'Der getippte Text wurde verworfen.', action });
  const version = getDocument(documentId)?.version;
  if (broughtBack.get(documentId) === version) return void broughtBack.delete(documentId);
  noteGivenUp(documentId, () => {
    broughtBack.set(documentId, version);
    goOn();
  });
}

export function keepText(documentId: string, reopen: () => void, record?: unknown): void {
  keptTextStore.setState(({ kept }) => ({ kept: [...kept, { documentId, reopen, record }] }));
}

/** False when none is kept, or none that is meant. */
export function reopenKeptText(documentId: string, isMeant: (record: unknown) => boolean = () => true): boolean {
  const { kept } = keptTextStore.getState();
  const next = kept.find((text) => text.documentId === documentId && isMeant(text.record));
  if (!next) return false;
  keptTextStore.setState({ kept: kept.filter((text) => text !== next) });
  next.reopen();
  return true;
}

/**
 * Text that was taken over into its document: the editor has closed, the edit runs, and the device still has the document
 * without it. Until then it is kept like a draft, and after a crash it is written again.
 */

import { getDocument } from './document-store.ts';

export interface ClosedDraft {
  /** Its editor's. */
  name: string;
  /** As the editor gives it. */
  record: unknown;
}

interface Entry extends ClosedDraft {
  documentId: string;
  /** The document's version that holds it; nothing while its edit waits or runs. */
  version?: number;
  /** It came back after a crash, and its editor isn't loaded yet. */
  isWaiting?: boolean;
}

let entries: Entry[] = [];

const listeners = new Set<(documentId: string) => void>();

/** The text has to be kept at once: its edit may hold the window for seconds. */
export function onTextLeaving(listener: (documentId: string) => void): void {
  listeners.add(listener);
}

/** Call it when the editor closes. `edit` gives something when the document has the text; else its editor answers for it. */
export async function keepWhileWriting(documentId: string, draft: ClosedDraft, edit: Promise<unknown>): Promise<void> {
  const entry: Entry = { ...draft, documentId };
  entries.push(entry);
  // Once the editor is closed, or its draft would hold the text a second time.
  queueMicrotask(() => {
    for (const listener of listeners) listener(documentId);
  });
  const isWritten = await edit.catch(() => undefined);
  // At once: the next edit may install another version.
  if (isWritten) entry.version = getDocument(documentId)?.version;
  if (entry.version === undefined) entries = entries.filter((other) => other !== entry);
}

export const isTextLeaving = (documentId: string) =>
  entries.some((entry) => entry.documentId === documentId && entry.version === undefined);

const isLacking = (entry: Entry, version: number) => entry.version === undefined || entry.version > version;

/** What this version of the document lacks. */
export function closedDrafts(documentId: string, version: number): ClosedDraft[] {
  return entries
    .filter((entry) => entry.documentId === documentId && isLacking(entry, version))
    .map(({ name, record }) => ({ name, record }));
}

/** The device has this version now. */
export function forgetClosedDrafts(documentId: string, version: number): void {
  entries = entries.filter((entry) => entry.documentId !== documentId || isLacking(entry, version));
}

/** After a crash: they wait until their editors ask for them. */
export function restoreClosedDrafts(documentId: string, drafts: readonly ClosedDraft[]): void {
  entries.push(...drafts.map((draft) => ({ ...draft, documentId, isWaiting: true })));
}

/** Those that wait for this editor. From now on it answers for them. */
export function takeRestored(name: string): { documentId: string; record: unknown }[] {
  const isMeant = (entry: Entry) => !!entry.isWaiting && entry.name === name;
  const taken = entries.filter(isMeant);
  entries = entries.filter((entry) => !isMeant(entry));
  return taken;
}

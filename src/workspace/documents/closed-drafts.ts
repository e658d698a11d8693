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
  /** The time of its step in the document's history. */
  step?: number;
  /** That step was taken back. */
  isUndone?: boolean;
  /** The versions in which it was taken back or done again. */
  turns: number[];
  /** It came back after a crash, and those before it aren't written yet. */
  isWaiting?: boolean;
}

let entries: Entry[] = [];

const listeners = new Set<(documentId: string) => void>();

/** The text has to be kept at once: its edit may hold the window for seconds. */
export function onTextLeaving(listener: (documentId: string) => void): void {
  listeners.add(listener);
}

function noteLeaving(documentId: string): void {
  for (const listener of listeners) listener(documentId);
}

/** Call it when the editor closes. `edit` gives something when the document has the text; else its editor answers for it. */
export async function keepWhileWriting(documentId: string, draft: ClosedDraft, edit: Promise<unknown>): Promise<void> {
  const entry: Entry = { ...draft, documentId, turns: [] };
  // Those that wait will be written after it.
  const behind = entries.findIndex((other) => other.documentId === documentId && other.isWaiting);
  entries.splice(behind < 0 ? entries.length : behind, 0, entry);
  // Once the editor is closed, or its draft would hold the text a second time.
  queueMicrotask(() => noteLeaving(documentId));
  const isWritten = await edit.catch(() => undefined);
  // At once: the next edit may install another version.
  if (isWritten) {
    const record = getDocument(documentId);
    entry.version = record?.version;
    // What was drawn meanwhile has steps of its own behind it.
    entry.step = record?.undo.findLast(({ input }) => !input)?.at;
  }
  if (entry.version === undefined) entries = entries.filter((other) => other !== entry);
}

export const countTextsLeaving = (documentId: string) =>
  entries.filter((entry) => entry.documentId === documentId && entry.version === undefined).length;

export const isTextLeaving = (documentId: string) => countTextsLeaving(documentId) > 0;

const isLacking = (entry: Entry, version: number) => entry.version === undefined || entry.version > version;

/**
 * The first version after this one that came about by something else than the texts kept here, such as by taking back what
 * this one holds. What was written from then on can't be written into this one: its pages may be others.
 */
function firstForeignVersion(documentId: string, version: number): number {
  const later = entries.filter((entry) => entry.documentId === documentId && (entry.version ?? version) > version);
  const own = new Set(later.flatMap(({ version, turns }) => [version, ...turns]));
  const newest = getDocument(documentId)?.version ?? version;
  // The first version is the opened file itself.
  for (let next = Math.max(version, 0) + 1; next <= newest; next++) if (!own.has(next)) return next;
  return Number.POSITIVE_INFINITY;
}

/** False when a crash would lose something although the device has this version and what is kept here. */
export const leadsToNow = (documentId: string, version: number) =>
  firstForeignVersion(documentId, version) === Number.POSITIVE_INFINITY;

/** What this version of the document lacks and can take, in the order in which it was written. */
export function closedDrafts(documentId: string, version: number): (ClosedDraft & { version?: number })[] {
  const end = firstForeignVersion(documentId, version);
  const fits = (entry: Entry) => entry.isWaiting || end === Number.POSITIVE_INFINITY || (entry.version ?? end) < end;
  return entries
    .filter((entry) => entry.documentId === documentId && isLacking(entry, version) && !entry.isUndone && fits(entry))
    .map(({ name, record, version }) => ({ name, record, version }));
}

/** True while a draft on the device may still hold something that was taken back. */
export const hasUndoneDrafts = (documentId: string) =>
  entries.some((entry) => entry.documentId === documentId && entry.isUndone);

/** `step` is the time of a step that was taken back, or done again. */
export function noteUndone(documentId: string, step: number, isUndone: boolean): void {
  const undone = entries.filter((entry) => entry.documentId === documentId && entry.step === step);
  const version = getDocument(documentId)?.version;
  for (const entry of undone) {
    entry.isUndone = isUndone;
    if (version !== undefined) entry.turns.push(version);
  }
  noteLeaving(documentId);
}

/** The device has this version now. */
export function forgetClosedDrafts(documentId: string, version: number): void {
  entries = entries.filter((entry) => entry.documentId !== documentId || isLacking(entry, version));
}

/** After a crash: they wait until their editors write them, one after another. */
export function restoreClosedDrafts(documentId: string, drafts: readonly ClosedDraft[]): void {
  entries.push(...drafts.map(({ name, record }) => ({ name, record, documentId, turns: [], isWaiting: true })));
}

const waitingIn = (documentId: string) => entries.find((entry) => entry.documentId === documentId && entry.isWaiting);

/** Whose turn it is to write. */
export const nextRestored = (documentId: string): ClosedDraft | undefined => waitingIn(documentId);

/** From now on its editor answers for it. */
export function takeRestored(documentId: string): void {
  const taken = waitingIn(documentId);
  entries = entries.filter((entry) => entry !== taken);
}

export const restoredDocuments = () => new Set(entries.flatMap((entry) => (entry.isWaiting ? entry.documentId : [])));

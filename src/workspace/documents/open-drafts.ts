/**
 * Text that is being typed onto a page and that no bytes hold yet. Its editors register here; whoever saves, prints or
 * closes a document has it written first. After a crash the editors open again with what was typed.
 */

import type { Store } from '../../ui/create-store.ts';
import { contributed } from '../tools/contributed.ts';
import {
  type ClosedDraft,
  isTextLeaving,
  nextRestored,
  restoreClosedDrafts,
  restoredDocuments,
  takeRestored,
} from './closed-drafts.ts';
import { waitingCommandsDone } from './waiting-commands.ts';

interface DraftEditor {
  /** Whether something was typed into this document that would be lost. */
  isTyping: (documentId: string) => boolean;
  /**
   * Writes what was typed into the document and closes the editor; ends with the edit. With `typingGoesOn` it may stay
   * open for whoever saves in the middle of a word, and then gives whether all that was typed before is written.
   */
  write: (documentId: string, typingGoesOn: boolean) => Promise<unknown>;
  /** Closes the editor without writing. */
  discard: (documentId: string) => void;
  /** For texts on the page: whoever takes back the last step means what was typed there, wherever the focus is by now. */
  isLastStep?: boolean;
  /** Names the editor's records on the device. Editors without one are not kept. */
  name?: string;
  /** What is being typed, as a plain record; nothing when there is none. */
  record?: (documentId: string) => unknown;
  /** Opens the editor again with such a record. */
  reopen?: (documentId: string, record: unknown) => void;
  /** Writes such a record whose editor had closed already, and ends with the edit. Without it, the editor opens again. */
  writeClosed?: (documentId: string, record: unknown) => unknown;
}

const editors = new Set<DraftEditor>();

export type DraftRecords = Record<string, unknown>;

/** Records from the last start whose editors aren't loaded yet, by document. */
const waiting = new Map<string, DraftRecords>();

function reopenIn(editor: DraftEditor, documentId: string, records: DraftRecords): void {
  const { name } = editor;
  if (!name || records[name] === undefined) return;
  editor.reopen?.(documentId, records[name]);
  delete records[name];
}

/** Document id to the end of what is being written again after a crash. */
const writingRestored = new Map<string, Promise<void>>();

/** One after another, as they were made: a text belongs on the page that had its number at the time. */
async function writeRestoredInTurn(documentId: string): Promise<void> {
  for (let draft = nextRestored(documentId); draft; draft = nextRestored(documentId)) {
    const { name, record } = draft;
    const editor = [...editors].find((other) => other.name === name);
    // It goes on when that is loaded.
    if (!editor) return;
    takeRestored(documentId);
    try {
      await (editor.writeClosed ?? editor.reopen)?.(documentId, record);
    } catch (error) {
      console.error(error);
    }
  }
}

function writeRestored(documentId: string): void {
  const writing = (writingRestored.get(documentId) ?? Promise.resolve()).then(() => writeRestoredInTurn(documentId));
  writingRestored.set(documentId, writing);
}

/** A step taken back in between would leave other pages to those that follow. */
export const restoredWritten = (documentId: string) => writingRestored.get(documentId);

export function registerDraftEditor(editor: DraftEditor): void {
  editors.add(editor);
  for (const documentId of restoredDocuments()) writeRestored(documentId);
  for (const [documentId, records] of waiting) reopenIn(editor, documentId, records);
}

/** Nothing when no editor has anything to keep. */
export function draftRecords(documentId: string): DraftRecords | null {
  const records = { ...waiting.get(documentId) };
  for (const { name, record } of editors) {
    const value = name && record?.(documentId);
    if (name && value) records[name] = value;
  }
  return Object.keys(records).length > 0 ? records : null;
}

/** `closed` are those that were being written already. */
export function reopenDrafts(documentId: string, records: DraftRecords, closed: readonly ClosedDraft[] = []): void {
  waiting.set(documentId, records);
  restoreClosedDrafts(documentId, closed);
  writeRestored(documentId);
  for (const editor of editors) reopenIn(editor, documentId, records);
  const names = new Set([...Object.keys(records), ...closed.map(({ name }) => name)]);
  for (const name of names) contributed.draftEditors[name]?.().catch(console.error);
}

const listeners = new Set<(documentId: string) => void>();

/** Editors call it whenever what is being typed has changed. */
export function noteDraft(documentId: string): void {
  for (const listener of listeners) listener(documentId);
}

/** For editors whose drafts lie in a store by document id. */
export function noteDraftsIn(store: Store<Record<string, unknown>>): void {
  store.subscribe((drafts, before) => {
    for (const documentId of Object.keys(drafts)) if (drafts[documentId] !== before[documentId]) noteDraft(documentId);
  });
}

export function onDraftChange(listener: (documentId: string) => void): void {
  listeners.add(listener);
}

export function hasDraft(documentId: string): boolean {
  const isWaiting = Object.keys(waiting.get(documentId) ?? {}).length > 0;
  return isWaiting || isTextLeaving(documentId) || [...editors].some((editor) => editor.isTyping(documentId));
}

/** Writes what undo and redo have to count as the last step. */
export async function writeLastTyped(documentId: string): Promise<void> {
  for (const editor of editors) {
    if (editor.isLastStep && editor.isTyping(documentId)) await editor.write(documentId, false);
  }
}

export function discardDrafts(documentId: string): void {
  waiting.delete(documentId);
  for (const editor of editors) editor.discard(documentId);
}

/** What a tool has found and the person hasn't taken into the document yet. It is never written unasked. */
interface Finding {
  /** Another object for another result. */
  found: (documentId: string) => object | undefined;
  /** The questions about it: "Erkannten Text übernehmen?" */
  title: string;
  /** Says what is missing in the document. */
  text: string;
  /** False when it couldn't be written or the person declined. */
  take: (documentId: string) => Promise<boolean>;
}

const findings = new Set<Finding>();

export function registerFinding(finding: Finding): void {
  findings.add(finding);
}

export function openFinding(documentId: string): Finding | undefined {
  return [...findings].find(({ found }) => found(documentId));
}

/** Many fields beside the pages report what was typed into them only when they are left. */
function reportFocusedField(): void {
  const field = document.activeElement;
  if (!field?.matches('input, textarea') || field.closest('.pv-viewer')) return;
  (field as HTMLInputElement).blur();
  (field as HTMLInputElement).focus({ preventScroll: true });
}

/** False when something that was typed before couldn't be written. */
export async function writeDrafts(documentId: string, typingGoesOn = false): Promise<boolean> {
  reportFocusedField();
  // An edit takes its place in the document's queue only after it has looked for signatures, and a tool hears of selected
  // text a moment after the button is up.
  await new Promise((resolve) => setTimeout(resolve));
  await waitingCommandsDone(documentId);
  // After a crash its editor may still be loading.
  const names = Object.keys(waiting.get(documentId) ?? {});
  await Promise.allSettled(names.map((name) => contributed.draftEditors[name]?.()));
  await writingRestored.get(documentId);
  const written = await Promise.all(
    [...editors].map(async (editor) => {
      const isWritten = await editor.write(documentId, typingGoesOn);
      return (typingGoesOn && isWritten === true) || !editor.isTyping(documentId);
    }),
  );
  return written.every(Boolean) && Object.keys(waiting.get(documentId) ?? {}).length === 0;
}

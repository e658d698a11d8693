/**
 * Undo and redo as the person means them: one order for what the annotation editors hold, for entries in form fields and
 * for the document's steps.
 */

import { isTextLeaving } from '../workspace/documents/closed-drafts.ts';
import { getDocument, leaveField, type OpenDocument, type UndoEntry } from '../workspace/documents/document-store.ts';
import { documentTaskQueue } from '../workspace/documents/document-task.ts';
import { drawnState } from '../workspace/documents/drawing-steps.ts';
import { noteUnfinished } from '../workspace/documents/edit-document.ts';
import { hasDraft, noteDraft, writeLastTyped } from '../workspace/documents/open-drafts.ts';
import { changeKey, currentInput, finishInput } from '../workspace/documents/pending-input.ts';
import { canRedo, canUndo, redoEdit, undoEdit } from '../workspace/documents/undo.ts';
import { runInOrder } from '../workspace/documents/waiting-commands.ts';
import { EDITOR_MODE_NONE } from './engine-codes.ts';
import { goInFields, isFieldStepLast, isFieldStepNext } from './page-view/fields/field-steps.ts';
import { getViewer } from './registry.ts';
import { historyDirection } from './selection/editor-history.ts';
import { readViewState, viewStore } from './view-store.ts';

/** What the editors have taken back, last the one to redo next. They forget it with the next version of the document. */
function undoneByEditors(documentId: string): UndoEntry[] {
  const editor = getViewer(documentId)?.editor;
  const record = getDocument(documentId);
  const states: UndoEntry[] = [];
  if (!editor || !record) return states;
  while (readViewState(documentId).editorRedo) {
    const before = currentInput(record.proxy);
    editor.redo();
    states.unshift(drawnState(record, before));
  }
  for (const _ of states) editor.undo();
  return states;
}

/** Typed text was given up, such as with Escape: the next undo brings that back. Null once it is back. */
export function noteGivenUp(documentId: string, bringBack: (() => void) | null): void {
  const record = getDocument(documentId);
  if (record) viewStore.getState().set(documentId, { givenUp: bringBack && { state: changeKey(record), bringBack } });
}

function givenUpLast(record: OpenDocument | undefined) {
  const { givenUp } = readViewState(record?.id);
  return record && givenUp?.state === changeKey(record) ? givenUp : undefined;
}

export function canUndoLast(record: OpenDocument): boolean {
  const { editorUndo, fieldUndo } = readViewState(record.id);
  return editorUndo || fieldUndo || !!givenUpLast(record) || canUndo(record);
}

export function canRedoLast(record: OpenDocument): boolean {
  const { editorRedo, fieldRedo } = readViewState(record.id);
  return editorRedo || fieldRedo || canRedo(record);
}

/** Milliseconds. An edit that hasn't begun by then waits for something else. */
const LONGEST_WAIT = 1000;
const PAUSE = 10;

const pause = () => new Promise((resolve) => setTimeout(resolve, PAUSE));

/** What was just typed is the last step, also when its edit has only begun. */
async function typingTaken(documentId: string): Promise<void> {
  // The buttons for undo and redo don't take the focus: neither from a text box on the page nor from a panel's field.
  const record = getDocument(documentId);
  if (record && document.activeElement?.closest('.freeTextEditor')) finishInput(record.proxy);
  if (leaveField()) await pause();
  await writeLastTyped(documentId);
  for (let waited = 0; isTextLeaving(documentId) && waited < LONGEST_WAIT; waited += PAUSE) {
    await (documentTaskQueue.get(documentId) ?? pause());
  }
}

/** How many steps back or forth each document has still to take. */
const waiting = new Map<string, number>();

/** Which step is the last shows only when the one before is taken back: keys may come faster than that. */
async function inTurn(documentId: string, go: (documentId: string) => Promise<void>): Promise<void> {
  const before = waiting.get(documentId) ?? 0;
  waiting.set(documentId, before + 1);
  try {
    await runInOrder(documentId, async () => {
      if (before === 0) await typingTaken(documentId);
      await go(documentId);
    });
  } finally {
    waiting.set(documentId, waiting.get(documentId)! - 1);
  }
}

/**
 * What was drawn last and isn't in the document's bytes yet, the editor in hand takes back by itself; everything before
 * that is an entry in a field or a step of the document.
 */
async function undoNow(documentId: string): Promise<void> {
  const givenUp = givenUpLast(getDocument(documentId));
  if (givenUp) return givenUp.bringBack();
  const { editorMode, editorUndo } = readViewState(documentId);
  if (editorMode !== EDITOR_MODE_NONE && editorUndo) {
    getViewer(documentId)?.editor?.undo();
    noteDraft(documentId);
    return;
  }
  // Fields may have gone with their page.
  while (isFieldStepLast(documentId)) if (await goInFields(documentId, 'undo')) return;
  await undoEdit(documentId, editorMode === EDITOR_MODE_NONE ? undefined : undoneByEditors(documentId));
}

export const undoLast = (documentId: string) => inTurn(documentId, undoNow);

/** For an open text editor that has nothing to take back itself: it closes, and the step before it is meant. */
export async function undoBefore(documentId: string, closeEditor: () => unknown): Promise<void> {
  const record = getDocument(documentId);
  // A text that was left a moment ago may still be on its way into the document.
  if (!record || !(record.busy || canUndoLast(record))) return;
  await closeEditor();
  await undoLast(documentId);
}

async function redoNow(documentId: string): Promise<void> {
  const { editorMode, editorRedo } = readViewState(documentId);
  if (editorMode !== EDITOR_MODE_NONE && editorRedo) {
    getViewer(documentId)?.editor?.redo();
    if (hasDraft(documentId)) noteUnfinished(documentId);
    else noteDraft(documentId);
    return;
  }
  while (isFieldStepNext(documentId)) if (await goInFields(documentId, 'redo')) return;
  await redoEdit(documentId);
}

export const redoLast = (documentId: string) => inTurn(documentId, redoNow);

/** From the browser's own menu, which knows only the typing. */
export function followBrowserUndo(container: HTMLElement, documentId: string, signal: AbortSignal): void {
  const onInput = (event: InputEvent) => {
    const direction = historyDirection(event);
    const field = event.target as Element;
    if (!direction || !field.closest('.annotationLayer, .xfaLayer')) return;
    event.preventDefault();
    void (direction < 0 ? undoLast : redoLast)(documentId);
  };
  container.addEventListener('beforeinput', onInput, { signal });
}

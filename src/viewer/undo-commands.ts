/**
 * Undo and redo as the person means them: one order for what the annotation editors hold, for entries in form fields and
 * for the document's steps.
 */

import { countTextsLeaving } from '../workspace/documents/closed-drafts.ts';
import { getDocument, leaveField, type OpenDocument, type UndoEntry } from '../workspace/documents/document-store.ts';
import { countChanges, isBeingChanged, runDocumentTask } from '../workspace/documents/document-task.ts';
import { drawnState } from '../workspace/documents/drawing-steps.ts';
import { noteUnfinished } from '../workspace/documents/edit-document.ts';
import { hasDraft, noteDraft, restoredWritten, writeLastTyped } from '../workspace/documents/open-drafts.ts';
import { changeKey, currentInput, finishInput } from '../workspace/documents/pending-input.ts';
import { canRedo, canUndo, redoStep, undoStep } from '../workspace/documents/undo.ts';
import { runInOrder } from '../workspace/documents/waiting-commands.ts';
import { EDITOR_MODE_NONE } from './engine-codes.ts';
import { goInFields, isFieldStepLast, isFieldStepNext } from './page-view/fields/field-steps.ts';
import { type EditorManager, getViewer } from './registry.ts';
import { historyDirection } from './selection/editor-history.ts';
import { readViewState, viewStore } from './view-store.ts';

/** The editors on the pages, if one of the engine's tools is in hand. */
function editorsInHand({ id, proxy }: OpenDocument): EditorManager | null {
  const entry = getViewer(id);
  const shown = entry?.viewer.pdfDocument;
  // Right after an edit these are the old pages still. What was drawn there goes into the document.
  if (shown && shown !== proxy) finishInput(shown);
  return shown === proxy && readViewState(id).editorMode !== EDITOR_MODE_NONE ? entry!.editor : null;
}

/** What the editors have taken back, last the one to redo next. They forget it with the next version of the document. */
function undoneByEditors(record: OpenDocument, editor: EditorManager): UndoEntry[] {
  const states: UndoEntry[] = [];
  while (readViewState(record.id).editorRedo) {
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
  // It may load a font before it takes its place among the document's changes.
  const isOnItsWay = () => countTextsLeaving(documentId) > countChanges(documentId);
  for (let waited = 0; isOnItsWay() && waited < LONGEST_WAIT; waited += PAUSE) await pause();
}

/** Document id to the end of the last step back or forth that was asked for. These promises never fail. */
const steps = new Map<string, Promise<void>>();

/**
 * Undefined unless undo or redo still waits for what was done before it. What is done now comes behind them: they would
 * take that back instead.
 */
export const stepsAskedFor = (documentId: string): Promise<void> | undefined => steps.get(documentId);

/** For what is done at once otherwise. */
export function doBehindSteps<Result>(documentId: string, edit: () => Promise<Result>): Promise<Result> {
  return steps.has(documentId) ? runInOrder(documentId, edit) : edit();
}

interface Direction {
  label: string;
  /** For what waits on the pages. False when a step of the document comes first. */
  onPages: (record: OpenDocument) => Promise<boolean>;
  inDocument: (record: OpenDocument) => Promise<void>;
}

/** Which step is the last shows only when the one before is taken back: keys may come faster than that. */
async function inTurn(documentId: string, { label, onPages, inDocument }: Direction): Promise<void> {
  const isFirst = !steps.has(documentId);
  const step = runInOrder(documentId, async () => {
    if (isFirst) await typingTaken(documentId);
    await restoredWritten(documentId);
    const record = getDocument(documentId);
    if (record && !isBeingChanged(documentId) && (await onPages(record))) return;
    // In the queue it comes behind the changes that have begun, and before those that are made meanwhile.
    await runDocumentTask(documentId, label, async (current) => {
      if (!(await onPages(current))) await inDocument(current);
    });
  });
  const end = step
    .catch(() => {})
    .then(() => {
      if (steps.get(documentId) === end) steps.delete(documentId);
    });
  steps.set(documentId, end);
  await end;
  return step;
}

/** What was drawn last and isn't in the document's bytes yet, the editor in hand takes back by itself. */
const UNDO: Direction = {
  label: 'Rückgängig',
  onPages: async (record) => {
    const { id } = record;
    const givenUp = givenUpLast(record);
    if (givenUp) {
      givenUp.bringBack();
      return true;
    }
    const editor = editorsInHand(record);
    if (editor && readViewState(id).editorUndo) {
      editor.undo();
      noteDraft(id);
      return true;
    }
    // Fields may have gone with their page.
    while (isFieldStepLast(id)) if (await goInFields(id, 'undo')) return true;
    return false;
  },
  inDocument: (record) => {
    const editor = editorsInHand(record);
    return undoStep(record, editor ? undoneByEditors(record, editor) : undefined);
  },
};

const REDO: Direction = {
  label: 'Wiederholen',
  onPages: async (record) => {
    const { id } = record;
    const editor = editorsInHand(record);
    if (editor && readViewState(id).editorRedo) {
      editor.redo();
      if (hasDraft(id)) noteUnfinished(id);
      else noteDraft(id);
      return true;
    }
    while (isFieldStepNext(id)) if (await goInFields(id, 'redo')) return true;
    return false;
  },
  inDocument: redoStep,
};

export const undoLast = (documentId: string) => inTurn(documentId, UNDO);
export const redoLast = (documentId: string) => inTurn(documentId, REDO);

/** For an open text editor that has nothing to take back itself: it closes, and the step before it is meant. */
export async function undoBefore(documentId: string, closeEditor: () => unknown): Promise<void> {
  const record = getDocument(documentId);
  // A text that was left a moment ago may still be on its way into the document.
  if (!record || !(record.busy || canUndoLast(record))) return;
  await closeEditor();
  await undoLast(documentId);
}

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

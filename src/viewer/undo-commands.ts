/** Undo and redo as the person means them: one order for what the annotation editors hold and for the document's steps. */

import { getDocument, type UndoEntry } from '../workspace/documents/document-store.ts';
import { drawnState } from '../workspace/documents/drawing-steps.ts';
import { noteUnfinished } from '../workspace/documents/edit-document.ts';
import { hasDraft, noteDraft } from '../workspace/documents/open-drafts.ts';
import { currentInput } from '../workspace/documents/pending-input.ts';
import { canUndo, redoEdit, undoEdit } from '../workspace/documents/undo.ts';
import { EDITOR_MODE_NONE } from './engine-codes.ts';
import { getViewer } from './registry.ts';
import { readViewState } from './view-store.ts';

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

/**
 * What was drawn last and isn't in the document's bytes yet, the editor in hand takes back by itself; everything before
 * that is a step of the document.
 */
export async function undoLast(documentId: string): Promise<void> {
  const { editorMode, editorUndo } = readViewState(documentId);
  if (editorMode === EDITOR_MODE_NONE) await undoEdit(documentId);
  else if (editorUndo) {
    getViewer(documentId)?.editor?.undo();
    noteDraft(documentId);
  } else await undoEdit(documentId, undoneByEditors(documentId));
}

/** For an open text editor that has nothing to take back itself: it closes, and the step before it is meant. */
export async function undoBefore(documentId: string, closeEditor: () => unknown): Promise<void> {
  const record = getDocument(documentId);
  // A text that was left a moment ago may still be on its way into the document.
  const isPossible = record && (record.busy || canUndo(record) || readViewState(documentId).editorUndo);
  if (!isPossible) return;
  await closeEditor();
  await undoLast(documentId);
}

export async function redoLast(documentId: string): Promise<void> {
  const { editorMode, editorRedo } = readViewState(documentId);
  if (editorMode !== EDITOR_MODE_NONE && editorRedo) {
    getViewer(documentId)?.editor?.redo();
    if (hasDraft(documentId)) noteUnfinished(documentId);
    else noteDraft(documentId);
  } else await redoEdit(documentId);
}

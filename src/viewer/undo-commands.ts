/** Undo and redo as the person means them: one order for what the annotation editors hold and for the document's steps. */

import { redoEdit, undoEdit } from '../workspace/documents/undo.ts';
import { EDITOR_MODE_NONE } from './engine-codes.ts';
import { getViewer } from './registry.ts';
import { readViewState } from './view-store.ts';

/**
 * What was drawn last and isn't in the document's bytes yet, the editor in hand takes back by itself; everything before
 * that is a step of the document.
 */
export async function undoLast(documentId: string): Promise<void> {
  const { editorMode, editorUndo } = readViewState(documentId);
  if (editorMode !== EDITOR_MODE_NONE && editorUndo) getViewer(documentId)?.editor?.undo();
  else await undoEdit(documentId);
}

export async function redoLast(documentId: string): Promise<void> {
  const { editorMode, editorRedo } = readViewState(documentId);
  if (editorMode !== EDITOR_MODE_NONE && editorRedo) getViewer(documentId)?.editor?.redo();
  else await redoEdit(documentId);
}

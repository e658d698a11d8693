/**
 * What the person enters into the form fields on the pages, one step after another. The browser can take back nothing
 * but typing, and not in the order of the rest.
 */

import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { isDrawingKey, storageOf } from '../../../workspace/documents/pending-input.ts';
import { getViewer } from '../../registry.ts';
import { readViewState, viewStore } from '../../view-store.ts';
import type { FieldChanges } from './field-entries.ts';

interface FieldStep extends FieldChanges {
  /** Milliseconds, as in the document's own steps. */
  at: number;
  /** How many drawings waited on the pages then: a later one is taken back first. */
  drawings: number;
  /** When it was last undone or redone. */
  movedAt?: number;
}

interface FieldSteps {
  undo: FieldStep[];
  redo: FieldStep[];
}

const MOST_STEPS = 500;
const stepsOf = new Map<string, FieldSteps>();

documentStore.subscribe(({ docs }, before) => {
  if (docs.length >= before.docs.length) return;
  for (const id of stepsOf.keys()) if (!docs.some((doc) => doc.id === id)) stepsOf.delete(id);
});

function countDrawings(documentId: string): number {
  const record = getDocument(documentId);
  return record ? [...storageOf(record.proxy)].filter(([key]) => isDrawingKey(key)).length : 0;
}

/** For the buttons. */
export function showSteps(documentId: string): void {
  const { undo, redo } = stepsOf.get(documentId) ?? { undo: [], redo: [] };
  const state = { fieldUndo: undo.length > 0, fieldRedo: redo.length > 0 };
  const shown = readViewState(documentId);
  if (shown.fieldUndo !== state.fieldUndo || shown.fieldRedo !== state.fieldRedo) {
    viewStore.getState().set(documentId, state);
  }
}

/** `goesOn`: typing that belongs to the step before it, or what the form itself entered because of that. */
export function addFieldStep(documentId: string, { changes, stored }: FieldChanges, goesOn: boolean): void {
  if (changes.length + stored.length === 0) return;
  const steps = stepsOf.get(documentId) ?? { undo: [], redo: [] };
  stepsOf.set(documentId, steps);
  const last = steps.undo.at(-1);
  steps.redo = [];
  const [first] = changes;
  if (goesOn && last?.changes.length && (first.follows || last.changes[0].id === first.id)) {
    for (const change of changes) {
      const known = last.changes.find(({ id }) => id === change.id);
      if (known) known.after = change.after;
      else last.changes.push(change);
    }
  } else steps.undo.push({ changes, stored, at: Date.now(), drawings: countDrawings(documentId) });
  steps.undo.splice(0, steps.undo.length - MOST_STEPS);
  showSteps(documentId);
}

const doneAt = ({ at, movedAt = at }: { at: number; movedAt?: number }) => movedAt;

/** Whether the last thing that was done to the document is an entry in a field. */
export function isFieldStepLast(documentId: string): boolean {
  const step = stepsOf.get(documentId)?.undo.at(-1);
  const documentStep = getDocument(documentId)?.undo.at(-1);
  if (!step || countDrawings(documentId) > step.drawings) return false;
  return !documentStep || doneAt(documentStep) <= doneAt(step);
}

/** Whether an entry in a field is the next thing to bring again. */
export function isFieldStepNext(documentId: string): boolean {
  const steps = stepsOf.get(documentId);
  const step = steps?.redo.at(-1);
  const record = getDocument(documentId);
  if (!steps || !step || !record) return false;
  // Another way was taken since.
  if ((record.undo.at(-1)?.at ?? 0) > step.movedAt!) {
    steps.redo = [];
    showSteps(documentId);
    return false;
  }
  // The last that was undone comes first. In the editors that was before anything in the fields.
  return (record.redo.at(-1)?.movedAt ?? 0) < step.movedAt!;
}

/** False when there was none that the document still has. */
export async function goInFields(documentId: string, from: 'undo' | 'redo'): Promise<boolean> {
  const steps = stepsOf.get(documentId);
  if (!steps?.[from].length) return false;
  const { enterStep, returnToPages } = await import('./enter-field-step.ts');
  const entry = getViewer(documentId) ?? (await returnToPages(documentId));
  // It stays the next one: another step in its place would take back the wrong thing.
  if (!entry) return true;
  const step = steps[from].pop()!;
  const isEntered = await enterStep(entry, step, from === 'undo' ? 'before' : 'after');
  if (isEntered) steps[from === 'undo' ? 'redo' : 'undo'].push({ ...step, movedAt: Date.now() });
  showSteps(documentId);
  return isEntered;
}

/**
 * What the person enters into the form fields on the pages, one step after another. The browser can take back nothing
 * but typing, and not in the order of the rest.
 */

import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { isDrawingKey, storageOf } from '../../../workspace/documents/pending-input.ts';
import { getViewer, type ViewerEntry } from '../../registry.ts';
import { readViewState, viewStore } from '../../view-store.ts';
import { enter, FIELDS, type Field, type FieldState, isSame, placeCaret, stateOf } from './field-entries.ts';

interface FieldChange {
  id: string;
  page: number;
  before: FieldState;
  after: FieldState;
}

/** Of a field on a page that isn't drawn: what the engine's store holds for it, nothing while it is as in the file. */
export interface StoredChange {
  id: string;
  before?: object;
  after?: object;
}

interface FieldStep {
  /** More than one for options of which one is chosen, and for a form that was reset. */
  changes: FieldChange[];
  stored: StoredChange[];
  /** Milliseconds, as in the document's own steps. */
  at: number;
  /** How many drawings waited on the pages then: a later one is taken back first. */
  drawings: number;
  undoneAt?: number;
}

interface FieldSteps {
  undo: FieldStep[];
  redo: FieldStep[];
}

const MOST_STEPS = 500;
/** Milliseconds to wait for the fields of a page that has to be drawn first. */
const LONGEST_DRAWING = 3000;

const stepsOf = new Map<string, FieldSteps>();

documentStore.subscribe(({ docs }, before) => {
  if (docs.length >= before.docs.length) return;
  for (const id of stepsOf.keys()) if (!docs.some((doc) => doc.id === id)) stepsOf.delete(id);
});

/** Pages that were drawn meanwhile show what the store held then. */
function enterStored({ container, viewer }: ViewerEntry, stored: StoredChange[], side: 'before' | 'after'): void {
  if (stored.length === 0 || !viewer.pdfDocument) return;
  const storage = storageOf(viewer.pdfDocument);
  const outdated = new Set<number>();
  for (const { id, [side]: entry } of stored) {
    // Setting only adds to what is there.
    storage.remove(id);
    if (entry) storage.setValue(id, entry);
    const page = container.querySelector(`${FIELDS}[data-element-id="${CSS.escape(id)}"]`)?.closest('.page');
    if (page instanceof HTMLElement) outdated.add(Number(page.dataset.pageNumber));
  }
  for (const page of outdated) viewer.getPageView(page - 1)?.reset();
  if (outdated.size > 0) viewer.update();
}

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

let isEntering = false;

/** Whether what is being entered comes from a step, not from the person. */
export const isEnteringStep = () => isEntering;

/** False when the document no longer has these fields. */
async function enterStep(
  entry: ViewerEntry,
  { changes, stored }: FieldStep,
  side: 'before' | 'after',
): Promise<boolean> {
  enterStored(entry, stored, side);
  if (changes.length === 0) return true;
  const find = ({ id }: FieldChange) =>
    entry.container.querySelector<Field>(`.page[data-page-number] ${FIELDS}[data-element-id="${CSS.escape(id)}"]`);
  const [{ page }] = changes;
  if (!find(changes[0]) && page <= entry.viewer.pagesCount) {
    entry.viewer.scrollPageIntoView({ pageNumber: page });
    const end = performance.now() + LONGEST_DRAWING;
    while (!find(changes[0]) && performance.now() < end) await new Promise((resolve) => setTimeout(resolve, 50));
  }
  // The option that gets chosen switches the others off.
  const inOrder = changes.toSorted((one, other) => Number(one[side] === true) - Number(other[side] === true));
  const found = inOrder.flatMap((change) => find(change) ?? []);
  if (found.length === 0) return false;
  isEntering = true;
  try {
    const shown = changes.length === 1 ? found[0] : null;
    shown?.focus();
    for (const change of inOrder) {
      const field = find(change);
      if (!field) continue;
      const before = stateOf(field);
      if (isSame(before, change[side])) continue;
      enter(entry, field, change[side]);
      if (field === shown && typeof before === 'string') placeCaret(field as HTMLInputElement, before);
    }
  } finally {
    isEntering = false;
  }
  return true;
}

/** `goesOn`: typing that belongs to the step before it. */
export function addFieldStep(
  documentId: string,
  changes: FieldChange[],
  stored: StoredChange[],
  goesOn: boolean,
): void {
  if (changes.length + stored.length === 0) return;
  const steps = stepsOf.get(documentId) ?? { undo: [], redo: [] };
  stepsOf.set(documentId, steps);
  const last = steps.undo.at(-1);
  steps.redo = [];
  if (goesOn && last?.changes[0]?.id === changes[0].id) last.changes[0].after = changes[0].after;
  else steps.undo.push({ changes, stored, at: Date.now(), drawings: countDrawings(documentId) });
  steps.undo.splice(0, steps.undo.length - MOST_STEPS);
  showSteps(documentId);
}

/** Whether the last thing that was done to the document is an entry in a field. */
export function isFieldStepLast(documentId: string): boolean {
  const step = stepsOf.get(documentId)?.undo.at(-1);
  const documentStep = getDocument(documentId)?.undo.at(-1);
  return !!step && (documentStep?.at ?? 0) <= step.at && countDrawings(documentId) <= step.drawings;
}

/** Whether an entry in a field is the next thing to bring again. */
export function isFieldStepNext(documentId: string): boolean {
  const steps = stepsOf.get(documentId);
  const step = steps?.redo.at(-1);
  const record = getDocument(documentId);
  if (!steps || !step || !record) return false;
  // Another way was taken since.
  if ((record.undo.at(-1)?.at ?? 0) > step.undoneAt!) {
    steps.redo = [];
    showSteps(documentId);
    return false;
  }
  const documentStep = record.redo.at(-1);
  return !documentStep || step.at < documentStep.at;
}

/** False when there was none that the document still has. */
export async function goInFields(documentId: string, from: 'undo' | 'redo'): Promise<boolean> {
  const steps = stepsOf.get(documentId);
  const entry = getViewer(documentId);
  const step = steps?.[from].pop();
  if (!steps || !step || !entry) return false;
  const isEntered = await enterStep(entry, step, from === 'undo' ? 'before' : 'after');
  if (isEntered) steps[from === 'undo' ? 'redo' : 'undo'].push({ ...step, undoneAt: Date.now() });
  showSteps(documentId);
  return isEntered;
}

/** Back to the state before a step, and forward again. */

import { notify, toastStore } from '../../ui/notify.ts';
import { noteUndone } from './closed-drafts.ts';
import { documentStore, getDocument, type OpenDocument, type UndoEntry } from './document-store.ts';
import { runDocumentTask } from './document-task.ts';
import { bytesOfState, drawingSteps, hasDrawings } from './drawing-steps.ts';
import { basedOn } from './earlier-bytes.ts';
import { currentBytes } from './edit-document.ts';
import { installBytes } from './install-bytes.ts';
import { restoredWritten } from './open-drafts.ts';
import { drawnInput, inputWrittenInto, typedSinceStep } from './pending-input.ts';
import { withoutCaches } from './undo-history.ts';

export function canUndo(record: OpenDocument): boolean {
  return record.undo.length > 0 || hasDrawings(record);
}

/** Whoever has drawn something since has left the way forward. */
export function canRedo(record: OpenDocument): boolean {
  return record.redo.length > 0 && !hasDrawings(record);
}

async function step(
  record: OpenDocument,
  from: 'undo' | 'redo',
  to: 'undo' | 'redo',
  later: readonly UndoEntry[] = [],
): Promise<UndoEntry | undefined> {
  const bytes = await currentBytes(record);
  const input = inputWrittenInto(bytes, record) ?? new Map();
  // Fields filled in since the step are no part of it and stay filled in.
  const known = drawnInput(input);
  if (from === 'redo' && known.size > 0) return undefined;
  const typed = typedSinceStep(record, input);
  const drawn = drawingSteps(record, input).map((step) => ({ ...step, typed }));
  const entry = drawn.at(-1) ?? record[from].at(-1);
  if (!entry) return undefined;
  const state = await bytesOfState(entry, record.password);
  const change = (current: OpenDocument) => ({
    ...entry.file,
    typed: entry.typed,
    [from]: basedOn(state, drawn.length > 0 ? [...current[from], ...drawn.slice(0, -1)] : current[from].slice(0, -1)),
    [to]: basedOn(state, [
      ...(drawn.length + later.length > 0 ? later : current[to]),
      {
        ...entry,
        movedAt: Date.now(),
        bytes: withoutCaches(bytes),
        input: undefined,
        typed,
        file: entry.file && { name: current.name, handle: current.handle },
      },
    ]),
  });
  await installBytes(record, state, known, change, from === 'undo' ? typed : undefined);
  noteUndone(record.id, entry.at, from === 'undo');
  return entry;
}

/**
 * From inside a document task. `undone` are states that the editors on the pages have taken back already, the next one
 * last: redo leads there too.
 */
export async function undoStep(record: OpenDocument, undone?: readonly UndoEntry[]): Promise<void> {
  const entry = await step(record, 'undo', 'redo', undone);
  if (entry) notify.info(`Rückgängig: ${entry.label}`);
}

/** From inside a document task. */
export async function redoStep(record: OpenDocument): Promise<void> {
  const entry = await step(record, 'redo', 'undo');
  if (entry) notify.info(`Wiederholt: ${entry.label}`);
}

export async function undoEdit(id: string): Promise<void> {
  await restoredWritten(id);
  await runDocumentTask(id, 'Rückgängig', (record) => undoStep(record));
}

export async function redoEdit(id: string): Promise<void> {
  await restoredWritten(id);
  await runDocumentTask(id, 'Wiederholen', redoStep);
}

/**
 * A notice with a button that takes back the step it tells of. It goes as soon as `stepOf` gives something else than
 * now, so that it never takes back another.
 */
export function notifyWithUndo(
  id: string,
  text: string,
  undo: () => void,
  stepOf: (record: OpenDocument) => unknown,
): void {
  const current = () => {
    const record = getDocument(id);
    return record && stepOf(record);
  };
  const step = current();
  const run = () => {
    if (current() === step) undo();
  };
  const toast = toastStore.getState().push({ tone: 'info', text, action: { label: 'Rückgängig', run } });
  const stopWatching = documentStore.subscribe(() => {
    if (current() === step) return;
    stopWatching();
    toastStore.getState().dismiss(toast);
  });
}

/** For a step that was just installed. */
export const notifyUndoable = (id: string, text: string) =>
  notifyWithUndo(
    id,
    text,
    () => void undoEdit(id),
    (record) => (hasDrawings(record) ? 'drawing' : record.undo.at(-1)),
  );

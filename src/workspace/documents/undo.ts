/** Back to the state before a step, and forward again. */

import { notify } from '../../ui/notify.ts';
import type { OpenDocument, UndoEntry } from './document-store.ts';
import { runDocumentTask } from './document-task.ts';
import { bytesOfState, drawingSteps, hasDrawings } from './drawing-steps.ts';
import { currentBytes } from './edit-document.ts';
import { installBytes } from './install-bytes.ts';
import { drawnInput, inputWrittenInto } from './pending-input.ts';
import { withoutCaches } from './undo-history.ts';

export function canUndo(record: OpenDocument): boolean {
  return record.undo.length > 0 || hasDrawings(record);
}

/** Whoever has drawn something since has left the way forward. */
export function canRedo(record: OpenDocument): boolean {
  return record.redo.length > 0 && !hasDrawings(record);
}

async function step(record: OpenDocument, from: 'undo' | 'redo', to: 'undo' | 'redo'): Promise<UndoEntry | undefined> {
  const bytes = await currentBytes(record);
  const input = inputWrittenInto(bytes, record) ?? new Map();
  // Fields filled in since the step are no part of it and stay filled in.
  const known = drawnInput(input);
  if (from === 'redo' && known.size > 0) return undefined;
  const drawn = drawingSteps(record, input);
  const entry = drawn.at(-1) ?? record[from].at(-1);
  if (!entry) return undefined;
  const state = await bytesOfState(entry, record.password);
  await installBytes(record, state, known, (current) => ({
    ...entry.file,
    [from]: drawn.length > 0 ? [...current[from], ...drawn.slice(0, -1)] : current[from].slice(0, -1),
    [to]: [
      ...(drawn.length > 0 ? [] : current[to]),
      {
        ...entry,
        bytes: withoutCaches(bytes),
        input: undefined,
        file: entry.file && { name: current.name, handle: current.handle },
      },
    ],
  }));
  return entry;
}

export async function undoEdit(id: string): Promise<void> {
  await runDocumentTask(id, 'Rückgängig', async (record) => {
    const entry = await step(record, 'undo', 'redo');
    if (entry) notify.info(`Rückgängig: ${entry.label}`);
  });
}

export async function redoEdit(id: string): Promise<void> {
  await runDocumentTask(id, 'Wiederholen', async (record) => {
    const entry = await step(record, 'redo', 'undo');
    if (entry) notify.info(`Wiederholt: ${entry.label}`);
  });
}

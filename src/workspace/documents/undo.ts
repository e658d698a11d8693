/** Back to the state before a step, and forward again. */

import { notify } from '../../ui/notify.ts';
import type { OpenDocument, UndoEntry } from './document-store.ts';
import { runDocumentTask } from './document-task.ts';
import { currentBytes } from './edit-document.ts';
import { installBytes } from './install-bytes.ts';
import { drawnInput, inputWrittenInto } from './pending-input.ts';
import { withoutCaches } from './undo-history.ts';

async function step(record: OpenDocument, from: 'undo' | 'redo', to: 'undo' | 'redo'): Promise<UndoEntry | undefined> {
  const entry = record[from].at(-1);
  if (!entry) return undefined;
  const bytes = await currentBytes(record);
  // Fields filled in since the step are no part of it and stay filled in; what was drawn since then goes with it.
  const known = drawnInput(inputWrittenInto(bytes, record) ?? new Map());
  await installBytes(record, entry.bytes, known, (current) => ({
    ...entry.file,
    [from]: current[from].slice(0, -1),
    [to]: [
      ...current[to],
      { ...entry, bytes: withoutCaches(bytes), file: entry.file && { name: current.name, handle: current.handle } },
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

/** One labelled task per document at a time. Its failure is shown once, here; closing the document ends it quietly. */

import { errorMessage } from '../../ui/error-message.ts';
import { notify } from '../../ui/notify.ts';
import { documentStore, getDocument, type OpenDocument } from './document-store.ts';

/** The person gave up what was running. No task reports it. */
export class GivenUpError extends Error {
  override name = 'GivenUpError';
  constructor() {
    super('Abgebrochen.');
  }
}

/** The end of each document's queue. These promises never fail. */
export const documentTaskQueue = new Map<string, Promise<unknown>>();

export interface TaskContext {
  /** Aborted when the document is closed. */
  signal: AbortSignal;
  /** Shows how far the task is. Throws once the signal is aborted, which ends the loop that calls it. */
  onProgress: (done: number, total: number) => void;
}

type Task<Result> = (record: OpenDocument, context: TaskContext) => Result | Promise<Result>;

/** Every step draws the window again. */
const PROGRESS_STEPS = 20;

async function runNow<Result>(id: string, label: string, task: Task<Result>, giveUp?: AbortSignal) {
  if (!getDocument(id) || giveUp?.aborted) return undefined;
  const { patch } = documentStore.getState();
  const closed = new AbortController();
  const stopWatching = documentStore.subscribe(() => getDocument(id) || closed.abort());
  const signal = giveUp ? AbortSignal.any([closed.signal, giveUp]) : closed.signal;
  const onProgress = (done: number, total: number) => {
    signal.throwIfAborted();
    const progress = Math.floor((done / total) * PROGRESS_STEPS) / PROGRESS_STEPS;
    if (progress !== getDocument(id)?.progress) patch(id, { progress });
  };
  patch(id, { busy: label });
  try {
    return await task(getDocument(id)!, { signal, onProgress });
  } catch (error) {
    if (signal.aborted || error instanceof GivenUpError) return undefined;
    console.error(error);
    notify.error(`${label} hat nicht geklappt. ${errorMessage(error, '')}`.trim());
    return undefined;
  } finally {
    stopWatching();
    patch(id, { busy: null, progress: undefined });
  }
}

function enqueue<Result>(id: string, step: () => Promise<Result>): Promise<Result> {
  const running = (documentTaskQueue.get(id) ?? Promise.resolve()).then(step);
  const end = running
    .catch(() => {})
    .then(() => {
      if (documentTaskQueue.get(id) === end) documentTaskQueue.delete(id);
    });
  documentTaskQueue.set(id, end);
  return running;
}

const changing = new Set<{ id: string }>();

/** Tasks that wait or run and may change the document or write its file. */
export const countChanges = (id: string) => [...changing].filter((task) => task.id === id).length;

export const isBeingChanged = (id: string) => countChanges(id) > 0;

/** True when another such task waits behind the one that runs. */
export const hasWaitingChanges = (id: string) => countChanges(id) > 1;

/** Gives nothing when the task failed, or the document was closed before it. The record is a snapshot of the task's start. */
export function runDocumentTask<Result>(id: string, label: string, task: Task<Result>): Promise<Result | undefined> {
  const entry = { id };
  changing.add(entry);
  return enqueue(id, () => runNow(id, label, task).finally(() => changing.delete(entry)));
}

/**
 * For work that only reads: an export, a check, a report. The document closes without waiting for it or asking: there
 * is no result then, and the person is told. `giveUp` ends it in the same way.
 */
export function runReadingTask<Result>(
  id: string,
  label: string,
  task: Task<Result>,
  giveUp?: AbortSignal,
): Promise<Result | undefined> {
  const read: Task<Result> = async (record, context) => {
    const result = await Promise.resolve(task(record, context)).catch((error) => {
      const isDropped = !getDocument(id) && !giveUp?.aborted && !(error instanceof GivenUpError);
      if (isDropped) notify.info(`„${label}“ ist abgebrochen, weil ${record.name} geschlossen ist.`);
      throw error;
    });
    context.signal.throwIfAborted();
    return result;
  };
  return enqueue(id, () => runNow(id, label, read, giveUp));
}

/** The running task in words, such as "Teilen (35 %)". */
export function busyText({ busy, progress }: Pick<OpenDocument, 'busy' | 'progress'>): string | null {
  return busy && progress !== undefined ? `${busy} (${Math.round(progress * 100)} %)` : busy;
}

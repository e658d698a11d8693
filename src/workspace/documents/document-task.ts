/** One labelled task per document at a time. Its failure is shown once, here. */

import { notify } from '../../ui/notify.ts';
import { documentStore, getDocument, type OpenDocument } from './document-store.ts';

/** The end of each document's queue. These promises never fail. */
export const documentTaskQueue = new Map<string, Promise<unknown>>();

/** Gives nothing when the document was closed meanwhile or the task failed. The record is a snapshot of the task's start. */
export function runDocumentTask<Result>(
  id: string,
  label: string,
  task: (record: OpenDocument) => Result | Promise<Result>,
): Promise<Result | undefined> {
  const step = async (): Promise<Result | undefined> => {
    const { patch } = documentStore.getState();
    if (!getDocument(id)) return undefined;
    patch(id, { busy: label });
    try {
      return await task(getDocument(id)!);
    } catch (error) {
      console.error(error);
      notify.error(`${label} hat nicht geklappt. ${error instanceof Error ? error.message : ''}`.trim());
      return undefined;
    } finally {
      patch(id, { busy: null });
    }
  };
  const running = (documentTaskQueue.get(id) ?? Promise.resolve()).then(step);
  const end = running
    .catch(() => {})
    .then(() => {
      if (documentTaskQueue.get(id) === end) documentTaskQueue.delete(id);
    });
  documentTaskQueue.set(id, end);
  return running;
}

/** Long work over the pages of an open document: it shows how far it is, and ends when the document is closed. */

import { documentStore, getDocument, type OpenDocument } from '../workspace/documents/document-store.ts';
import { runDocumentTask } from '../workspace/documents/document-task.ts';

/** Also throws once the document is gone. */
export type PageProgress = (done: number, total: number) => void;

export function runPageTask<Result>(
  id: string,
  label: string,
  task: (record: OpenDocument, progress: PageProgress) => Promise<Result>,
): Promise<Result | undefined> {
  const progress: PageProgress = (done, total) => {
    const record = getDocument(id);
    if (!record) throw new Error('Das Dokument wurde geschlossen.');
    // In steps, because every new text draws the window again.
    const busy = `${label} (${Math.floor((done / total) * 20) * 5} %)`;
    if (busy !== record.busy) documentStore.getState().patch(id, { busy });
  };
  return runDocumentTask(id, label, (record) =>
    task(record, progress).catch((error) => {
      if (getDocument(id)) throw error;
      return undefined;
    }),
  );
}

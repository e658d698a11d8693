/**
 * Long reads that go on while the person marks and edits. Each edit puts another engine document in the place of the
 * old one, which is closed soon after: whoever still waits for one of its pages waits forever.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { documentStore, getDocument, type OpenDocument } from '../../../workspace/documents/document-store.ts';
import { currentBytes } from '../../../workspace/documents/edit-document.ts';

interface Readable {
  proxy: PDFDocumentProxy;
  /** With what was typed meanwhile. */
  bytes: Uint8Array;
  record: OpenDocument;
}

type Read<Result> = (readable: Readable, signal: AbortSignal) => Promise<Result>;

/** Undefined when the document was edited before the end. */
async function readShown<Result>(record: OpenDocument, read: Read<Result>, signal: AbortSignal) {
  const edited = new AbortController();
  const isShown = () => getDocument(record.id)?.proxy === record.proxy;
  const untilEdited = new Promise<undefined>((resolve) => {
    edited.signal.addEventListener('abort', () => resolve(undefined));
  });
  const stopWatching = documentStore.subscribe(() => isShown() || edited.abort());
  const reading = async () => {
    const bytes = await currentBytes(record);
    return { result: await read({ proxy: record.proxy, bytes, record }, AbortSignal.any([signal, edited.signal])) };
  };
  try {
    return await Promise.race([reading(), untilEdited]);
  } catch (error) {
    if (isShown() || signal.aborted) throw error;
  } finally {
    stopWatching();
  }
}

/** Begins anew at most once, then with an engine document of its own. Undefined when the document was closed. */
export async function readDespiteEdits<Result>(
  id: string,
  signal: AbortSignal,
  read: Read<Result>,
): Promise<Result | undefined> {
  const shown = getDocument(id);
  const done = shown && (await readShown(shown, read, signal));
  signal.throwIfAborted();
  const record = getDocument(id);
  if (done || !record) return done?.result;
  const bytes = await currentBytes(record);
  const proxy = await openRenderDocument(bytes, { password: record.password });
  try {
    return await read({ proxy, bytes, record }, signal);
  } finally {
    void proxy.loadingTask.destroy();
  }
}

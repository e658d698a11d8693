/** Finds the documents of a file that is opened or written once more. Two documents of one file would save over each other. */

import { bytesEqual } from '../../formats/bytes.ts';
import { notify } from '../../ui/notify.ts';
import { documentStore, type OpenDocument } from '../documents/document-store.ts';
import type { FileHandle } from './file-handle.ts';

async function documentsOf(handle: FileHandle): Promise<OpenDocument[]> {
  const { docs } = documentStore.getState();
  const same = await Promise.all(docs.map((doc) => doc.handle && handle.sameFileAs(doc.handle).catch(() => false)));
  return docs.filter((_, index) => same[index]);
}

/** The file holds something newer than this document, so saving asks for a place. */
const leaveFile = ({ id }: OpenDocument) => documentStore.getState().patch(id, { handle: undefined });

/** Its id; null when the file isn't open, or when it has changed since and so is something new to see. */
export async function findAlreadyOpen(handle: FileHandle, bytes: Uint8Array): Promise<string | null> {
  for (const doc of await documentsOf(handle)) {
    if (doc.dirty) notify.info(`${doc.name} ist schon geöffnet und hat ungespeicherte Änderungen.`);
    if (doc.dirty || bytesEqual(doc.storedFile ?? doc.bytes, bytes)) return doc.id;
    leaveFile(doc);
  }
  return null;
}

/** Call it when the document `id` was written to a file that may be open in another tab as well. */
export async function takeFileOver(handle: FileHandle, id: string): Promise<void> {
  for (const doc of await documentsOf(handle)) if (doc.id !== id) leaveFile(doc);
}

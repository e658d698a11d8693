/** Finds the document of a file that is opened once more. Two documents of one file would save over each other. */

import { bytesEqual } from '../../formats/bytes.ts';
import { notify } from '../../ui/notify.ts';
import { documentStore } from '../documents/document-store.ts';
import type { FileHandle } from './file-handle.ts';

/** Its id; null when the file isn't open, or when it has changed since and so is something new to see. */
export async function findAlreadyOpen(handle: FileHandle, bytes: Uint8Array): Promise<string | null> {
  for (const doc of documentStore.getState().docs) {
    if (!doc.handle || !(await handle.sameFileAs(doc.handle).catch(() => false))) continue;
    if (doc.dirty) notify.info(`${doc.name} ist schon geöffnet und hat ungespeicherte Änderungen.`);
    if (doc.dirty || bytesEqual(doc.storedFile ?? doc.bytes, bytes)) return doc.id;
  }
  return null;
}

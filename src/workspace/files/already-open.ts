/** Finds the documents of a file that is opened or written once more. Two documents of one file would save over each other. */

import { bytesEqual } from '../../formats/bytes.ts';
import { notify } from '../../ui/notify.ts';
import { documentStore, type OpenDocument } from '../documents/document-store.ts';
import type { FileHandle } from './file-handle.ts';

export async function documentsOf(handle: FileHandle): Promise<OpenDocument[]> {
  const { docs } = documentStore.getState();
  const same = await Promise.all(docs.map((doc) => doc.handle && handle.sameFileAs(doc.handle).catch(() => false)));
  return docs.filter((_, index) => same[index]);
}

/** The file holds something newer than this document, so saving asks for a place. */
const leaveFile = ({ id }: OpenDocument) => documentStore.getState().patch(id, { handle: undefined });

/** Its id; null when the file isn't open, or when it has changed since and so is something new to see. */
async function findAlreadyOpen(handle: FileHandle, bytes: Uint8Array): Promise<string | null> {
  for (const doc of await documentsOf(handle)) {
    if (doc.dirty) notify.info(`${doc.name} ist schon geöffnet und hat ungespeicherte Änderungen.`);
    if (doc.dirty || bytesEqual(doc.storedFile ?? doc.bytes, bytes)) return doc.id;
    leaveFile(doc);
    notify.info(
      `${doc.name} wurde inzwischen geändert und öffnet sich in einem neuen Tab. Was du im älteren Tab änderst, kommt nicht mehr in diese Datei.`,
    );
  }
  return null;
}

/** Files that aren't documents yet, with what makes them so. */
const onTheirWay = new Map<FileHandle, Promise<string | null>>();

/** The documents of this file that are still being opened. */
export async function openingsOf(handle: FileHandle): Promise<Promise<string | null>[]> {
  const openings = [...onTheirWay];
  const same = await Promise.all(openings.map(([other]) => handle.sameFileAs(other).catch(() => false)));
  return openings.flatMap(([, opening], index) => (same[index] ? [opening] : []));
}

/** The id of the document that the file is already, or that `open` makes of it. Impatient people ask for a file twice. */
export async function openOnce(
  handle: FileHandle,
  bytes: Uint8Array,
  open: () => Promise<string | null>,
): Promise<string | null> {
  const earlier = openingsOf(handle);
  const openAfter = async () => {
    await Promise.allSettled(await earlier);
    return (await findAlreadyOpen(handle, bytes)) ?? open();
  };
  const opening = openAfter();
  onTheirWay.set(handle, opening);
  try {
    return await opening;
  } finally {
    onTheirWay.delete(handle);
  }
}

/** Call it when the document `id` was written to a file that may be open in another tab as well. */
export async function takeFileOver(handle: FileHandle, id: string): Promise<void> {
  for (const doc of await documentsOf(handle)) if (doc.id !== id) leaveFile(doc);
}

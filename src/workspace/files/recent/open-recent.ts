/** A click on a card of the recent list. */

import { notify } from '../../../ui/notify.ts';
import { documentStore, type OpenDocument } from '../../documents/document-store.ts';
import { takePlaceOfFile } from '../../documents/recovery/take-place-of-file.ts';
import { openOnce } from '../already-open.ts';
import { noteContent } from '../file-changes.ts';
import { type FileHandle, requestAccess } from '../file-handle.ts';
import { readFileBytes } from '../files.ts';
import { fileOf } from '../kept-file.ts';
import { openDocumentBytes, reportUnreadable } from '../open-document.ts';
import { type RecentEntry, readRecentBytes, recentStore } from './recent-store.ts';

/** Milliseconds. The device has a copy, so nobody has to wait longer for a silent server. */
const SERVER_PATIENCE = 8000;

/** The file as it is now, when the person lets the program read it. The click allows asking. */
async function readCurrentFile(handle: FileHandle): Promise<Uint8Array | null> {
  try {
    await requestAccess(handle);
    const tooLate = new Promise<never>((_, fail) => handle.serverFile && setTimeout(fail, SERVER_PATIENCE));
    const file = await Promise.race([handle.readFile(), tooLate]);
    const bytes = await readFileBytes(file);
    noteContent(handle, file, bytes);
    return bytes;
  } catch {
    return null;
  }
}

async function openEntry(entry: RecentEntry): Promise<string | null> {
  const { id, name, unsaved } = entry;
  const handle = fileOf(entry);
  if (handle && !unsaved) {
    const current = await readCurrentFile(handle);
    if (current) return openOnce(handle, current, () => openDocumentBytes(handle.name, current, { handle }));
  }
  const bytes = await readRecentBytes(entry);
  if (!bytes) {
    notify.error(`${name} liegt nicht mehr auf diesem Gerät.`);
    void recentStore.getState().load();
    return null;
  }
  if (unsaved) {
    const reopened = await openDocumentBytes(name, bytes, { handle, dirty: true, recentId: id });
    if (reopened) await takePlaceOfFile(reopened);
    return reopened;
  }
  // A copy that may be older than the file must not be saved over it without asking.
  const opened = await openDocumentBytes(name, bytes);
  if (handle && opened) {
    notify.info(`Die Datei ${name} ließ sich nicht lesen. Hier ist die Kopie, die Parvela behalten hat.`);
  }
  return opened;
}

/** Files in different folders may have one name. */
async function findOpen(entry: RecentEntry): Promise<OpenDocument | undefined> {
  const { docs } = documentStore.getState();
  if (entry.unsaved) return docs.find(({ recentId }) => recentId === entry.id);
  const file = fileOf(entry);
  for (const doc of docs) {
    if (doc.name !== entry.name) continue;
    if (!file || !doc.handle || (await file.sameFileAs(doc.handle).catch(() => true))) return doc;
  }
  return undefined;
}

async function showOrOpen(entry: RecentEntry): Promise<string | null> {
  try {
    const open = await findOpen(entry);
    if (!open) return await openEntry(entry);
    documentStore.getState().activate(open.id);
    return open.id;
  } catch (error) {
    reportUnreadable(entry.name, error);
    return null;
  }
}

const opening = new Map<string, Promise<string | null>>();

/**
 * Shows the document when it is already open, else opens it, once also for a double click. Unsaved work always opens as
 * it was left.
 */
export function openRecentEntry(entry: RecentEntry): Promise<string | null> {
  const running = opening.get(entry.id) ?? showOrOpen(entry).finally(() => opening.delete(entry.id));
  opening.set(entry.id, running);
  return running;
}

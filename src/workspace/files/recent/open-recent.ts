/** A click on a card of the recent list. */

import { notify } from '../../../ui/notify.ts';
import { documentStore } from '../../documents/document-store.ts';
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
    if (current) return openDocumentBytes(handle.name, current, { handle });
  }
  const bytes = await readRecentBytes(entry);
  if (!bytes) {
    notify.error(`${name} liegt nicht mehr auf diesem Gerät.`);
    void recentStore.getState().load();
    return null;
  }
  if (unsaved) return openDocumentBytes(name, bytes, { handle, dirty: true, recentId: id });
  // A copy that may be older than the file must not be saved over it without asking.
  const opened = await openDocumentBytes(name, bytes);
  if (handle && opened) {
    notify.info(`Die Datei ${name} ließ sich nicht lesen. Hier ist die Kopie, die Parvela behalten hat.`);
  }
  return opened;
}

/** Shows the document when it is already open, else opens it. Unsaved work always opens as it was left. */
export async function openRecentEntry(entry: RecentEntry): Promise<string | null> {
  const { docs, activate } = documentStore.getState();
  const open = docs.find((doc) => (entry.unsaved ? doc.recentId === entry.id : doc.name === entry.name));
  if (open) {
    activate(open.id);
    return open.id;
  }
  try {
    return await openEntry(entry);
  } catch (error) {
    reportUnreadable(entry.name, error);
    return null;
  }
}

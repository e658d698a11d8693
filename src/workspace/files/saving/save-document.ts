/** Writes a document to its file, to a place the person picks, or as a download. */

import { notify } from '../../../ui/notify.ts';
import { askConfirm } from '../../../ui/prompt-store.ts';
import { documentStore, type OpenDocument } from '../../documents/document-store.ts';
import { runDocumentTask } from '../../documents/document-task.ts';
import { currentBytes } from '../../documents/edit-document.ts';
import { writeDrafts } from '../../documents/open-drafts.ts';
import { inputKey, inputWrittenInto, pendingInputKey } from '../../documents/pending-input.ts';
import { dropOldRecords, keepBeforeSaving } from '../../documents/recovery/session.ts';
import { versionStore } from '../../documents/versions/version-store.ts';
import { settingsStore } from '../../settings/settings.ts';
import { takeFileOver } from '../already-open.ts';
import { type FileHandle, needsAccess, writeToHandle } from '../file-handle.ts';
import { downloadBytes } from '../files.ts';
import { hasSavePicker, pickSaveHandle } from '../pick-files.ts';
import { recentStore } from '../recent/recent-store.ts';
import { protectForSaving } from './bytes-for-saving.ts';

/**
 * The platform opens its pickers and its question for access only shortly after a click or a key. Preparing a large
 * file can take longer; then the person is asked for another click. False when they decline.
 */
async function renewGesture(name: string): Promise<boolean> {
  if (navigator.userActivation?.isActive !== false) return true;
  const answer = await askConfirm(
    `„${name}“ ist bereit`,
    'Das Vorbereiten hat etwas gedauert. Jetzt kann Parvela das Dokument speichern.',
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'save', label: 'Speichern', variant: 'primary' },
    ],
  );
  return answer === 'save';
}

/** Null when the person cancels; nothing when the bytes have to be downloaded. */
async function findHandle(record: OpenDocument, as: boolean): Promise<FileHandle | null | undefined> {
  const { handle, name } = record;
  if (handle && !as) return !(await needsAccess(handle)) || (await renewGesture(name)) ? handle : null;
  if (!hasSavePicker()) return undefined;
  return (await renewGesture(name)) ? pickSaveHandle(name) : null;
}

/** Keeps the written bytes as a version and in the recent list. Nothing here can undo the save any more. */
async function keepSaved(record: OpenDocument, name: string, written: Uint8Array): Promise<void> {
  const { remember, forget, items } = recentStore.getState();
  if (record.protection) {
    // Older copies would open without the password. A file that came with one has left no versions; those are another's.
    const copies = items.filter((item) => item.id === record.recentId || (!item.unsaved && item.name === record.name));
    await forget(...copies);
    if (!record.openedProtection) await versionStore.getState().forget(name);
    return;
  }
  if (!record.confidential) await keepSavedVersion(name, written);
  if (record.recentId) await forget({ id: record.recentId });
  await remember({ ...record, name }, written);
}

async function keepSavedVersion(name: string, written: Uint8Array): Promise<void> {
  if (!settingsStore.getState().keepVersions) return;
  try {
    await versionStore.getState().keep(name, written);
  } catch (error) {
    console.error(error);
    notify.info('Die Fassung ließ sich auf diesem Gerät nicht aufbewahren; der Speicher des Browsers ist voll.');
  }
}

/**
 * True when the document was written or handed to the downloads, false when the person cancelled, nothing when it
 * failed. With `as` it always asks for a place.
 */
export async function saveDocument(id: string, { as = false } = {}): Promise<boolean | undefined> {
  await writeDrafts(id);
  const saved = await runDocumentTask(id, 'Speichern', async (record) => {
    const current = await currentBytes(record);
    const input = inputKey(inputWrittenInto(current, record) ?? new Map());
    const bytes = await protectForSaving(record, current);
    const handle = bytes && (await findHandle(record, as));
    if (!bytes || handle === null) return null;
    await keepBeforeSaving(record, current);
    const written = !!handle && (await writeToHandle(handle, bytes));
    const name = written ? handle.name : record.name;
    if (!written) downloadBytes(name, bytes);
    documentStore.getState().patch(id, (now) => ({
      ...(written && { handle, name }),
      savedInput: input,
      storedFile: bytes === record.bytes ? undefined : bytes,
      // What was typed or set while the file was being written is not in it.
      dirty: now.protection !== record.protection || pendingInputKey(now.proxy) !== input,
      recentId: undefined,
    }));
    if (written && handle !== record.handle) await takeFileOver(handle, id);
    await dropOldRecords();
    notify.ok(written ? `${name} ist gespeichert.` : `${name} wird heruntergeladen.`);
    return { record: { ...record, ...(written && { handle }) }, name, bytes };
  });
  if (!saved) return saved === null ? false : undefined;
  void keepSaved(saved.record, saved.name, saved.bytes).catch(console.error);
  return true;
}

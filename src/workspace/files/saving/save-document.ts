/** Writes a document to its file, to a place the person picks, or as a download. */

import { plainFileName } from '../../../formats/file-names.ts';
import { errorMessage } from '../../../ui/error-message.ts';
import { notify } from '../../../ui/notify.ts';
import { askConfirm } from '../../../ui/prompt-store.ts';
import { documentStore, getDocument, type OpenDocument } from '../../documents/document-store.ts';
import { GivenUpError, runDocumentTask } from '../../documents/document-task.ts';
import { bytesWhileTyping } from '../../documents/edit-document.ts';
import { hasByteRange } from '../../documents/file-marks.ts';
import { hasDraft } from '../../documents/open-drafts.ts';
import { finishInput, inputKey, inputWrittenInto, pendingInputKey } from '../../documents/pending-input.ts';
import { isEncrypted } from '../../documents/plain-bytes.ts';
import { dropOldRecords, keepBeforeSaving } from '../../documents/recovery/session.ts';
import { waitForServer } from '../../documents/server-wait.ts';
import { versionStore } from '../../documents/versions/version-store.ts';
import { settingsStore } from '../../settings/settings.ts';
import { takeFileOver } from '../already-open.ts';
import { isChangedElsewhere, isMovedAway, noteContent } from '../file-changes.ts';
import { type FileHandle, needsAccess, requestAccess, WriteError, writeToHandle } from '../file-handle.ts';
import { downloadBytes } from '../files.ts';
import { hasSavePicker, pickSaveHandle } from '../pick-files.ts';
import { recentStore } from '../recent/recent-store.ts';
import { bytesForSaving, protectForSaving } from './bytes-for-saving.ts';
import { settleDrafts } from './settle-drafts.ts';
import { isSoonDone } from './store-patience.ts';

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
  const { remember, forget, load } = recentStore.getState();
  if (record.protection) {
    // Another window beside this one may have opened the file since.
    await load();
    // Older copies would open without the password. A file that came with one has left no versions; those are another's.
    const copies = recentStore
      .getState()
      .items.filter((item) => item.id === record.recentId || (!item.unsaved && item.name === record.name));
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

/** What is typed into an open editor gets into the document only when the running task has ended. */
function askAboutWaitingText(task: string): Promise<string | null> {
  return askConfirm(
    'Ohne den getippten Text herunterladen?',
    'Er kommt erst ins Dokument, wenn der Server geantwortet hat.',
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'stop', label: `${task} abbrechen, mit Text`, variant: 'secondary' },
      { key: 'without', label: 'Ohne ihn weiter', variant: 'primary' },
    ],
  );
}

/**
 * Hands the document out as it would be saved. It counts as unsaved all the same: nobody knows whether it arrived. True
 * when it is on its way.
 */
export async function downloadDocument(id: string): Promise<boolean | undefined> {
  const download = async (record: OpenDocument) => {
    const bytes = await bytesForSaving(record);
    if (bytes) await downloadBytes(record.name, bytes);
    return !!bytes;
  };
  const record = getDocument(id);
  // The task that waits for a server changes nothing before it has an answer.
  if (record?.busy && record.serverWait) {
    finishInput(record.proxy, true);
    const answer = hasDraft(id) ? await askAboutWaitingText(record.busy) : 'without';
    if (answer === 'without') return download(record);
    if (answer !== 'stop') return false;
    getDocument(id)?.serverWait?.giveUp();
  }
  return (await settleDrafts(id)) && runDocumentTask(id, 'Herunterladen', download);
}

/** Where to write instead when somebody else has changed the file: the same place, another one, or null for nowhere. */
async function askBeforeReplacing(handle: FileHandle, name: string): Promise<FileHandle | null | undefined> {
  const answer = await askConfirm(
    `„${name}“ wurde inzwischen geändert`,
    'Ein anderes Fenster oder Programm hat die Datei gespeichert, seit sie hier geöffnet ist. Überschreiben ersetzt jene Fassung durch diese.',
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'replace', label: 'Überschreiben', variant: 'secondary' },
      { key: 'as', label: 'Speichern unter …', variant: 'primary' },
    ],
  );
  if (answer === 'replace') return handle;
  return answer === 'as' ? pickSaveHandle(name) : null;
}

/** The handle that was written, null when the person cancels. Fails with a `WriteError`. */
async function writeFile(
  handle: FileHandle,
  record: OpenDocument,
  bytes: Uint8Array,
  signal?: AbortSignal,
): Promise<FileHandle | null> {
  await requestAccess(handle);
  const isOwn = handle === record.handle;
  const target = isOwn && (await isChangedElsewhere(handle)) ? await askBeforeReplacing(handle, record.name) : handle;
  if (target === null) return null;
  if (!target) throw new WriteError('Hier lässt sich kein anderer Ort wählen.');
  const isAnew = isOwn && target === handle && (await isMovedAway(handle));
  await writeToHandle(target, bytes, signal);
  // Under its new name or in its new folder, the file lacks what was saved now.
  if (isAnew) {
    notify.lasting(
      `${handle.name} lag nicht mehr an seinem Ort und ist dort neu angelegt. Wurde die Datei umbenannt oder verschoben, gibt es sie jetzt zweimal, und nur die neue enthält deine Änderungen.`,
    );
  }
  await target.look?.().then(
    (file) => noteContent(target, file, bytes),
    () => {},
  );
  return target;
}

/** Beside the document's own file, which doesn't get the changes: the document stays unsaved. */
async function downloadCopy(id: string): Promise<boolean | undefined> {
  const isHandedOut = await downloadDocument(id);
  const name = getDocument(id)?.name;
  if (isHandedOut && name) notify.info(`${name} wird heruntergeladen. Die ursprüngliche Datei ist unverändert.`);
  return isHandedOut;
}

/** The document stays unsaved until one of the other ways has worked. */
async function offerOtherWay(id: string, reason: string): Promise<boolean | undefined> {
  const record = getDocument(id);
  if (!record) return undefined;
  const answer = await askConfirm(
    `„${record.name}“ ist nicht gespeichert`,
    `${reason} Deine Änderungen sind noch da: Speichere sie an einem anderen Ort oder lade das Dokument herunter.`,
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'download', label: 'Herunterladen', variant: hasSavePicker() ? 'secondary' : 'primary' },
      ...(hasSavePicker() ? [{ key: 'as', label: 'Speichern unter …', variant: 'primary' } as const] : []),
    ],
  );
  if (answer === 'as') return saveDocument(id, { as: true });
  if (answer === 'download') await downloadCopy(id);
  return false;
}

/** When the device doesn't answer, the file is all that is left to hold the work. */
async function keepCopyFirst(record: OpenDocument, bytes: Uint8Array): Promise<void> {
  const keeping = keepBeforeSaving(record, bytes);
  // The file may have been written by then.
  if (!(await isSoonDone(keeping))) void keeping.then(dropOldRecords);
}

interface ReadyToSave {
  record: OpenDocument;
  bytes: Uint8Array;
  /** Key of the typed input that is in them. */
  input: string;
  /** Nothing when they have to be downloaded. */
  place: FileHandle | undefined;
}

/** What was saved, null when the person cancels, or why the file couldn't be written. */
async function save({ record, bytes, input, place }: ReadyToSave, signal?: AbortSignal) {
  const { id } = record;
  const { patch } = documentStore.getState();
  let handle: FileHandle | null | undefined;
  try {
    handle = place && (await writeFile(place, record, bytes, signal));
  } catch (error) {
    if (!(error instanceof WriteError) || signal?.aborted) throw error;
    console.error(error);
    // Its file may be gone, and then nothing else holds the document.
    patch(id, { dirty: true });
    return error;
  }
  if (handle === null) return null;
  const name = handle ? plainFileName(handle.name) : record.name;
  if (!handle) await downloadBytes(name, bytes);
  patch(id, (now) => ({
    ...(handle && { handle, name }),
    ...(name !== now.name && { formerNames: [...(now.formerNames ?? []), now.name] }),
    recentId: undefined,
    // What was changed, typed or set while the file was being written is not in it.
    ...(now.version === record.version && {
      savedInput: input,
      storedFile: bytes === record.bytes ? undefined : bytes,
      dirty: now.protection !== record.protection || pendingInputKey(now.proxy) !== input,
    }),
  }));
  if (handle && handle !== record.handle) await takeFileOver(handle, id);
  await isSoonDone(dropOldRecords());
  notify.ok(handle ? `${name} ist gespeichert.` : `${name} wird heruntergeladen.`);
  return { record: { ...record, ...(handle && { handle }) }, name, bytes };
}

/** The end of what is being sent for each document. These promises never fail. */
const sending = new Map<string, Promise<unknown>>();

/**
 * Outside the document's queue: work on it goes on, whether the server answers or not. An older state that is still on
 * its way is given up.
 */
function saveOnServer(ready: ReadyToSave): ReturnType<typeof save> {
  const { id, name } = ready.record;
  const older = sending.get(id);
  if (older) getDocument(id)?.serverWait?.giveUp();
  const sent = Promise.resolve(older).then(async () => {
    try {
      return await waitForServer(id, `${name} wird auf dem Server gespeichert`, (signal) => save(ready, signal));
    } catch (error) {
      if (sending.get(id) !== sent) return null;
      if (error instanceof GivenUpError) notify.info(`${name} ist nicht gespeichert.`);
      else notify.error(`Speichern hat nicht geklappt. ${errorMessage(error, '')}`.trim());
      return null;
    } finally {
      if (sending.get(id) === sent) sending.delete(id);
    }
  });
  sending.set(id, sent);
  return sent;
}

/**
 * True when the document was written or handed to the downloads, false when the person cancelled or the file couldn't
 * be written, nothing when it failed. With `as` it always asks for a place.
 */
export async function saveDocument(id: string, { as = false } = {}): Promise<boolean | undefined> {
  // Without a picker, only files on a server are written. Their colleagues would wait for what lies in the downloads.
  if (as && !hasSavePicker() && getDocument(id)?.handle) return downloadCopy(id);
  if (!(await settleDrafts(id))) return false;
  const done = await runDocumentTask(id, 'Speichern', async (record) => {
    const current = await bytesWhileTyping(record);
    const input = inputKey(inputWrittenInto(current, record) ?? new Map());
    const bytes = await protectForSaving(record, current);
    const place = bytes && (await findHandle(record, as));
    if (!bytes || place === null) return null;
    await keepCopyFirst(record, current);
    const ready = { record, bytes, input, place };
    return place?.serverFile ? { ready } : save(ready);
  });
  const saved = done && 'ready' in done ? await saveOnServer(done.ready) : done;
  if (saved instanceof WriteError) return offerOtherWay(id, saved.message);
  if (!saved) return saved === null ? false : undefined;
  // A signed file keeps its own encryption.
  const { record, bytes } = saved;
  const isStillLocked = record.protection ? hasByteRange(bytes) : await isEncrypted(bytes);
  if (record.restricted && record.protection === record.openedProtection && !isStillLocked) {
    documentStore.getState().patch(id, { restricted: undefined });
    // The file may have had a second password, for those it was sent to.
    const password = record.password && ' Sie öffnet sich nur noch mit dem Kennwort, das du eingegeben hast.';
    notify.info(
      `${saved.name} war gegen Änderungen gesperrt. Für die gespeicherte Datei gilt das nicht mehr.${password ?? ''}`,
    );
  }
  void keepSaved(saved.record, saved.name, saved.bytes).catch(console.error);
  return true;
}

/** At start: brings unsaved documents back, and from then on keeps what changes. */

import { readStoredJson, writeStoredJson } from '../../../formats/stored-json.ts';
import { notify } from '../../../ui/notify.ts';
import { offerDownload } from '../../files/files.ts';
import { fileOf } from '../../files/kept-file.ts';
import { openDocumentBytes } from '../../files/open-document.ts';
import { whileShown } from '../../files/opening-store.ts';
import { recentStore } from '../../files/recent/recent-store.ts';
import { settingsStore } from '../../settings/settings.ts';
import { onTextLeaving } from '../closed-drafts.ts';
import {
  onStoreLoss,
  SESSION_PREFIX,
  storeDelete,
  storeGet,
  storeKeys,
  storeUpdate,
  WHOLE_PREFIX,
} from '../device-store.ts';
import { documentStore, getDocument, makeDocumentId, type OpenDocument } from '../document-store.ts';
import { isStorageCleared } from '../lasting-storage.ts';
import { hasDraft, onDraftChange } from '../open-drafts.ts';
import { hasFormInput } from '../pending-input.ts';
import { holdDocument } from './hold-document.ts';
import { dropKeptBytes, readKeptBytes } from './kept-bytes.ts';
import {
  DRAFT_PREFIX,
  isOnDevice,
  type KeptDraft,
  keepAhead,
  keepAnew,
  keepDraft,
  keepVersion,
  markAsKept,
  reopenDraft,
  type SessionRecord,
  saveSession,
  saveSessionNow,
  scheduleSessionSave,
  whenIdle,
} from './session.ts';
import { takePlaceOfFile } from './take-place-of-file.ts';

/** Only the first input into a clean document changes the store, so later input is looked for. */
const INPUT_POLL = 1000;

/** An older form kept all documents in one list. */
async function splitOldList(): Promise<void> {
  await storeUpdate<SessionRecord[]>('session', (records = []) => ({
    value: undefined,
    put: Object.fromEntries(records.map((record) => [SESSION_PREFIX + makeDocumentId(), record])),
  }));
}

/** A page that is being reloaded, or a window just closed, may hold its documents for a moment longer. */
const CLOSING_TIME = 2000;

function offerAsFile(id: string, name: string, bytes: Uint8Array): void {
  notify.error(`${name} ließ sich nicht wiederherstellen.`, {
    label: 'Als Datei sichern',
    run: async () => {
      if (!(await offerDownload(name, bytes))) return offerAsFile(id, name, bytes);
      // Nobody knows whether it arrives.
      notify.lasting(`${name} wird heruntergeladen. Prüfe, ob die Datei angekommen ist.`, {
        label: 'Sicherheitskopie löschen',
        run: () => void dropKeptBytes(id),
      });
    },
  });
}

/** True when the document is open again. Its record stays on the device until it is saved or closed. */
async function restoreDocument(id: string, behind: () => boolean): Promise<boolean> {
  const record = await storeGet<SessionRecord>(SESSION_PREFIX + id);
  if (!record) return false;
  const { name, recentId } = record;
  const draft = await storeGet<KeptDraft>(DRAFT_PREFIX + id);
  const fields = draft?.fields;
  const bytes = await readKeptBytes(id, record);
  try {
    const options = { id, handle: fileOf(record), recentId, dirty: true, fields, behind };
    if (!(await openDocumentBytes(name, bytes, options))) return false;
    markAsKept(getDocument(id)!, !fields?.length);
    if (draft) reopenDraft(id, draft);
    return true;
  } catch (error) {
    console.error(error);
    offerAsFile(id, name, bytes);
    return false;
  }
}

const RESTORING = 'Ungespeicherte Änderungen werden zurückgeholt';

/** Tells whether the person has pressed or scrolled anything since: nobody asks for these documents just now. */
function watchForWork(): () => boolean {
  let isAtWork = false;
  const note = () => {
    isAtWork = true;
  };
  for (const type of ['keydown', 'pointerdown', 'wheel'])
    window.addEventListener(type, note, { capture: true, once: true, passive: true });
  return () => isAtWork;
}

/** Id of the document that was last in front in any window. */
const FRONT_KEY = 'parvela.front';

/** Gives those that are open again, in their order. */
async function restoreEach(ids: readonly string[], held: readonly Promise<boolean>[]): Promise<string[]> {
  const restored: string[] = [];
  const isAtWork = watchForWork();
  const front = readStoredJson(FRONT_KEY);
  // Whoever has opened something meanwhile, types into what is already back, or had it in front before, goes on there.
  const behind = () => {
    const { docs } = documentStore.getState();
    return docs.some(({ id }) => isAtWork() || id === front || !ids.includes(id));
  };
  for (const [index, id] of ids.entries()) {
    try {
      if ((await held[index]) && (await restoreDocument(id, behind))) restored.push(id);
    } catch (error) {
      // The device doesn't give this one out. The others come back, and it stays for the next start.
      console.error(error);
      notify.error('Ein Dokument mit ungespeicherten Änderungen ließ sich auf diesem Gerät nicht lesen.');
    }
  }
  return restored;
}

async function restoreDocuments(): Promise<void> {
  await splitOldList();
  const ids = (await storeKeys(SESSION_PREFIX)).map((key) => key.slice(SESSION_PREFIX.length));
  const held = ids.map((id) => holdDocument(id, CLOSING_TIME));
  const restoring = restoreEach(ids, held);
  // What another window has open doesn't come.
  const isAny = await Promise.any(held.map(async (each) => (await each) || Promise.reject())).catch(() => false);
  // Large ones take seconds each, and whoever sees only some of them takes the others for lost.
  const restored = await (isAny ? whileShown(RESTORING, () => restoring) : restoring);
  for (const id of restored) await takePlaceOfFile(id);
  const count = restored.length;
  if (count === 1) notify.info('Deine ungespeicherten Änderungen sind wieder da.');
  else if (count > 1) notify.info(`${count} Dokumente mit ungespeicherten Änderungen sind wieder da.`);
}

/** While a tool draws its pictures, no moment is idle. Milliseconds. */
const AHEAD_LIMIT = 200;

/** Milliseconds between two writes of what is being typed. */
const DRAFT_PAUSE = 300;

function watchDrafts(): void {
  const timers = new Map<string, ReturnType<typeof setTimeout>>();
  // A draft that ended has to go.
  const keep = (id: string) => void keepDraft(id).catch(console.error).then(scheduleSessionSave);
  onDraftChange((id) => {
    if (timers.has(id)) return;
    const isFirst = !isOnDevice(id);
    // A form field, or an editor that has only opened.
    if (isFirst && !hasDraft(id)) return keep(id);
    const keepNow = () => {
      timers.delete(id);
      keep(id);
    };
    timers.set(id, setTimeout(keepNow, DRAFT_PAUSE));
    // The document itself takes longest.
    if (isFirst) keep(id);
  });
  onTextLeaving(keep);
}

/** Drafts and files whose document has no record left. One that is open in another window may not have one yet. */
async function dropLeftovers(): Promise<void> {
  const documents = new Set(await storeKeys(SESSION_PREFIX));
  for (const key of [...(await storeKeys(DRAFT_PREFIX)), ...(await storeKeys(WHOLE_PREFIX))]) {
    const id = key.slice(key.indexOf(':') + 1);
    if (!documents.has(SESSION_PREFIX + id) && !getDocument(id) && (await holdDocument(id))) await storeDelete(key);
  }
}

const KEPT_FIELDS = ['id', 'name', 'version', 'dirty', 'password', 'protection'] as const;

function sameForSession(docs: readonly OpenDocument[], before: readonly OpenDocument[]): boolean {
  return (
    docs.length === before.length &&
    docs.every((doc, i) => KEPT_FIELDS.every((field) => doc[field] === before[i][field]))
  );
}

function watchDocuments(): void {
  const follow = (docs: readonly OpenDocument[], before: readonly OpenDocument[]) => {
    if (sameForSession(docs, before)) return;
    for (const record of docs) {
      if (before.some(({ id }) => id === record.id)) continue;
      void holdDocument(record.id);
      // Saving adds the others, with the bytes that were written.
      if (record.dirty) continue;
      // The page in view is drawn first.
      const drawing = new Promise<void>((resolve) => whenIdle(resolve));
      recentStore.getState().remember(record, record.bytes, drawing).catch(console.error);
    }
    for (const { id, version } of before) {
      // Once its step knows that it is done, or a crash would bring that in twice.
      if (getDocument(id)?.version !== version) setTimeout(() => keepVersion(id).catch(console.error));
    }
    scheduleSessionSave();
  };
  // On a slow line somebody opens a file before this part of the program has arrived.
  follow(documentStore.getState().docs, []);
  documentStore.subscribe(({ docs, active }, { docs: before, active: last }) => {
    follow(docs, before);
    if (active !== last) writeStoredJson(FRONT_KEY, active ?? undefined);
    // Whoever opens a tool mostly changes something.
    for (const record of docs) {
      if (record.tool && !before.find(({ id }) => id === record.id)?.tool)
        whenIdle(() => void keepAhead(record), AHEAD_LIMIT);
    }
  });
  settingsStore.subscribe(({ keepLocal }, before) => {
    if (keepLocal !== before.keepLocal) scheduleSessionSave();
  });
  onStoreLoss(keepAnew);
  setInterval(() => {
    if (documentStore.getState().docs.some(hasFormInput)) scheduleSessionSave();
  }, INPUT_POLL);
  window.addEventListener('pagehide', () => void saveSession(true));
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') saveSessionNow();
    // Another window may have changed the list.
    else void recentStore.getState().load();
  });
}

export async function restoreSession(): Promise<void> {
  // Before there is something to lose.
  void isStorageCleared();
  watchDocuments();
  watchDrafts();
  await recentStore.getState().load();
  try {
    await restoreDocuments();
    await dropLeftovers();
  } catch (error) {
    // The device's store can't be read; the records stay for the next start.
    console.error(error);
  }
}

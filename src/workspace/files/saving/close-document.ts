/** Closes a document after asking what to do with changes that aren't saved. */

import { notify } from '../../../ui/notify.ts';
import { askConfirm, type ConfirmChoice } from '../../../ui/prompt-store.ts';
import { storeDelete } from '../../documents/device-store.ts';
import {
  documentStore,
  getDocument,
  isConfidential,
  makeDocumentId,
  type OpenDocument,
} from '../../documents/document-store.ts';
import { documentTaskQueue, isBeingChanged } from '../../documents/document-task.ts';
import { currentBytes } from '../../documents/edit-document.ts';
import { CLEARING_NOTE, isStorageCleared } from '../../documents/lasting-storage.ts';
import { hasDraft } from '../../documents/open-drafts.ts';
import { changeKey, finishInput, hasUnsavedInput } from '../../documents/pending-input.ts';
import { dropOldRecords } from '../../documents/recovery/session.ts';
import { recentStore } from '../recent/recent-store.ts';
import { saveDocument } from './save-document.ts';
import { settleDrafts } from './settle-drafts.ts';
import { isSoonDone } from './store-patience.ts';

/** Views still draw from the engine document for a moment. */
const ENGINE_DOCUMENT_STAYS = 1000;

/** How long a closing document waits for a running task before it counts as changed. */
const TASK_PATIENCE = 1000;

async function askAboutChanges(record: OpenDocument): Promise<string | null> {
  const canWait = !isConfidential(record);
  const note = canWait && (await isStorageCleared()) ? ` ${CLEARING_NOTE}` : '';
  const middle: ConfirmChoice = canWait
    ? { key: 'later', label: 'Später weitermachen', variant: 'secondary' }
    : { key: 'cancel', label: 'Abbrechen', variant: 'secondary' };
  return askConfirm(
    `Änderungen an „${record.name}“ speichern?`,
    canWait
      ? `Später weitermachen behält sie auf diesem Gerät: Das Dokument steht dann unter „Zuletzt geöffnet“, so wie du es verlassen hast.${note}`
      : 'Ohne Speichern gehen deine Änderungen verloren.',
    [
      { key: 'discard', label: 'Verwerfen', variant: 'ghost' },
      middle,
      { key: 'save', label: 'Speichern', variant: 'primary' },
    ],
  );
}

/**
 * Puts the unsaved state into the recent list, with everything entered until the device has stored it. False when the
 * device can't keep it; the document then has to stay open.
 */
export async function keepForLater(id: string): Promise<boolean> {
  // Not the entry that it came from: another window may have it open, and answers for its own state.
  const entry = makeDocumentId();
  let kept = '';
  for (let record = getDocument(id); record && kept !== changeKey(record); record = getDocument(id)) {
    kept = changeKey(record);
    try {
      // Asked before the write, which would else come through at any time, beside a document that has gone on.
      if (!(await isSoonDone(storeDelete(entry)))) throw new Error('The store of the device does not answer.');
      await recentStore.getState().keepUnsaved(entry, record, await currentBytes(record));
      documentStore.getState().patch(id, { recentId: entry });
    } catch (error) {
      console.error(error);
      notify.error(
        `„${record.name}“ ließ sich auf diesem Gerät nicht aufbewahren und bleibt deshalb offen. Speichere es als Datei.`,
        { label: 'Speichern', run: () => void saveDocument(id) },
      );
      return false;
    }
  }
  // Else the browser may delete it when the disk gets full. Some ask the person, so not before it matters.
  void navigator.storage?.persist().catch(console.error);
  return true;
}

export function removeDocument({ id, proxy }: OpenDocument): void {
  documentStore.getState().remove(id);
  // At once: discarded changes must not come back at the next start.
  void dropOldRecords();
  setTimeout(() => void proxy.loadingTask.destroy(), ENGINE_DOCUMENT_STAYS);
}

/** Also what is being typed, and edits that wait for their turn. */
const hasChanges = (record: OpenDocument) =>
  record.dirty || isBeingChanged(record.id) || hasUnsavedInput(record) || hasDraft(record.id);

const closing = new Map<string, Promise<void>>();

/** Documents whose closing was asked for again, while a signature or a server was awaited. */
const givenUp = new Set<string>();

async function closeAfterAsking(id: string): Promise<void> {
  if (!(await settleDrafts(id, true))) return;
  const patience = new Promise((resolve) => setTimeout(resolve, TASK_PATIENCE));
  if (isBeingChanged(id)) await Promise.race([documentTaskQueue.get(id), patience]);
  const record = getDocument(id);
  if (!record) return;
  finishInput(record.proxy, true);
  if (hasChanges(record)) {
    const answer = await askAboutChanges(record);
    if (answer === null || answer === 'cancel') return;
    if (answer === 'save') {
      if (isBeingChanged(id)) await documentTaskQueue.get(id);
      if (givenUp.has(id)) return;
      if (!(await saveDocument(id))) return;
      // Something was entered while the file was being written.
      const saved = getDocument(id);
      if (saved && hasChanges(saved)) return closeAfterAsking(id);
    }
    if (answer === 'later') {
      if (isBeingChanged(id)) await documentTaskQueue.get(id);
      if (!(await keepForLater(id))) return;
    }
    if (answer === 'discard' && record.recentId)
      await isSoonDone(recentStore.getState().forget({ id: record.recentId }));
  }
  const last = getDocument(id);
  if (last) removeDocument(last);
}

/** Asked again while the document is being saved to a server or signed by one, it gives that up and asks anew. */
export async function closeDocument(id: string): Promise<void> {
  const running = closing.get(id);
  if (running) {
    const wait = getDocument(id)?.serverWait;
    if (!wait) return;
    givenUp.add(id);
    wait.giveUp();
    await running.catch(() => {});
    givenUp.delete(id);
    return closeDocument(id);
  }
  const closed = closeAfterAsking(id).finally(() => closing.delete(id));
  closing.set(id, closed);
  await closed;
}

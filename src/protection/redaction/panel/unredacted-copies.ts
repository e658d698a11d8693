/** The device keeps copies of what was opened and saved, by its name. Who has redacted a document is offered to delete them. */

import { listWithMore } from '../../../formats/list-text.ts';
import { notify, toastStore } from '../../../ui/notify.ts';
import { documentStore, getDocument, type OpenDocument } from '../../../workspace/documents/document-store.ts';
import { replaceSessionRecord } from '../../../workspace/documents/recovery/session.ts';
import { listVersions, versionStore } from '../../../workspace/documents/versions/version-store.ts';
import { recentStore } from '../../../workspace/files/recent/recent-store.ts';

async function recentCopies(names: readonly string[]) {
  await recentStore.getState().load();
  return recentStore.getState().items.filter(({ name, unsaved }) => names.includes(name) && !unsaved);
}

/** Also those made since the offer, as by opening the original again. */
async function forgetCopies(names: readonly string[]): Promise<void> {
  try {
    await Promise.all([
      ...names.map((name) => versionStore.getState().forget(name)),
      recentStore.getState().forget(...(await recentCopies(names))),
    ]);
    notify.ok('Die Kopien sind gelöscht. Die Datei selbst bleibt, wo sie ist.');
  } catch {
    notify.error('Die Kopien ließen sich nicht löschen.');
  }
}

const namesOf = ({ name, formerNames = [] }: OpenDocument) => [...new Set([name, ...formerNames])];

/** The offer that may still show: one for each of many files would cover the page. */
let offered: { id: number; names: readonly string[] } = { id: 0, names: [] };

const openNames = () => (toastStore.getState().toasts.some(({ id }) => id === offered.id) ? offered.names : []);

/** The original stays where it is. Its copies on this device are easily forgotten, so the person is told of them. */
async function offerFor(redacted: readonly string[]): Promise<void> {
  const names = [...new Set([...openNames(), ...redacted])];
  const [recent] = await Promise.all([recentCopies(names), ...names.map((name) => versionStore.getState().load(name))]);
  const { byName } = versionStore.getState();
  const kept = names.filter(
    (name) => recent.some((copy) => copy.name === name) || listVersions(byName, name).length > 0,
  );
  if (kept.length === 0) return;
  toastStore.getState().dismiss(offered.id);
  const id = notify.lasting(
    `Parvela bewahrt noch ungeschwärzte Kopien von ${listWithMore(kept.map((name) => `„${name}“`))} auf.`,
    {
      label: 'Kopien löschen',
      run: () => void forgetCopies(names),
    },
  );
  offered = { id, names };
}

/** `record` is the document as it was before it was redacted. */
export const offerToForgetCopies = (record: OpenDocument): Promise<void> => offerFor(namesOf(record));

/**
 * Whoever takes the redaction back may save the document as it was, and then redact it again by redoing the step. Call
 * it right after the step, which is then the last one.
 */
export function offerAgainWhenRedone({ id }: OpenDocument): void {
  const stepOf = (record?: OpenDocument) => record?.undo.at(-1)?.at;
  const redacting = stepOf(getDocument(id));
  let undone: OpenDocument | undefined;
  const stopWatching = documentStore.subscribe(() => {
    const record = getDocument(id);
    if (!record) return stopWatching();
    if (record.redo.some(({ at }) => at === redacting)) undone = record;
    else if (undone && stepOf(record) === redacting) {
      void offerFor(namesOf(undone));
      undone = undefined;
      // The copy kept against a crash still holds what was there meanwhile.
      void replaceSessionRecord(id);
    }
  });
}

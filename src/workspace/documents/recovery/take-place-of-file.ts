/**
 * People start the program by opening the file that they worked on last. Its unsaved work then comes back in its place:
 * beside it, they would go on in the old state and take their work for lost.
 */

import { documentsOf, openingsOf } from '../../files/already-open.ts';
import { isChangedElsewhere } from '../../files/file-changes.ts';
import { removeDocument } from '../../files/saving/close-document.ts';
import { documentStore, getDocument, type OpenDocument } from '../document-store.ts';
import { hasDraft, openFinding } from '../open-drafts.ts';
import { hasUnsavedInput } from '../pending-input.ts';

const isUntouched = (record: OpenDocument) =>
  !record.dirty &&
  !record.busy &&
  record.version === 0 &&
  !hasUnsavedInput(record) &&
  !hasDraft(record.id) &&
  // Such as text that was recognised for minutes.
  !openFinding(record.id);

export async function takePlaceOfFile(id: string): Promise<void> {
  const handle = getDocument(id)?.handle;
  // What somebody else has written since is worth seeing beside it.
  if (!handle || (await isChangedElsewhere(handle))) return;
  await Promise.allSettled(await openingsOf(handle));
  const { active, activate, patch } = documentStore.getState();
  for (const other of await documentsOf(handle)) {
    if (other.id === id || !isUntouched(other)) continue;
    const { tool, toolsOpen, panel } = other;
    patch(id, { tool, toolsOpen, panel });
    if (active === other.id) activate(id);
    removeDocument(other);
  }
}

/**
 * The device keeps no copy of a protected document. With a mouse, the browser asks before it closes a page with unsaved
 * changes; a phone closes it unasked while another app is in front. So there the person is told to save first.
 */

import { toastStore } from '../../../ui/notify.ts';
import { settingsStore } from '../../settings/settings.ts';
import { documentStore, getDocument, isConfidential } from '../document-store.ts';
import { hasDraft, onDraftChange } from '../open-drafts.ts';

/** Document id to its notice. Once is enough for each document. */
const notices = new Map<string, number>();

function tellUnkeptChanges(): void {
  const { push, dismiss } = toastStore.getState();
  for (const [id, notice] of notices) {
    if (!getDocument(id)?.dirty && !hasDraft(id)) dismiss(notice);
  }
  // Whoever has switched the copies off knows that there are none.
  if (!settingsStore.getState().keepLocal) return;
  for (const record of documentStore.getState().docs) {
    const { id, name, dirty } = record;
    if (notices.has(id) || !isConfidential(record) || !(dirty || hasDraft(id))) continue;
    const text = `Zum Schutz von „${name}“ bewahrt dieses Gerät keine Kopie deiner Änderungen auf. Speichere, bevor du die App wechselst.`;
    notices.set(id, push({ tone: 'info', text, lasting: true }));
  }
}

export function watchUnkeptChanges(): void {
  documentStore.subscribe(tellUnkeptChanges);
  onDraftChange(tellUnkeptChanges);
  tellUnkeptChanges();
}

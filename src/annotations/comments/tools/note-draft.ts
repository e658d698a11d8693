/** The note that is being written, and its place on the page. */

import type { PlacePick } from '../../../viewer/placing/placement-mode.ts';
import { keepWhileWriting } from '../../../workspace/documents/closed-drafts.ts';
import { documentStore } from '../../../workspace/documents/document-store.ts';
import { noteDraftsIn, registerDraftEditor } from '../../../workspace/documents/open-drafts.ts';
import { createToolState } from '../../../workspace/documents/tool-state.ts';
import { placeNote } from './comment-placement.ts';

const NAME = 'note';

interface NoteDraft {
  place: PlacePick;
  text: string;
}

export const noteDraftStore = createToolState<NoteDraft>('comment');

export const dropNoteDraft = (documentId: string) => noteDraftStore.setState({ [documentId]: undefined });

async function writeNote(documentId: string, draft: NoteDraft): Promise<void> {
  const writing = placeNote(documentId, draft.place, draft.text.trim());
  // The draft has already left the store when saving, so it is handed over here together with the
  // running write.
  void keepWhileWriting(documentId, { name: NAME, record: draft }, writing);
  // A failed note comes back only if no other has been started meanwhile, as it would overwrite
  // the newer text.
  if (!(await writing) && !noteDraftStore.getState()[documentId]) noteDraftStore.setState({ [documentId]: draft });
}

/** The note closes at once, and opens again when it couldn't be written. */
export async function saveNoteDraft(documentId: string): Promise<void> {
  const draft = noteDraftStore.getState()[documentId];
  // Emptied before anything is awaited, so that a second call during the write finds no draft and
  // doesn't place the note twice.
  dropNoteDraft(documentId);
  if (draft?.text.trim()) await writeNote(documentId, draft);
}

/**
 * A draft of nothing but blanks counts as none: it is neither reported as being typed nor kept.
 */
const typedNote = (documentId: string) => {
  const draft = noteDraftStore.getState()[documentId];
  return draft?.text.trim() ? draft : undefined;
};

noteDraftsIn(noteDraftStore);

registerDraftEditor({
  name: NAME,
  record: typedNote,
  reopen: (documentId, draft) => {
    documentStore.getState().patch(documentId, { tool: 'comment' });
    noteDraftStore.setState({ [documentId]: draft as NoteDraft });
  },
  // Takes the draft from its argument and not from the store, so it works without the note being
  // open.
  writeClosed: (documentId, draft) => writeNote(documentId, draft as NoteDraft),
  isTyping: (documentId) => typedNote(documentId) !== undefined,
  write: saveNoteDraft,
  discard: dropNoteDraft,
});

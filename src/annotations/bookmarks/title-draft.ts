/** A bookmark's title while it is being typed. After a crash the bookmark gets it, as when one leaves the field. */

import { noteDraftsIn, registerDraftEditor, restoredWritten } from '../../workspace/documents/open-drafts.ts';
import { createToolState } from '../../workspace/documents/tool-state.ts';
import { editBookmark } from './bookmark-commands.ts';
import type { OutlinePath } from './outline-edits.ts';

interface TitleDraft {
  path: OutlinePath;
  /** The title that the document has. */
  shown: string;
  typed: string;
}

const titleDraftStore = createToolState<TitleDraft>();

export function draftTitle(documentId: string, draft?: TitleDraft): void {
  titleDraftStore.setState({ [documentId]: draft });
}

const write = (documentId: string, { path, shown, typed }: TitleDraft) =>
  editBookmark(documentId, 'Lesezeichen umbenennen', { title: shown }, path, { kind: 'rename', title: typed });

noteDraftsIn(titleDraftStore);

registerDraftEditor({
  name: 'bookmarkTitle',
  record: (documentId) => titleDraftStore.getState()[documentId],
  reopen: async (documentId, draft) => {
    // The bookmark itself may be among what is being written again.
    await restoredWritten(documentId);
    await write(documentId, draft as TitleDraft);
  },
  isTyping: (documentId) => titleDraftStore.getState()[documentId] !== undefined,
  // A field that is still there has written it by now.
  write: async (documentId) => {
    const draft = titleDraftStore.getState()[documentId];
    draftTitle(documentId);
    return draft && write(documentId, draft);
  },
  discard: draftTitle,
});

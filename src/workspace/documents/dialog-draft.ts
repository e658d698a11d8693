/**
 * What is typed into a tool's dialog about a document. Only the dialog's own button takes it into the document; after a
 * crash the dialog opens again with it.
 */

import type { Store } from '../../ui/create-store.ts';
import type { ToolId } from '../tools/tool-id.ts';
import { documentStore } from './document-store.ts';
import { noteDraftsIn, registerDraftEditor } from './open-drafts.ts';
import { createToolState } from './tool-state.ts';

/**
 * A store by document id, for the dialog to live in. `Draft` has to be a plain record, and the file that calls this stands
 * under `name` among the `draftEditors` of its folder's contributions.
 */
export function createDialogDraft<Draft>(
  name: string,
  tool: ToolId,
  /** What the person has written there. */
  textOf: (draft: Draft) => string,
): Store<Record<string, Draft | undefined>> {
  const store = createToolState<Draft>(tool);
  const typed = (documentId: string) => {
    const draft = store.getState()[documentId];
    return draft && textOf(draft).trim() ? draft : undefined;
  };
  noteDraftsIn(store);
  registerDraftEditor({
    name,
    record: typed,
    reopen: (documentId, draft) => {
      documentStore.getState().patch(documentId, { tool });
      store.setState({ [documentId]: draft as Draft });
    },
    isTyping: (documentId) => typed(documentId) !== undefined,
    write: async () => {},
    discard: (documentId) => store.setState({ [documentId]: undefined }),
  });
  return store;
}

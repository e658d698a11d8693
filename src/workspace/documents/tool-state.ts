/** What a tool holds of one document. It outlasts a change of tab, and ends with the document. */

import { createStore } from '../../ui/create-store.ts';
import type { ToolId } from '../tools/tool-id.ts';
import { documentStore, getDocument } from './document-store.ts';

/** A store by document id; call it once, when the tool's code loads. With `tool` it ends when that tool is closed too. */
export function createToolState<Value>(tool?: ToolId) {
  const store = createStore<Record<string, Value | undefined>>(() => ({}));
  documentStore.subscribe(() => {
    for (const [documentId, value] of Object.entries(store.getState())) {
      const doc = getDocument(documentId);
      if (value && (!doc || (tool && doc.tool !== tool))) store.setState({ [documentId]: undefined });
    }
  });
  return store;
}

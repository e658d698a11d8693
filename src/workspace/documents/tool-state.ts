/** What a tool's panel holds of one document. It outlasts a change of tab, and ends when the tool or the document is closed. */

import { createStore } from '../../ui/create-store.ts';
import type { ToolId } from '../tools/tool-id.ts';
import { documentStore, getDocument } from './document-store.ts';

/** A store by document id; call it once, when the tool's code loads. */
export function createToolState<Value>(tool: ToolId) {
  const store = createStore<Record<string, Value | undefined>>(() => ({}));
  documentStore.subscribe(() => {
    for (const [documentId, value] of Object.entries(store.getState())) {
      if (value && getDocument(documentId)?.tool !== tool) store.setState({ [documentId]: undefined });
    }
  });
  return store;
}

/** What is typed into the properties and not yet confirmed. It outlasts a change of tab, and saving takes it along. */

import { editDocument } from '../../documents/edit-document.ts';
import { registerDraftEditor } from '../../documents/open-drafts.ts';
import { createToolState } from '../../documents/tool-state.ts';
import { type DocumentProperties, writeProperties } from './document-facts.ts';

/** Closing the panel is the way to say no. */
export const propertyDraftStore = createToolState<DocumentProperties>('properties');

export function setPropertyDraft(documentId: string, values: DocumentProperties | undefined): void {
  propertyDraftStore.setState({ [documentId]: values });
}

export async function saveProperties(documentId: string, values: DocumentProperties): Promise<boolean> {
  const draft = propertyDraftStore.getState()[documentId];
  const saved = await editDocument(documentId, 'Eigenschaften', (pdf) => writeProperties(pdf, values));
  // What was typed meanwhile stays.
  if (saved && propertyDraftStore.getState()[documentId] === draft) setPropertyDraft(documentId, undefined);
  return !!saved;
}

registerDraftEditor({
  isTyping: (documentId) => !!propertyDraftStore.getState()[documentId],
  write: async (documentId) => {
    const draft = propertyDraftStore.getState()[documentId];
    return draft && saveProperties(documentId, draft);
  },
});

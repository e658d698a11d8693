/** What is typed into the properties and not yet confirmed. It outlasts a change of tab, and saving takes it along. */

import { documentStore, getDocument } from '../../documents/document-store.ts';
import { editDocument } from '../../documents/edit-document.ts';
import { noteDraftsIn, registerDraftEditor } from '../../documents/open-drafts.ts';
import { createToolState } from '../../documents/tool-state.ts';
import { type DocumentProperties, writeProperties } from './document-facts.ts';

interface PropertyDraft {
  values: DocumentProperties;
  /** The document's version that holds the values already. Until it is read, the form goes on showing the draft. */
  writtenAs?: number;
}

/** Closing the panel is the way to say no. */
export const propertyDraftStore = createToolState<PropertyDraft>('properties');

const isWaiting = (draft: PropertyDraft | undefined) => !!draft && draft.writtenAs === undefined;

const isSame = (a: DocumentProperties, b: DocumentProperties) =>
  (Object.keys(a) as (keyof DocumentProperties)[]).every((field) => a[field] === b[field]);

/** `held` is what the document holds, where that is known: typing that comes back to it leaves nothing to write. */
export function draftProperties(documentId: string, values: DocumentProperties, held?: DocumentProperties): void {
  propertyDraftStore.setState({ [documentId]: held && isSame(values, held) ? undefined : { values } });
}

/** What the form shows. `read` was last read from the document; `isOutdated` while its newer version is being read. */
export function shownProperties(
  draft: PropertyDraft | undefined,
  version: number,
  read: DocumentProperties,
  isOutdated: boolean,
): DocumentProperties {
  return draft && (isWaiting(draft) || (isOutdated && draft.writtenAs === version)) ? draft.values : read;
}

export async function saveProperties(documentId: string, values: DocumentProperties): Promise<boolean> {
  const draft = propertyDraftStore.getState()[documentId];
  const saved = await editDocument(documentId, 'Eigenschaften', (pdf) => writeProperties(pdf, values));
  // What was typed meanwhile stays.
  if (saved && propertyDraftStore.getState()[documentId] === draft) {
    propertyDraftStore.setState({ [documentId]: { values, writtenAs: getDocument(documentId)?.version } });
  }
  return !!saved;
}

noteDraftsIn(propertyDraftStore);

registerDraftEditor({
  name: 'properties',
  record: (documentId) => {
    const draft = propertyDraftStore.getState()[documentId];
    return draft && isWaiting(draft) && draft.values;
  },
  reopen: (documentId, values) => {
    documentStore.getState().patch(documentId, { tool: 'properties' });
    draftProperties(documentId, values as DocumentProperties);
  },
  isTyping: (documentId) => isWaiting(propertyDraftStore.getState()[documentId]),
  write: async (documentId) => {
    const draft = propertyDraftStore.getState()[documentId];
    return draft && isWaiting(draft) && saveProperties(documentId, draft.values);
  },
  discard: (documentId) => propertyDraftStore.setState({ [documentId]: undefined }),
});

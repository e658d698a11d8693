/** Whether a document's pages can be worked on, and what the open edit tool does there. */

import { documentStore } from '../workspace/documents/document-store.ts';
import { type EditToolValues, editToolStore } from './edit-tool-store.ts';

/** False for dynamic XFA forms: nobody sees the pages beneath them. */
export function useEditablePages(documentId: string): boolean {
  return documentStore(({ docs }) => docs.find(({ id }) => id === documentId)?.proxy.isPureXfa === false);
}

/** Null while there is nothing to edit. */
export function useEditMode(documentId: string): EditToolValues['mode'] | null {
  const isOpen = documentStore(({ docs }) => docs.find(({ id }) => id === documentId)?.tool === 'edit');
  const isEditable = useEditablePages(documentId);
  const mode = editToolStore((state) => state.mode);
  return isOpen && isEditable ? mode : null;
}

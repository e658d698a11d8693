/** The field that has just been drawn, and what is typed about it. */

import { createDialogDraft } from '../../../workspace/documents/dialog-draft.ts';
import type { FieldAction } from '../button-actions.ts';
import type { NewField } from '../create-field.ts';

/**
 * One draft serves every kind of field. Texts that a kind has no input for stay empty, and
 * `entries` holds a list for a dropdown but a single value for an option.
 */
export interface NewFieldDraft extends Pick<NewField, 'kind' | 'page' | 'rect'> {
  texts: { label: string; name: string; entries: string; target: string };
  required: boolean;
  actionKind: FieldAction['kind'];
}

/**
 * Empty as long as nothing is typed. A ticked box or a chosen action doesn't count.
 */
export const typedAboutField = ({ texts }: NewFieldDraft) => Object.values(texts).join('');

export const newFieldStore = createDialogDraft('newField', 'forms', typedAboutField);

/**
 * Replaces a draft the document may still have, with its texts.
 */
export function startNewField(documentId: string, place: Pick<NewField, 'kind' | 'page' | 'rect'>): void {
  const texts = { label: '', name: '', entries: '', target: '' };
  newFieldStore.setState({ [documentId]: { ...place, texts, required: false, actionKind: 'url' } });
}

export const dropNewField = (documentId: string) => newFieldStore.setState({ [documentId]: undefined });

/**
 * A document that is only locked against changes opens without a password. What is made from it has no such lock, and
 * pages that go into another document have its protection or none.
 */

import { askConfirm } from '../ui/prompt-store.ts';
import {
  documentStore,
  getDocument,
  isConfidential,
  losesRestrictions,
  type OpenDocument,
} from '../workspace/documents/document-store.ts';

export const LOST_RESTRICTIONS = 'Das Dokument ist gegen Änderungen gesperrt. Für die neuen Dateien gilt das nicht.';

/** For tools without a dialog of their own. True when nothing is lost or the person agrees. */
export async function confirmLostRestrictions(documentId: string): Promise<boolean> {
  const record = getDocument(documentId);
  if (!record || !losesRestrictions(record)) return true;
  const answer = await askConfirm(
    'Ohne Sperre weiter?',
    `„${record.name}“ ist gegen Änderungen gesperrt. Für die neue Datei gilt das nicht.`,
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'continue', label: 'Ohne Sperre weiter', variant: 'primary' },
    ],
  );
  return answer === 'continue';
}

/** Of a document whose pages go into others. */
export interface PageOrigin {
  id: string;
  name: string;
  isProtected: boolean;
  isConfidential: boolean;
  isLocked: boolean;
}

export const originOf = (record: OpenDocument): PageOrigin => ({
  id: record.id,
  name: record.name,
  isProtected: !!record.protection,
  isConfidential: isConfidential(record),
  isLocked: losesRestrictions(record),
});

export function lockNote(names: readonly string[]): string {
  const verb = names.length === 1 ? 'ist' : 'sind';
  return names.length > 0
    ? `${names.join(', ')} ${verb} gegen Änderungen gesperrt. Für die eingefügten Seiten gilt das nicht.`
    : '';
}

/** Called when the pages are in. Gives the sentence on what protected them before, or an empty one. */
export function receivePages(documentId: string, { id, name, ...origin }: PageOrigin): string {
  const target = getDocument(documentId);
  if (!target || id === documentId || target.protection) return '';
  if (origin.isConfidential && !isConfidential(target))
    documentStore.getState().patch(documentId, { confidential: true });
  if (origin.isProtected)
    return `${name} ist geschützt, ${target.name} nicht: Die eingefügten Seiten werden unverschlüsselt gespeichert.`;
  return origin.isLocked ? lockNote([name]) : '';
}

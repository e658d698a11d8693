/** A document that is only locked against changes opens without a password. What is made from it has no such lock. */

import { askConfirm } from '../ui/prompt-store.ts';
import { getDocument, losesRestrictions } from '../workspace/documents/document-store.ts';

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

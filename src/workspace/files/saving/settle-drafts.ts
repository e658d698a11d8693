/** Before a document is saved or closed: what stands beside it and isn't in it yet is written, or the person decides. */

import { askConfirm } from '../../../ui/prompt-store.ts';
import { getDocument } from '../../documents/document-store.ts';
import { discardDrafts, openFinding, writeDrafts } from '../../documents/open-drafts.ts';

/** What the person has said no to: saving doesn't ask about it again, only leaving the document does. */
const declined = new WeakSet<object>();

/** False when the person wants to go back to the document. */
type Question = (id: string) => Promise<boolean>;

const questions = new Set<Question>();

/** For what is prepared in a panel and would be missing in the file, such as a password that isn't set yet. */
export function askBeforeSaving(question: Question): void {
  questions.add(question);
}

/** Writes what is being typed. False when that fails and the person wants to go back to it. */
export async function settleTyping(id: string, leaving = false): Promise<boolean> {
  const isWritten = await writeDrafts(id, !leaving);
  const record = getDocument(id);
  if (!record || isWritten) return true;
  const answer = await askConfirm(
    leaving ? 'Getippten Text verwerfen?' : 'Ohne den getippten Text weiter?',
    `Er ließ sich nicht in „${record.name}“ schreiben und steht noch in seinem Feld.`,
    [
      { key: 'back', label: 'Zurück zum Text', variant: 'secondary' },
      leaving
        ? { key: 'leave', label: 'Verwerfen', variant: 'danger' }
        : { key: 'leave', label: 'Ohne ihn weiter', variant: 'primary' },
    ],
  );
  if (answer !== 'leave') return false;
  if (leaving) discardDrafts(id);
  return true;
}

/** False when the person wants to go back to the document. `leaving` gives up what is not taken. */
export async function settleDrafts(id: string, leaving = false): Promise<boolean> {
  const finding = openFinding(id);
  const found = finding?.found(id);
  if (finding && found && (leaving || !declined.has(found))) {
    const answer = await askConfirm(finding.title, finding.text, [
      { key: 'leave', label: leaving ? 'Verwerfen' : 'Ohne ihn weiter', variant: 'ghost' },
      { key: 'cancel', label: 'Abbrechen', variant: 'secondary' },
      { key: 'take', label: 'Übernehmen', variant: 'primary' },
    ]);
    if (answer !== 'leave' && answer !== 'take') return false;
    if (answer === 'take' && !(await finding.take(id))) return false;
    if (answer === 'leave') declined.add(found);
  }
  if (!leaving) for (const question of questions) if (!(await question(id))) return false;
  return settleTyping(id, leaving);
}

/**
 * What is typed into the protection panel and not yet set. Somebody who types a password and then saves expects a locked
 * file, so saving asks about it, also after the panel was closed.
 */

import { notify } from '../../../ui/notify.ts';
import { askConfirm } from '../../../ui/prompt-store.ts';
import { documentStore } from '../../../workspace/documents/document-store.ts';
import { createToolState } from '../../../workspace/documents/tool-state.ts';
import { askBeforeSaving } from '../../../workspace/files/saving/settle-drafts.ts';
import { choiceError, FIRST_CHOICE, type PasswordChoice, protectionOf } from './password-choice.ts';
import { setProtection } from './protection-commands.ts';

export const passwordChoiceStore = createToolState<PasswordChoice>();

/** Documents whose panel is open, also while another document is shown. */
const openPanelStore = createToolState<true>('protect');

/** The fields start empty each time the panel is opened, but a look at another document leaves them as they are. */
export function showChoice(documentId: string): void {
  if (openPanelStore.getState()[documentId]) return;
  openPanelStore.setState({ [documentId]: true });
  passwordChoiceStore.setState({ [documentId]: undefined });
}

const choiceFor = (documentId: string) => passwordChoiceStore.getState()[documentId] ?? FIRST_CHOICE;

export function changeChoice(documentId: string, changes: Partial<PasswordChoice>): void {
  passwordChoiceStore.setState({ [documentId]: { ...choiceFor(documentId), ...changes } });
}

export const holdsPassword = (choice: PasswordChoice = FIRST_CHOICE) =>
  !!((choice.toOpen && choice.password) || (choice.restricted && choice.ownerPassword));

/** Gives what is wrong with the choice, and then sets nothing. */
export function protectAsChosen(documentId: string): string | undefined {
  const choice = choiceFor(documentId);
  const wrong = choiceError(choice);
  if (wrong) return wrong;
  setProtection(
    documentId,
    protectionOf(choice),
    'Schutz gesetzt. Beim Speichern wird das Dokument mit AES-256 verschlüsselt.',
  );
  changeChoice(documentId, { password: '', repeated: '', ownerPassword: '' });
}

/** Choices whose password the person doesn't want after all. */
const declined = new WeakSet<PasswordChoice>();

askBeforeSaving(async (documentId) => {
  const choice = choiceFor(documentId);
  if (!holdsPassword(choice) || declined.has(choice)) return true;
  const answer = await askConfirm(
    'Mit dem Kennwort schützen?',
    'Du hast ein Kennwort eingegeben, aber es gilt noch nicht. So wird die Datei ohne dieses Kennwort gespeichert.',
    [
      { key: 'without', label: 'Ohne es speichern', variant: 'ghost' },
      { key: 'cancel', label: 'Abbrechen', variant: 'secondary' },
      { key: 'protect', label: 'Schützen', variant: 'primary' },
    ],
  );
  if (answer === 'without') declined.add(choice);
  if (answer !== 'protect') return answer === 'without';
  const wrong = protectAsChosen(documentId);
  if (wrong) {
    notify.error(wrong);
    // Where it can be put right.
    documentStore.getState().patch(documentId, { tool: 'protect' });
    openPanelStore.setState({ [documentId]: true });
  }
  return !wrong;
});

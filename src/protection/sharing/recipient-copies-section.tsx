/** Copies that each carry their recipient's name. */

import { ONLY_FIELDS } from '../../pdf/xfa/hidden-pages.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { TextAreaField } from '../../ui/controls/text-area.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { notify } from '../../ui/notify.ts';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { createToolState } from '../../workspace/documents/tool-state.ts';
import { downloadBytes } from '../../workspace/files/files.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { holdsPassword, passwordChoiceStore } from '../encryption/panel/typed-password.ts';
import { CopyWarnings } from './copy-warnings.tsx';
import { readRecipients, recipientFile } from './recipient-files.ts';

/**
 * Besides naming the task, this text is compared with `doc.busy` to disable the button while the
 * copies are being made, so both places have to use the same string.
 */
const TASK = 'Ausfertigungen erstellen';

function downloadCopies(documentId: string, recipients: readonly string[], template: string) {
  return runReadingTask(documentId, TASK, async (record, { signal, onProgress }) => {
    // Checked before any work begins, since the name of the recipient would be stamped on pages
    // that nobody sees in such a form.
    if (record.proxy.isPureXfa) throw new Error(ONLY_FIELDS);
    // The spread hands on the record's name and password, while `bytes` is replaced by the result
    // of `currentBytes`.
    const file = await recipientFile(
      { ...record, bytes: await currentBytes(record) },
      recipients,
      template,
      onProgress,
    );
    // `recipientFile` isn't given the signal, so a cancel during the work takes effect here: the
    // copies are finished, but nothing is downloaded.
    signal.throwIfAborted();
    // `file.type` is absent for a single PDF and is `ZIP_TYPE` for several copies.
    await downloadBytes(file.name, file.bytes, file.type);
    notify.ok(
      recipients.length === 1 ? 'Eine Ausfertigung erstellt.' : `${recipients.length} Ausfertigungen erstellt.`,
    );
  });
}

const FIRST_COPIES = { text: '', template: 'Vertraulich · {empfänger} · {datum}' };

/** The recipients may stand in another document, which takes the panel's place meanwhile. */
const copiesStore = createToolState<typeof FIRST_COPIES>();

export function RecipientCopiesSection({ doc }: DocumentProps) {
  // Each document has an entry of its own under its id. Until something is typed there is none,
  // and the shared defaults show.
  const copies = copiesStore((all) => all[doc.id]) ?? FIRST_COPIES;
  const { text, template } = copies;
  // Spreading `copies` matters on the first change: typing a recipient also stores the default
  // template, which would otherwise be missing from the new entry.
  const change = (changes: Partial<typeof FIRST_COPIES>) =>
    copiesStore.setState({ [doc.id]: { ...copies, ...changes } });
  // The store keeps the text as typed, with its spaces and blank lines, and the list is derived on
  // each render. "A", an empty line and " A " give one recipient, so the number on the button is
  // the number of copies.
  const recipients = readRecipients(text);
  // The fields for a password stand right above, and nothing says that they mean the document alone.
  const expectsLock = passwordChoiceStore((choices) => holdsPassword(choices[doc.id])) || !!doc.protection;
  return (
    <PanelSection title="Ausfertigungen je Empfänger">
      <Hint>Jede Kopie trägt den Namen ihres Empfängers als Wasserzeichen und in den Eigenschaften.</Hint>
      <TextAreaField
        label="Empfänger, einer pro Zeile"
        rows={4}
        placeholder={'Kanzlei Berger\nDr. Anna Wolf'}
        value={text}
        onChange={({ target }) => change({ text: target.value })}
      />
      <TextField
        label="Text"
        hint="{empfänger} und {datum} werden ersetzt."
        value={template}
        onChange={({ target }) => change({ template: target.value })}
      />
      {recipients.length > 0 && <CopyWarnings doc={doc} />}
      {recipients.length > 0 && expectsLock && <Note tone="warn">Die Ausfertigungen sind nicht verschlüsselt.</Note>}
      <Button
        size="sm"
        disabled={recipients.length === 0 || !template.trim() || doc.busy === TASK}
        onClick={() => downloadCopies(doc.id, recipients, template)}
      >
        {recipients.length > 1 ? `${recipients.length} Ausfertigungen erstellen` : 'Ausfertigung erstellen'}
      </Button>
    </PanelSection>
  );
}

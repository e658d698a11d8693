/** Asks who is to review a document, and until when. */

import { useState } from 'react';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { TextAreaField } from '../../ui/controls/text-area.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { currentAuthor } from '../../workspace/settings/settings.ts';
import { startReview } from './review-commands.ts';
import { splitNames } from './review-round.ts';

const NO_NAME = 'Trag zuerst deinen Namen in den Einstellungen ein: Er steht als Absender der Prüfung im Dokument.';

/**
 * Collects the fields as plain text and hands them to startReview, which turns the day into a
 * deadline. Problems the user can mend are shown here, while the dialog is still open.
 */
export function StartReviewDialog({ documentId, onClose }: { documentId: string; onClose: () => void }) {
  const [people, setPeople] = useState('');
  const [day, setDay] = useState('');
  const [note, setNote] = useState('');
  // Said before anything is typed, as it would be gone after the way to the settings.
  const [error, setError] = useState(() => (currentAuthor() ? '' : NO_NAME));

  const start = () => {
    // Entries of blanks or separators alone are dropped, so " , ;" counts as nobody. Repeated
    // names pass here and are merged in startReviewRound.
    const names = splitNames(people);
    if (names.length === 0) return setError('Bitte mindestens eine Person nennen.');
    // Asked again on submitting, as the name is read from the settings and not from the first
    // message.
    if (!currentAuthor()) return setError(NO_NAME);
    // The dialog closes before the document is edited; the values are already held by this call,
    // and the outcome is told by startReview. An empty day means no deadline.
    onClose();
    void startReview(documentId, names, day, note);
  };

  return (
    <FormDialog
      width="sm"
      title="Prüfung starten"
      description="Die Teilnehmenden kommentieren je eine Kopie und schicken sie zurück; ihre Kommentare kommen hier zusammen."
      submitLabel="Starten"
      error={error}
      onSubmit={start}
      onClose={onClose}
    >
      <TextAreaField
        label="Teilnehmende"
        hint="Ein Name je Zeile, so wie die Personen in Parvela heißen: Danach ordnet Parvela die Rückläufer zu."
        rows={4}
        value={people}
        onChange={({ target }) => setPeople(target.value)}
      />
      <TextField
        label="Frist"
        type="date"
        min="1900-01-01"
        max="9999-12-31"
        value={day}
        onChange={({ target }) => setDay(target.value)}
      />
      <TextField
        label="Hinweis"
        placeholder="Bitte vor allem § 3 ansehen…"
        hint="Erscheint bei allen, die das Prüfexemplar öffnen."
        value={note}
        onChange={({ target }) => setNote(target.value)}
      />
    </FormDialog>
  );
}

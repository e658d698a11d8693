/** The dialog "Meine Daten". */

import { useState } from 'react';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { PROFILE_FIELDS, profileStore } from './profile-store.ts';

/**
 * Saving calls onSaved and not onClose, so whoever shows the dialog has to take it away in both
 * cases.
 */
export interface ProfileDialogProps {
  onClose: () => void;
  onSaved: () => void;
}

export function ProfileDialog({ onClose, onSaved }: ProfileDialogProps) {
  // A draft of the stored data. Typing replaces the draft with a changed copy and leaves the store
  // alone, so closing without saving drops the changes.
  const [values, setValues] = useState(() => profileStore.getState().profile);
  const save = () => {
    // The store has to be written first: the callback may read the profile from it at once, as the
    // search for proposals does.
    profileStore.getState().save(values);
    onSaved();
  };
  return (
    <FormDialog
      title="Meine Daten"
      description="Zum Ausfüllen von Formularen. Sie bleiben in diesem Browser auf diesem Gerät und kommen nur in ein Dokument, wenn du es bestätigst."
      submitLabel="Speichern"
      onSubmit={save}
      onClose={onClose}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        {PROFILE_FIELDS.map(({ key, label, placeholder }) => (
          <TextField
            key={key}
            label={label}
            placeholder={placeholder}
            autoComplete="off"
            value={values[key] ?? ''}
            onChange={({ target }) => setValues({ ...values, [key]: target.value })}
          />
        ))}
      </div>
    </FormDialog>
  );
}

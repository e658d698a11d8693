/** The account of whoever is signed in: its name, signing out, deleting it. */

import { type FormEvent, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { DialogActions } from '../../ui/controls/dialog.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { notify } from '../../ui/notify.ts';
import type { AccountUser } from './account-api.ts';
import { accountMessage } from './account-error.ts';
import { accountStore } from './account-store.ts';

/**
 * Lets the signed-in user change the name, sign out or delete the account, each through the
 * account store. Renaming and deleting run inside `attempt`, which puts a failure into the one
 * error line they share. Deleting takes two steps: a button first opens a form that asks for the
 * password, and only its submission starts the removal. The dialog closes after a removal that
 * worked, but at once when signing out.
 */
interface DeletionFormProps {
  onSubmit: (password: string) => void;
  onCancel: () => void;
}

/**
 * Keeps the password in its own state, so cancelling, which unmounts the form, also discards what
 * was typed.
 */
function DeletionForm({ onSubmit, onCancel }: DeletionFormProps) {
  const [password, setPassword] = useState('');
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit(password);
  };
  return (
    <form onSubmit={submit} className="flex flex-col gap-4 rounded-panel border border-line p-4">
      <p className="text-label">
        Konto löschen? Konto und gespeicherte Einstellungen werden gelöscht; deine Dokumente betrifft das nicht.
      </p>
      <TextField
        label="Passwort zur Bestätigung"
        type="password"
        autoComplete="current-password"
        autoFocus
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
      <div className="flex flex-wrap justify-end gap-2">
        <Button variant="ghost" onClick={onCancel}>
          Abbrechen
        </Button>
        <Button type="submit" variant="danger" disabled={password === ''}>
          Endgültig löschen
        </Button>
      </div>
    </form>
  );
}

export function AccountPanel({ user }: { user: AccountUser }) {
  // Only the starting value. The save button compares the trimmed text with `user.name`, so "Anna
  // " counts as unchanged for "Anna", and blanks alone can't be saved.
  const [name, setName] = useState(user.name);
  const [deleting, setDeleting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const { close } = dialogStore.getState();
  // Removes the previous error before each try and catches what the work throws, so callers can
  // drop the promise without an unhandled rejection.
  const attempt = async (work: () => Promise<void>) => {
    setError(null);
    try {
      await work();
    } catch (failure) {
      setError(accountMessage(failure));
    }
  };

  const rename = (event: FormEvent) => {
    event.preventDefault();
    void attempt(async () => {
      // When this fails, the notice below is skipped and the typed name stays in the field for
      // another try.
      await accountStore.getState().rename(name.trim());
      notify.ok('Name gespeichert.');
    });
  };
  const remove = (password: string) =>
    void attempt(async () => {
      await accountStore.getState().remove(password);
      // Reached only when the removal succeeded. After a wrong password, for example, the dialog
      // and the deletion form stay open with the error below.
      close();
    });
  const signOut = () => {
    // Not awaited, so the dialog doesn't stay open for a slow answer.
    void accountStore.getState().signOut();
    close();
  };

  return (
    <div className="flex flex-col gap-4">
      <p className="text-label break-words">
        Angemeldet als <strong className="font-semibold">{user.email}</strong>. Name und Einstellungen gelten auf jedem
        Gerät, auf dem du dich anmeldest; Dokumente bleiben auf dem Gerät.
      </p>
      <form onSubmit={rename} className="flex items-end gap-2">
        <TextField
          label="Name"
          autoComplete="name"
          styleClass="flex-1"
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
        <Button type="submit" disabled={name.trim() === '' || name.trim() === user.name}>
          Speichern
        </Button>
      </form>
      {deleting && <DeletionForm onSubmit={remove} onCancel={() => setDeleting(false)} />}
      <ErrorLine>{error}</ErrorLine>
      <DialogActions>
        {!deleting && (
          <Button variant="ghost" styleClass="mr-auto -ml-3 px-3! text-danger!" onClick={() => setDeleting(true)}>
            Konto löschen …
          </Button>
        )}
        <Button variant="primary" onClick={signOut}>
          Abmelden
        </Button>
      </DialogActions>
    </div>
  );
}

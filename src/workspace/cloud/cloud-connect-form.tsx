/** Address and app password of a server, tried out before they are taken over. */

import { type FormEvent, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { DialogActions } from '../../ui/controls/dialog.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { connectionProblem, EXAMPLE_ADDRESS } from './cloud-address.ts';
import { cloudMessage } from './cloud-error.ts';
import { cloudStore } from './cloud-store.ts';
import { type CloudConnection, cloudClient } from './webdav-client.ts';

/** Without it a password could only be stored in the clear, so nothing is remembered. */
const CAN_REMEMBER = !!globalThis.crypto?.subtle;

/**
 * Holds the typed login in its own state until the server has answered. Success needs no step
 * here: the store's new connection makes `CloudDialog` show the browser in this form's place.
 */
export function CloudConnectForm() {
  const [typed, setTyped] = useState<CloudConnection>({ url: '', user: '', password: '' });
  const [remember, setRemember] = useState(CAN_REMEMBER);
  const [connecting, setConnecting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // Ties one text field to its key in `typed`: `field('url')` gives the name "cloud-url" and a
  // handler that replaces that key alone. It builds on the latest state, so the other two keep
  // what was typed.
  const field = (name: keyof CloudConnection) => ({
    name: `cloud-${name}`,
    value: typed[name],
    onChange: (event: { target: { value: string } }) =>
      setTyped((fields) => ({ ...fields, [name]: event.target.value })),
  });

  const connect = async (event: FormEvent) => {
    event.preventDefault();
    if (connecting) return;
    // Blanks around the address and the user name are cut, but the password is taken exactly as
    // typed, since a blank may belong to it.
    const connection = { url: typed.url.trim(), user: typed.user.trim(), password: typed.password };
    const problem = connectionProblem(connection);
    // Without a problem this sets null, which also clears the message of the attempt before.
    setError(problem);
    if (problem) return;
    setConnecting(true);
    try {
      // Listing the root is the trial. It must come before the store's `connect`: when it throws,
      // nothing is taken over or remembered.
      await cloudClient(connection).list('/');
      await cloudStore.getState().connect(connection, remember);
    } catch (failure) {
      setError(cloudMessage(failure, 'Die Verbindung hat nicht geklappt.'));
      // Needed after a failure alone, to free the button for another try.
      setConnecting(false);
    }
  };

  return (
    <form onSubmit={connect} noValidate className="flex flex-col gap-4">
      <TextField
        {...field('url')}
        label="Adresse"
        type="url"
        autoComplete="url"
        placeholder={EXAMPLE_ADDRESS}
        hint="Die Adresse deiner Nextcloud, oder die eines WebDAV-Ordners."
      />
      <TextField
        {...field('user')}
        label="Benutzername"
        autoComplete="username"
        autoCapitalize="none"
        spellCheck={false}
      />
      <TextField
        {...field('password')}
        label="App-Passwort"
        type="password"
        autoComplete="current-password"
        hint="In Nextcloud unter Einstellungen → Sicherheit → „Neues App-Passwort erstellen“. Nicht das Passwort des Kontos."
      />
      {CAN_REMEMBER && (
        <Checkbox
          checked={remember}
          onChange={setRemember}
          hint="Die Zugangsdaten bleiben in diesem Browser auf diesem Gerät, bis du dich abmeldest."
        >
          Auf diesem Gerät merken
        </Checkbox>
      )}
      <ErrorLine>{error}</ErrorLine>
      <DialogActions>
        <Button type="submit" variant="primary" disabled={connecting}>
          {connecting ? 'Verbindet …' : 'Verbinden'}
        </Button>
      </DialogActions>
    </form>
  );
}

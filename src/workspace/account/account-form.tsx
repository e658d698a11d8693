/** Signing in, making an account, and what to do without the password. */

import { type ChangeEvent, type FormEvent, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { DialogActions } from '../../ui/controls/dialog.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { notify } from '../../ui/notify.ts';
import { AccountError, type AccountSession, accountApi } from './account-api.ts';
import { accountMessage } from './account-error.ts';
import { type AccountMode, accountDialogStore, accountStore } from './account-store.ts';

/**
 * Draws each signed-out step of the dialog in one component; the mode in the dialog store picks
 * the step. Submitting looks up the mode in `actions` and hands that action to `run`, which keeps
 * the busy flag and turns a failure into an error line or a move to the unconfirmed step. Login
 * and reset end with a session in `finish`, register moves on to the sent step, and forgot stays
 * where it is and shows the service's answer. The typed fields belong to the component, so they
 * outlast a change of mode.
 */
const MIN_ACCOUNT_PASSWORD = 10;

/**
 * The two modes left out have no form to submit. The component returns early for them, and only
 * after that may `mode` index `actions` and `SUBMIT_LABELS`.
 */
type FormMode = Exclude<AccountMode, 'sent' | 'unconfirmed'>;

const SUBMIT_LABELS: Record<FormMode, string> = {
  login: 'Anmelden',
  register: 'Konto anlegen',
  forgot: 'Link schicken',
  reset: 'Passwort speichern',
};

const MODE_CHOICE = [
  { value: 'login', label: 'Anmelden' },
  { value: 'register', label: 'Registrieren' },
] as const;

/**
 * Throws instead of returning a result, so that `run` shows the message like one from the service.
 * Nine characters throw, ten pass. Status 0 fits because no request was made.
 */
function checkNewPassword(password: string): void {
  if (password.length >= MIN_ACCOUNT_PASSWORD) return;
  throw new AccountError(`Das Passwort braucht mindestens ${MIN_ACCOUNT_PASSWORD} Zeichen.`, 'password', 0);
}

export function AccountForm() {
  const { mode, resetToken, email: knownEmail, set: setDialog } = accountDialogStore();
  // The known address is only the starting value; a later change in the dialog store doesn't
  // overwrite what was typed.
  const [fields, setFields] = useState({ email: knownEmail, name: '', password: '' });
  const [error, setError] = useState<string | null>(null);
  const [info, setInfo] = useState<string | null>(null);
  const [busy, setBusy] = useState(false);
  const email = fields.email.trim();
  const field = (name: keyof typeof fields) => ({
    name: `account-${name}`,
    value: fields[name],
    // Builds on the latest fields rather than those of this render, so two changes in quick
    // succession, as when a password manager fills in both, are both kept.
    onChange: (event: ChangeEvent<HTMLInputElement>) =>
      setFields((typed) => ({ ...typed, [name]: event.target.value })),
  });

  // Every request of this form passes through here. An action only has to throw: the rest of it is
  // skipped, and the message appears here.
  const run = async (action: () => Promise<void>) => {
    if (busy) return;
    setError(null);
    setBusy(true);
    try {
      await action();
    } catch (failure) {
      // An earlier "the mail is on its way" must not stand beside a failure.
      if (mode !== 'sent') setInfo(null);
      const isUnconfirmed = failure instanceof AccountError && failure.code === 'unconfirmed';
      // Takes the address along for sending the mail again. When the unconfirmed step is already
      // showing, the switch would change nothing, so the message is shown there instead.
      if (isUnconfirmed && mode !== 'unconfirmed') setDialog({ mode: 'unconfirmed', email });
      else setError(accountMessage(failure));
    } finally {
      // Needed after success too, because the form stays mounted when only the mode changes, and
      // the next step's button would remain disabled.
      setBusy(false);
    }
  };
  // For moves the user makes: messages of the step being left would be out of place in the next
  // one.
  const goTo = (next: AccountMode) => {
    setError(null);
    setInfo(null);
    setDialog({ mode: next });
  };
  /** The settings follow in the background; nobody has to wait for them in front of the dialog. */
  const finish = (session: AccountSession, text: string) => {
    void accountStore.getState().signIn(session);
    notify.ok(text);
    dialogStore.getState().close();
  };

  const actions: Record<FormMode, () => Promise<void>> = {
    login: async () => finish(await accountApi.login(email, fields.password), 'Angemeldet.'),
    register: async () => {
      // Checked before the call, so a short password is never sent.
      checkNewPassword(fields.password);
      setInfo(await accountApi.register(email, fields.name.trim(), fields.password));
      // Sets the mode directly, because `goTo` would clear the answer stored just before, and the
      // sent step begins its text with it.
      setDialog({ mode: 'sent', email });
    },
    forgot: async () => setInfo(await accountApi.forgot(email)),
    reset: async () => {
      checkNewPassword(fields.password);
      const session = await accountApi.reset(resetToken, fields.password);
      finish(session, 'Neues Passwort gespeichert. Du bist angemeldet.');
    },
  };

  // Has to stay below all the hooks, since these two modes return before the form.
  if (mode === 'sent' || mode === 'unconfirmed') {
    return (
      <div className="flex flex-col gap-4">
        <p className="text-label">
          {mode === 'sent' ? info : 'Deine Adresse ist noch nicht bestätigt.'} Öffne den Link in der Mail; danach bist
          du angemeldet. Keine Mail da? Schau auch im Spam-Ordner nach.
        </p>
        {mode === 'unconfirmed' && info && <Hint>{info}</Hint>}
        <ErrorLine>{error}</ErrorLine>
        <DialogActions>
          <Button variant="ghost" onClick={() => goTo('login')}>
            Zur Anmeldung
          </Button>
          <Button
            variant="primary"
            disabled={busy}
            onClick={() => run(async () => setInfo(await accountApi.resend(email || knownEmail)))}
          >
            Mail erneut senden
          </Button>
        </DialogActions>
      </div>
    );
  }

  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    void run(actions[mode]);
  };
  return (
    <form onSubmit={submit} noValidate className="flex flex-col gap-4">
      {(mode === 'login' || mode === 'register') && (
        <SegmentedControl label="Konto" options={MODE_CHOICE} value={mode} onChange={goTo} />
      )}
      {mode === 'register' && (
        <TextField
          {...field('name')}
          label="Name"
          autoComplete="name"
          hint="Steht als Autor bei Kommentaren und Signaturen."
        />
      )}
      {mode !== 'reset' && <TextField {...field('email')} label="E-Mail-Adresse" type="email" autoComplete="email" />}
      {mode !== 'forgot' && (
        <TextField
          {...field('password')}
          label={mode === 'reset' ? 'Neues Passwort' : 'Passwort'}
          type="password"
          autoComplete={mode === 'login' ? 'current-password' : 'new-password'}
          hint={mode === 'login' ? undefined : `Mindestens ${MIN_ACCOUNT_PASSWORD} Zeichen.`}
        />
      )}
      {mode === 'forgot' && info && (
        <p role="status" className="text-label">
          {info}
        </p>
      )}
      <ErrorLine>{error}</ErrorLine>
      <DialogActions>
        {(mode === 'login' || mode === 'forgot') && (
          <Button
            variant="ghost"
            styleClass="mr-auto -ml-3 px-3!"
            onClick={() => goTo(mode === 'login' ? 'forgot' : 'login')}
          >
            {mode === 'login' ? 'Passwort vergessen?' : 'Zur Anmeldung'}
          </Button>
        )}
        <Button type="submit" variant="primary" disabled={busy}>
          {SUBMIT_LABELS[mode]}
        </Button>
      </DialogActions>
    </form>
  );
}

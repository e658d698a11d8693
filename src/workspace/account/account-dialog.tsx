/** The dialog of the optional account: signing in and everything around it, or the account itself. */

import { Dialog } from '../../ui/controls/dialog.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { AccountForm } from './account-form.tsx';
import { AccountPanel } from './account-panel.tsx';
import { type AccountMode, accountDialogStore, accountStore } from './account-store.ts';

const TITLES: Record<AccountMode, string> = {
  login: 'Anmelden',
  register: 'Konto anlegen',
  sent: 'Bitte bestätige deine Adresse',
  unconfirmed: 'Bitte bestätige deine Adresse',
  forgot: 'Passwort vergessen',
  reset: 'Neues Passwort',
};

export function AccountDialog() {
  const user = accountStore((state) => state.user);
  const mode = accountDialogStore((state) => state.mode);
  // The link for a new password works on a device where someone is signed in, too.
  const account = mode === 'reset' ? null : user;
  return (
    <Dialog
      open
      onOpenChange={(open) => !open && dialogStore.getState().close()}
      width="sm"
      title={account ? 'Dein Konto' : TITLES[mode]}
      description={
        account
          ? undefined
          : 'Freiwillig: Parvela funktioniert auch ohne Konto, und deine Dokumente bleiben auf dem Gerät.'
      }
    >
      {account ? <AccountPanel user={account} /> : <AccountForm />}
    </Dialog>
  );
}

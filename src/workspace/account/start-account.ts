/** What the account does when the program starts: links from the service's mails, then whoever was signed in. */

import { notify } from '../../ui/notify.ts';
import { AccountError, accountApi } from './account-api.ts';
import { accountStore, openAccountDialog } from './account-store.ts';

interface AccountLink {
  kind: 'bestaetigen' | 'passwort';
  token: string;
}

/** Takes the link out of the page's address, so that it is neither bookmarked nor passed on. */
export function readAccountLink(): AccountLink | null {
  const address = new URL(location.href);
  const kind = address.searchParams.get('konto');
  const token = address.searchParams.get('token');
  if ((kind !== 'bestaetigen' && kind !== 'passwort') || !token) return null;
  address.searchParams.delete('konto');
  address.searchParams.delete('token');
  history.replaceState(history.state, '', address);
  return { kind, token };
}

export async function startAccount(): Promise<void> {
  const link = readAccountLink();
  await accountStore.getState().start();
  if (link?.kind === 'passwort') openAccountDialog('reset', link.token);
  if (link?.kind !== 'bestaetigen') return;
  try {
    await accountStore.getState().signIn(await accountApi.confirm(link.token));
    notify.ok('Deine Adresse ist bestätigt. Du bist angemeldet.');
  } catch (error) {
    notify.error(error instanceof AccountError ? error.message : 'Die Adresse ließ sich nicht bestätigen.');
  }
}

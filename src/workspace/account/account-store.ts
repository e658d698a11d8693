/** Who is signed in to the optional account. */

import { createStore } from '../../ui/create-store.ts';
import { dialogStore } from '../../ui/dialog-store.ts';
import { notify } from '../../ui/notify.ts';
import { AccountError, type AccountSession, type AccountUser, accountApi, accountAvailable } from './account-api.ts';
import { stopAccountSettings, syncAccountSettings } from './settings-sync.ts';
import { dropToken, keepToken, readToken } from './stored-token.ts';

interface AccountState {
  user: AccountUser | null;
  token: string | null;
  /** False until it is known whether the person is still signed in from the last time. */
  ready: boolean;
  start(): Promise<void>;
  signIn(session: AccountSession): Promise<void>;
  signOut(): Promise<void>;
  rename(name: string): Promise<void>;
  remove(password: string): Promise<void>;
}

export const accountStore = createStore<AccountState>((set, get) => {
  /** Someone who signs in or out meanwhile wins over what the start learns about the stored token. */
  let changes = 0;
  const leave = () => {
    changes += 1;
    stopAccountSettings();
    dropToken();
    set({ user: null, token: null });
  };
  return {
    user: null,
    token: null,
    ready: false,
    start: async () => {
      const before = changes;
      const token = accountAvailable() ? await readToken() : null;
      if (token && changes === before) {
        try {
          const user = await accountApi.me(token);
          if (changes === before) {
            set({ user, token, ready: true });
            void syncAccountSettings(token, user);
          }
        } catch (error) {
          // Unreachable is no refusal: the token may be good next time.
          if (changes === before && error instanceof AccountError && error.status === 401) dropToken();
        }
      }
      set({ ready: true });
    },
    signIn: async ({ token, user }) => {
      changes += 1;
      stopAccountSettings();
      set({ user, token });
      await keepToken(token);
      if (get().token === token) await syncAccountSettings(token, user);
    },
    signOut: async () => {
      const { token } = get();
      leave();
      if (token) await accountApi.logout(token).catch(() => {});
    },
    rename: async (name) => {
      const { token } = get();
      if (!token) return;
      const user = await accountApi.rename(token, name);
      if (get().token === token) set({ user });
    },
    remove: async (password) => {
      const { token } = get();
      if (!token) return;
      await accountApi.remove(token, password);
      leave();
      notify.ok('Dein Konto und seine Einstellungen sind gelöscht. Parvela funktioniert weiter ohne Konto.');
    },
  };
});

/** `unconfirmed`: the person signed in before opening the link in the mail; `sent`: that mail is on its way. */
export type AccountMode = 'login' | 'register' | 'forgot' | 'reset' | 'sent' | 'unconfirmed';

interface AccountDialogState {
  mode: AccountMode;
  /** From the link in a mail; only the mode `reset` has one. */
  resetToken: string;
  email: string;
  set(changes: Partial<Omit<AccountDialogState, 'set'>>): void;
}

export const accountDialogStore = createStore<AccountDialogState>((set) => ({
  mode: 'login',
  resetToken: '',
  email: '',
  set,
}));

export function openAccountDialog(mode: AccountMode = 'login', resetToken = ''): void {
  accountDialogStore.getState().set({ mode, resetToken });
  dialogStore.getState().open('account');
}

/** Keeps four settings in step with the account, so that they follow the person from device to device. */

import { type Settings, settingsStore } from '../settings/settings.ts';
import { type AccountUser, accountApi } from './account-api.ts';

const SYNCED_SETTINGS = ['authorName', 'speechRate', 'readerSize', 'keepVersions'] as const;
type SyncedSettings = Pick<Settings, (typeof SYNCED_SETTINGS)[number]>;

/** A burst of changes goes out once, this long after the last. */
const SETTLE_TIME = 800;

function settingsSnapshot(): SyncedSettings {
  const { authorName, speechRate, readerSize, keepVersions } = settingsStore.getState();
  return { authorName, speechRate, readerSize, keepVersions };
}

/** How long a service that was away is left alone. It is asked earlier when something changes or the line is back. */
const RETRY_TIME = 60_000;

/** What device and account last agreed on. What differs from it was changed here since, however long ago. */
const AGREED_KEY = 'parvela.konto.stand';

interface Agreed {
  email: string;
  settings: Partial<SyncedSettings>;
}

/** Nothing for another account, and where the device keeps nothing. */
function readAgreed(email: string): Agreed['settings'] | undefined {
  try {
    const agreed: Agreed | null = JSON.parse(localStorage.getItem(AGREED_KEY) ?? 'null');
    return agreed?.email === email ? agreed.settings : undefined;
  } catch {
    return undefined;
  }
}

function keepAgreed(agreed: Agreed): void {
  try {
    localStorage.setItem(AGREED_KEY, JSON.stringify(agreed));
  } catch {
    // Then the account's settings win at the next start.
  }
}

/** Ends the running synchronisation, whatever it is waiting for. */
let stop = () => {};

export function stopAccountSettings(): void {
  stop();
}

/** Waits for the account's settings to be taken over. Afterwards every change is sent. Never fails. */
export async function syncAccountSettings(token: string, user: AccountUser): Promise<void> {
  stop();
  const { email } = user;
  let agreed = readAgreed(email) ?? settingsSnapshot();
  keepAgreed({ email, settings: agreed });
  let known = JSON.stringify(settingsSnapshot());
  let running = true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  // One after another, so that nothing older arrives last.
  let turns = Promise.resolve();

  const agree = (settings: Partial<SyncedSettings>) => {
    agreed = settings;
    keepAgreed({ email, settings });
  };

  /** True when the account lacks something that was chosen here. */
  const takeOver = (stored: Record<string, unknown> | undefined): boolean => {
    const now = settingsSnapshot();
    const changed = SYNCED_SETTINGS.filter((field) => now[field] !== agreed[field]);
    const taken: Record<string, unknown> = {};
    for (const field of SYNCED_SETTINGS) {
      if (stored && field in stored && !changed.includes(field)) taken[field] = stored[field];
    }
    const hasName = typeof taken.authorName === 'string' && taken.authorName.trim() !== '';
    if (!hasName && now.authorName.trim() === '') taken.authorName = user.name;
    // The store passes over values that a setting can't take.
    settingsStore.getState().update(taken);
    known = JSON.stringify(settingsSnapshot());
    // At once: if sending fails, what came from the account must not pass for a change made here.
    const current = Object.entries(settingsSnapshot()).filter(([field]) => stored && field in stored && field in taken);
    agree({ ...agreed, ...Object.fromEntries(current) });
    clearTimeout(timer);
    return !stored || changed.length > 0;
  };

  const upload = async () => {
    const settings = settingsSnapshot();
    await accountApi.saveSettings(token, settings);
    if (running) agree(settings);
  };

  /** Another device may have changed the account since: what wasn't changed here is taken from there, never sent back. */
  const exchange = async () => {
    if (!running) return;
    const stored = await accountApi.settings(token);
    if (!running) return;
    if (!takeOver(stored)) return agree(settingsSnapshot());
    // Not waited for, so that signing in isn't held up.
    turns = turns.then(upload).catch(tryLater);
  };
  const tryLater = () => {
    clearTimeout(timer);
    if (running) timer = setTimeout(exchangeInTurn, RETRY_TIME);
  };
  const exchangeInTurn = () => {
    clearTimeout(timer);
    const done = turns.then(exchange).catch(tryLater);
    turns = done;
    return done;
  };

  const unsubscribe = settingsStore.subscribe(() => {
    const text = JSON.stringify(settingsSnapshot());
    if (text === known) return;
    known = text;
    clearTimeout(timer);
    timer = setTimeout(exchangeInTurn, SETTLE_TIME);
  });
  window.addEventListener('online', exchangeInTurn);
  stop = () => {
    running = false;
    clearTimeout(timer);
    unsubscribe();
    window.removeEventListener('online', exchangeInTurn);
  };
  await exchangeInTurn();
}

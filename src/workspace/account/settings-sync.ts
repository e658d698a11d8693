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

/** Ends the running synchronisation, whatever it is waiting for. */
let stop = () => {};

export function stopAccountSettings(): void {
  stop();
}

/** Waits for the account's settings to be taken over. Afterwards every change is sent. Never fails. */
export async function syncAccountSettings(token: string, user: AccountUser): Promise<void> {
  stop();
  const before = settingsSnapshot();
  let known = JSON.stringify(before);
  let running = true;
  /** Before that, sending would replace settings that nobody has seen yet. */
  let accountRead = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  // One after another, so that nothing older arrives last.
  let reads = Promise.resolve();
  let uploads = Promise.resolve();

  /** True when the account lacks something that was chosen here. */
  const takeOver = (stored: Record<string, unknown> | undefined): boolean => {
    const now = settingsSnapshot();
    // What the person changed since signing in is newer than what the account holds.
    const changed = SYNCED_SETTINGS.filter((field) => now[field] !== before[field]);
    const taken: Record<string, unknown> = {};
    for (const field of SYNCED_SETTINGS) {
      if (stored && field in stored && !changed.includes(field)) taken[field] = stored[field];
    }
    const hasName = typeof taken.authorName === 'string' && taken.authorName.trim() !== '';
    if (!hasName && now.authorName.trim() === '') taken.authorName = user.name;
    // The store passes over values that a setting can't take.
    settingsStore.getState().update(taken);
    return !stored || changed.length > 0;
  };

  const send = async () => {
    if (!running) return;
    if (!accountRead) {
      const stored = await accountApi.settings(token);
      if (!running) return;
      accountRead = true;
      const incomplete = takeOver(stored);
      clearTimeout(timer);
      if (!incomplete) return;
    }
    // Not waited for, so that signing in isn't held up; a failure is made good by the next change.
    uploads = uploads
      .then(async () => void (running && (await accountApi.saveSettings(token, settingsSnapshot()))))
      .catch(() => {});
  };
  const sendInTurn = () => {
    reads = reads.then(send).catch(() => {});
    return reads;
  };

  const unsubscribe = settingsStore.subscribe(() => {
    const text = JSON.stringify(settingsSnapshot());
    if (text === known) return;
    known = text;
    clearTimeout(timer);
    timer = setTimeout(sendInTurn, SETTLE_TIME);
  });
  stop = () => {
    running = false;
    clearTimeout(timer);
    unsubscribe();
  };
  await sendInTurn();
}

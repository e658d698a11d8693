/** Keeps the account's token between sessions, sealed. Without the platform's cryptography it lives only in memory. */

import { isSealed, openSecret, sealSecret } from '../cloud/secret-box.ts';

const KEY = 'parvela.konto';

/** Sealing takes a moment, in which the person may have signed out again. */
let lastChange = 0;

export async function keepToken(token: string): Promise<void> {
  lastChange += 1;
  const change = lastChange;
  try {
    const sealed = await sealSecret(token);
    if (change !== lastChange) return;
    if (sealed) localStorage.setItem(KEY, sealed);
    else localStorage.removeItem(KEY);
  } catch {
    // Without storage the person signs in again next time.
  }
}

export function dropToken(): void {
  lastChange += 1;
  try {
    localStorage.removeItem(KEY);
  } catch {
    // Without storage there is nothing to remove.
  }
}

export async function readToken(): Promise<string | null> {
  try {
    const stored = localStorage.getItem(KEY);
    if (!stored) return null;
    // Earlier versions stored it as it was.
    if (!isSealed(stored)) {
      await keepToken(stored);
      return stored;
    }
    const token = await openSecret(stored);
    if (token === null && localStorage.getItem(KEY) === stored) dropToken();
    return token;
  } catch {
    return null;
  }
}

/**
 * Seals passwords and tokens before they are stored. The key stays in this browser on this device, and no script can
 * read it out, not even this one.
 */

import { concatBytes, fromBase64, toBase64 } from '../../formats/bytes.ts';
import { storeGet, storeUpdate } from '../documents/device-store.ts';

const KEY = 'schluessel';
const MARK = 'sealed:';
const CIPHER = 'AES-GCM';
const NONCE_LENGTH = 12;

async function deviceKey(): Promise<CryptoKey> {
  const stored = await storeGet<CryptoKey>(KEY);
  if (stored) return stored;
  const fresh = await crypto.subtle.generateKey({ name: CIPHER, length: 256 }, false, ['encrypt', 'decrypt']);
  // Another window may have been faster, and its key may already hold something.
  return (await storeUpdate<CryptoKey>(KEY, (current) => ({ value: current ?? fresh })))!;
}

/** Null where the platform offers no cryptography, as over plain HTTP: then the secret must not be stored. */
export async function sealSecret(secret: string): Promise<string | null> {
  if (!crypto.subtle) return null;
  const iv = crypto.getRandomValues(new Uint8Array(NONCE_LENGTH));
  const sealed = await crypto.subtle.encrypt({ name: CIPHER, iv }, await deviceKey(), new TextEncoder().encode(secret));
  return MARK + toBase64(concatBytes(iv, new Uint8Array(sealed)));
}

export function isSealed(text: string): boolean {
  return text.startsWith(MARK);
}

/** Null when it was sealed with another key or changed since. Fails when the device's store can't be read. */
export async function openSecret(sealed: string): Promise<string | null> {
  if (!crypto.subtle || !isSealed(sealed)) return null;
  const key = await deviceKey();
  try {
    const bytes = fromBase64(sealed.slice(MARK.length));
    const iv = bytes.subarray(0, NONCE_LENGTH);
    return new TextDecoder().decode(
      await crypto.subtle.decrypt({ name: CIPHER, iv }, key, bytes.subarray(NONCE_LENGTH)),
    );
  } catch {
    return null;
  }
}

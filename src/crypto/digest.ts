/** Digests through the platform's cryptography service. */

import { toHex } from '../formats/bytes.ts';

export type HashName = 'SHA-1' | 'SHA-256' | 'SHA-384' | 'SHA-512';

export async function digestBytes(hash: HashName, bytes: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  // Browsers leave `crypto.subtle` undefined outside secure contexts, such as pages over plain
  // HTTP. Only then does this function load the module with its own digests, so other callers
  // don't pay for it.
  if (!crypto.subtle) {
    const { OWN_DIGESTS } = await import('./own-digests.ts');
    return new Uint8Array(OWN_DIGESTS[hash](bytes));
  }
  return new Uint8Array(await crypto.subtle.digest(hash, bytes as Uint8Array<ArrayBuffer>));
}

/** 64 lower-case hexadecimal digits. */
export async function sha256Hex(bytes: Uint8Array): Promise<string> {
  return toHex(await digestBytes('SHA-256', bytes));
}

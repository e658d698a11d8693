/**
 * A document that is encrypted for certificates is worked on in a decrypted copy. Its signatures, however, cover the file
 * as it came, so that file is kept for as long as the copy is.
 */

import type { CertificateLock } from './protection-record.ts';

interface OriginalFile {
  file: Uint8Array;
  lock: CertificateLock;
}

/** By memory, because undo brings the copy back as another object. */
const originals = new WeakMap<ArrayBufferLike, OriginalFile>();

export function keepOriginal(copy: Uint8Array, original: OriginalFile): void {
  originals.set(copy.buffer, original);
}

/** Undefined for a document that came in no other form, and for one that was changed since. */
export function originalOf(bytes: Uint8Array): OriginalFile | undefined {
  return originals.get(bytes.buffer);
}

/** The bytes that signatures, their lengths and the file's checksum are about. */
export const signedFileOf = (bytes: Uint8Array): Uint8Array => originalOf(bytes)?.file ?? bytes;

/** A file's bytes as the device's store takes them: an array of hundreds of megabytes would hold the window. */

import { blobInPieces } from '../../formats/large-blob.ts';
import { storeTakesBlobs } from '../documents/device-store.ts';
import { readFileBytes } from './files.ts';

/** A large file is a Blob, or an array where the browser stores no Blobs, and in older records. */
export type StoredBytes = Uint8Array | Blob;

const LARGE = 8 * 1024 * 1024;

/** The bytes may not change until this has ended. */
export async function bytesForStore(bytes: Uint8Array): Promise<StoredBytes> {
  return bytes.length < LARGE || !(await storeTakesBlobs()) ? bytes : blobInPieces(bytes);
}

export const storedSize = (stored: StoredBytes) => (stored instanceof Blob ? stored.size : stored.length);

export async function readStoredBytes(stored: StoredBytes): Promise<Uint8Array> {
  return stored instanceof Blob ? readFileBytes(stored) : stored;
}

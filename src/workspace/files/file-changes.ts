/**
 * Notices when another window or program has written a file that is open here, so that saving doesn't wipe out its work.
 * Files on a server are compared by their own handle.
 */

import { sha256Hex } from '../../crypto/digest.ts';
import { type FileHandle, isGone } from './file-handle.ts';
import { readFileBytes } from './files.ts';

/** Of larger files only the time and the length are compared: 64 MiB. */
const DIGEST_MAX_BYTES = 64 * 1024 * 1024;

/** Call it with the content that was just read from the file or written to it. */
export function noteContent(handle: FileHandle, file: Pick<File, 'lastModified' | 'size'>, bytes: Uint8Array): void {
  if (!handle.native && !handle.hostFile) return;
  // Somebody else wrote in between: then no time counts as known.
  const modified = file.size === bytes.length ? file.lastModified : 0;
  const seen: FileHandle['seen'] = { modified, size: bytes.length };
  handle.seen = seen;
  if (bytes.length > DIGEST_MAX_BYTES) return;
  void sha256Hex(bytes).then((digest) => {
    seen.digest = digest;
  });
}

/** A new time alone means nothing: backups and synchronised folders touch files without changing them. */
export async function isChangedElsewhere(handle: FileHandle): Promise<boolean> {
  const { seen } = handle;
  // A file that is gone is nobody's work.
  const file = seen && (await handle.look?.().catch(() => null));
  if (!file || (file.size === seen.size && file.lastModified === seen.modified)) return false;
  if (file.size !== seen.size || !seen.digest) return true;
  // One that can't be read may well be somebody's work.
  const bytes = await handle
    .readFile()
    .then(readFileBytes)
    .catch(() => null);
  return !bytes || (await sha256Hex(bytes)) !== seen.digest;
}

/** Somebody has moved, renamed or deleted the file. Writing makes it anew. */
export async function isMovedAway(handle: FileHandle): Promise<boolean> {
  const looking = handle.look?.().then(() => false, isGone);
  return (await looking) ?? false;
}

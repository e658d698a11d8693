/**
 * Whether a file that the server took is there as it was sent. A filter on the way may answer in the server's place,
 * and some servers keep only the beginning of a file, or nothing of it, and agree all the same.
 */

import { bytesEqual } from '../../formats/bytes.ts';
import { NotWebDavError, statusOf, UnstoredError } from './cloud-error.ts';
import type { DavAnswer } from './webdav-lock.ts';
import type { CloudEntry } from './webdav-xml.ts';

/** A server may call a version "weak" while it is young or compressed, and never finds a weak one when asked to compare. */
export const strong = (etag: string) => etag.replace(/^W\//, '');
export const isSameVersion = (found: string | undefined, known: string | undefined) =>
  !!found && !!known && strong(found) === strong(known);

interface Write {
  bytes: Uint8Array;
  answer: DavAnswer;
  /** The version that was replaced. */
  known?: string;
  /** Nobody else can have written since. */
  isLocked: boolean;
  look(): Promise<CloudEntry | undefined>;
  read(): Promise<DavAnswer>;
}

const MISSING = 404;

/** Gives the new version, or nothing when it is uncertain. Fails with an `UnstoredError` when something else is there. */
export async function confirmWrite({ bytes, answer, known, isLocked, look, read }: Write): Promise<string | undefined> {
  if (answer.etag && !isSameVersion(answer.etag, known)) return answer.etag;
  let found: CloudEntry | undefined;
  try {
    found = await look();
  } catch (error) {
    // The server has agreed; that it falls silent now changes nothing about the file.
    if (!answer.isPage && !(error instanceof NotWebDavError) && statusOf(error) !== MISSING) return undefined;
    throw error;
  }
  const isOld = isSameVersion(found?.etag, known);
  if (found?.size === bytes.length && !isOld && !answer.isPage) return found.etag;
  const there = (await read()).bytes;
  if (bytesEqual(there, bytes)) return found?.etag;
  const isOthers = !isLocked && !isOld && !bytesEqual(there, bytes.subarray(0, there.length));
  if (isOthers && !answer.isPage) return undefined;
  throw new UnstoredError(isOthers ? undefined : there);
}

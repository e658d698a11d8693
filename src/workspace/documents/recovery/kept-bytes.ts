/**
 * A document's bytes as the device keeps them for a crash. A large one lies there whole once, and each later state as what
 * is new in it: writing hundreds of megabytes takes seconds, in which a crash would lose the change.
 */

import {
  bytesAt,
  type CopiedRange,
  commonRanges,
  type FileState,
  noteCopied,
  rangesOutside,
  sizeOf,
  stateOf,
} from '../../../formats/copied-ranges.ts';
import { blobInPieces } from '../../../formats/large-blob.ts';
import { readFileBytes, unchangedFile } from '../../files/files.ts';
import { readStoredBytes, type StoredBytes } from '../../files/stored-bytes.ts';
import {
  mayTakeBlobs,
  recoveryKeys,
  SESSION_PREFIX,
  storeDelete,
  storeGet,
  storeKeys,
  storeTakesBlobs,
  storeWrite,
  WHOLE_PREFIX,
} from '../device-store.ts';

export interface KeptBytes {
  /** With `taken`, only what the whole file beside it lacks. In older records a large document is a Blob. */
  bytes: StoredBytes;
  /** What the document has from the file under `WHOLE_PREFIX` and its id. */
  taken?: CopiedRange[];
}

interface RecordToKeep {
  record: object;
  /** Other entries of the store that have to fit the record. */
  beside?: Record<string, unknown>;
}

const LARGE = 8 * 1024 * 1024;

/** Document id to the whole file that lies on the device. */
const wholes = new Map<string, { state: FileState; isThere: boolean }>();

/** Nothing when so much is new that the whole file has to be written. */
function changesSinceWhole(id: string, bytes: Uint8Array): KeptBytes | undefined {
  const whole = wholes.get(id);
  // One that is still on its way may never arrive.
  if (!whole?.isThere) return undefined;
  const { length } = bytes;
  // The same state has everything in common, without an end.
  const taken = commonRanges(stateOf(bytes), whole.state).map((range) => ({
    ...range,
    length: Math.min(range.length, length - range.at),
  }));
  return length - sizeOf(taken) < LARGE ? { bytes: bytesAt(bytes, rangesOutside(length, taken)), taken } : undefined;
}

/** Writing these bytes neither holds the window nor takes long. */
export const areKeptQuickly = (id: string, bytes: Uint8Array) =>
  bytes.length < LARGE || (!!navigator.locks && !!changesSinceWhole(id, bytes));

/**
 * Gives the way to write a record with these bytes. An urgent one is on its way at once; else the record is asked for only
 * when everything is ready. The device takes all of it or nothing, and then still has the older state.
 */
export async function keepBytes(
  id: string,
  bytes: Uint8Array,
  isUrgent: boolean,
  makeRecord: () => RecordToKeep | undefined,
): Promise<boolean> {
  const write = async (kept: KeptBytes, whole?: Blob): Promise<boolean> => {
    const made = makeRecord();
    if (!made) return false;
    const { record, beside } = made;
    const entry = { state: stateOf(bytes), isThere: false };
    const before = wholes.get(id);
    if (!kept.taken) wholes.delete(id);
    if (whole) wholes.set(id, entry);
    try {
      await storeWrite({
        put: {
          ...beside,
          [SESSION_PREFIX + id]: { ...record, ...kept },
          ...(whole && { [WHOLE_PREFIX + id]: whole }),
        },
        delete: kept.taken ? [] : [WHOLE_PREFIX + id],
      });
    } catch (error) {
      // There may be room for a later state that builds on the file before.
      if (before && wholes.get(id) === entry) wholes.set(id, before);
      throw error;
    }
    entry.isThere = true;
    return true;
  };
  // An urgent one can't wait for the answer.
  if (bytes.length < LARGE || !(isUrgent ? mayTakeBlobs() : await storeTakesBlobs())) return write({ bytes });
  // Without locks another window may have the same document, and would build on this one's file.
  const changes = navigator.locks && changesSinceWhole(id, bytes);
  if (changes) {
    const isWritten = await write(changes);
    // The person may have deleted the browser's data, and the whole file with them.
    if (!isWritten || (await storeKeys(WHOLE_PREFIX + id)).length > 0) return isWritten;
  }
  const all = { bytes: new Uint8Array(), taken: [{ at: 0, from: 0, length: bytes.length }] };
  // An edit that holds the window would hold up the copy as well.
  const file = isUrgent ? undefined : await unchangedFile(bytes);
  const isWritten =
    file &&
    (await write(all, file).catch((error: Error) => {
      if (error.name === 'QuotaExceededError') throw error;
      console.error(error);
    }));
  // It may have changed under the copy.
  if (isWritten === false || (isWritten && (await unchangedFile(bytes)))) return isWritten;
  return write(all, isUrgent ? new Blob([bytes as Uint8Array<ArrayBuffer>]) : await blobInPieces(bytes));
}

/**
 * Before there is anything to lose: the first change of a large document then needs only its own bytes on the device. Only
 * for a file that the browser copies by itself. True when it lies there.
 */
export async function keepWholeAhead(id: string, bytes: Uint8Array): Promise<boolean> {
  if (bytes.length < LARGE || !navigator.locks || !(await storeTakesBlobs())) return false;
  const file = await unchangedFile(bytes);
  // A record that was written meanwhile may build on another file.
  if (!file || wholes.has(id)) return false;
  const entry = { state: stateOf(bytes), isThere: false };
  wholes.set(id, entry);
  try {
    await storeWrite({ put: { [WHOLE_PREFIX + id]: file } });
    // It may have changed under the copy.
    entry.isThere = !!(await unchangedFile(bytes));
  } finally {
    if (!entry.isThere && wholes.get(id) === entry) wholes.delete(id);
  }
  return entry.isThere;
}

/** The document's bytes; what is kept of it from now on builds on the file that lies there. */
export async function readKeptBytes(id: string, { bytes, taken }: KeptBytes): Promise<Uint8Array> {
  if (!taken) return readStoredBytes(bytes);
  const whole = await storeGet<Blob>(WHOLE_PREFIX + id);
  if (!whole) throw new Error('Die Sicherheitskopie ist unvollständig.');
  const fresh = new Blob([bytes as Uint8Array<ArrayBuffer>]);
  const parts: Blob[] = [];
  let [end, used] = [0, 0];
  for (const { at, from, length } of taken) {
    parts.push(fresh.slice(used, used + at - end), whole.slice(from, from + length));
    used += at - end;
    end = at + length;
  }
  const file = await readFileBytes(new Blob([...parts, fresh.slice(used)]));
  const state: FileState = {};
  noteCopied(file, state, taken);
  wholes.set(id, { state, isThere: true });
  return file;
}

export const hasWhole = (id: string) => !!wholes.get(id)?.isThere;

/** The next state is written whole, and nothing stays on the device of what the document had before. */
export function forgetWhole(id: string): void {
  wholes.delete(id);
}

/** The whole file stays for the next change. */
export const dropKeptChanges = (id: string) => storeDelete(SESSION_PREFIX + id);

export async function dropKeptBytes(id: string): Promise<void> {
  wholes.delete(id);
  await storeWrite({ delete: recoveryKeys(id) });
}

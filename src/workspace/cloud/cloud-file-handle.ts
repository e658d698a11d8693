/** The file behind a document that came from a server: saving writes it back, or beside it when someone else was faster. */

import { bytesEqual } from '../../formats/bytes.ts';
import { delay } from '../../pdf/pause.ts';
import { notify } from '../../ui/notify.ts';
import { chunkWriter } from '../files/chunk-writer.ts';
import { type FileHandle, WriteError } from '../files/file-handle.ts';
import { missingEndNotice } from '../files/open-notices.ts';
import { CloudConflictError, cloudMessage, statusOf, UnstoredError } from './cloud-error.ts';
import { loginFor } from './cloud-store.ts';
import { isSameVersion } from './confirm-write.ts';
import type { WebDavClient } from './webdav-client.ts';
import type { CloudEntry } from './webdav-xml.ts';

interface CloudFileHandle extends FileHandle {
  /** From the WebDAV root. Changes with the name when a save had to write a copy. */
  readonly cloudPath: string;
}

const STAMP = new Intl.DateTimeFormat('de-DE', {
  day: '2-digit',
  month: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
});

/** Bytes. Nextcloud takes a few less than file systems do. */
const LONGEST_NAME = 250;

/** "Vertrag (Kopie 21.12. 18.55).pdf"; further copies of the same minute carry a number. Long names lose their end. */
export function conflictCopyName(fileName: string, time = new Date(), number = 1): string {
  const { day, month, hour, minute } = Object.fromEntries(
    STAMP.formatToParts(time).map(({ type, value }) => [type, value]),
  );
  const stamp = `${day}.${month}. ${hour}.${minute}${number > 1 ? `, ${number}` : ''}`;
  const [ending] = fileName.match(/(\.pdf)?$/i)!;
  const addition = ` (Kopie ${stamp})${ending}`;
  const letters = [...fileName.slice(0, fileName.length - ending.length)];
  const length = () => new TextEncoder().encode(letters.join('') + addition).length;
  while (length() > LONGEST_NAME) letters.pop();
  return letters.join('') + addition;
}

const GONE = 404;
const LOCKED = 423;

function reasonFor(status: number | undefined): string {
  if (status === GONE) return 'liegt nicht mehr an seinem Platz auf dem Server';
  return status === LOCKED ? 'ist auf dem Server gerade gesperrt' : 'wurde inzwischen auf dem Server geändert';
}

/** Many servers write into the file itself, and leave half of it there when the line breaks or the disk is full. */
const isBrokenOff = (onServer: Uint8Array, sent: Uint8Array) =>
  bytesEqual(onServer, sent.subarray(0, onServer.length)) && !!missingEndNotice(onServer);

/** The server may have taken some of the file: the line or a gateway broke off, or the disk is full. */
const isUncertain = (error: unknown) => {
  const status = statusOf(error);
  return status === undefined || status === 0 || status >= 500;
};

/** Milliseconds in which a file on its way grows, also on a slow line. */
const ARRIVING = 2000;

const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/** `begun`: the place where a part may be left. */
function unsaved(error: unknown, begun?: string): WriteError {
  const reason = cloudMessage(error, 'Das Speichern auf dem Server hat nicht geklappt.');
  const left = begun ? ` Dort kann eine unvollständige Kopie liegen: „${nameOf(begun)}“.` : '';
  return new WriteError(reason + left, { cause: error });
}

export function cloudFileHandle(
  origin: WebDavClient,
  entry: Pick<CloudEntry, 'path' | 'name'>,
  etag: string | undefined,
  /** What lay there as `etag`; nothing when that isn't known any more. */
  bytes: Uint8Array | undefined,
): CloudFileHandle {
  let client = origin;
  let { path, name } = entry;
  /** Nothing when it is uncertain; then the contents are compared. */
  let version = etag;
  let current = bytes;
  /** The last version that was certain. A handle made anew compares with it, as it no longer knows the contents. */
  let certain = etag;
  /** Sent, but never confirmed: the server may have any of them, the beginning of one, or none. */
  let unanswered: Uint8Array[] = [];
  /** What may have become of the last copy is as uncertain. */
  let begunCopy: { place: string; sent: Uint8Array[] } | undefined;

  /** The end of the last save. Never fails. */
  let last = Promise.resolve();

  /** Fails with a `CloudConflictError` unless the file holds one of `own`, or the beginning of one of `sent`. */
  const versionOf = async (place: string, own: Uint8Array[], sent: Uint8Array[]): Promise<string | undefined> => {
    const found = await client.etag(place);
    const onServer = (await client.read(place)).bytes;
    if (own.some((one) => bytesEqual(one, onServer))) return found;
    if (!sent.some((one) => isBrokenOff(onServer, one))) throw new CloudConflictError();
    // Somebody else's file may begin like this one, and just be on its way.
    await delay(ARRIVING);
    const still = await client.etag(place);
    if (still !== found && !isSameVersion(still, found)) throw new CloudConflictError();
    return found;
  };

  const writeOver = async (written: Uint8Array, sent: Uint8Array[]): Promise<string | undefined> => {
    const own = [...(current ? [current] : []), ...unanswered, written];
    return client.write(path, written, version ?? (await versionOf(path, own, sent)));
  };

  /** Gives the place of the copy that is there in part or whole, but not confirmed, once it holds `written`. */
  const finishCopy = async (written: Uint8Array): Promise<string | null> => {
    if (!begunCopy) return null;
    const { place, sent } = begunCopy;
    try {
      version = await client.write(place, written, await versionOf(place, sent, sent));
      return place;
    } catch (error) {
      if (error instanceof CloudConflictError || statusOf(error) === GONE) return null;
      sent.push(written);
      throw error;
    }
  };

  const makeCopy = async (written: Uint8Array): Promise<string> => {
    const time = new Date();
    const slash = path.lastIndexOf('/') + 1;
    for (let number = 1; ; number++) {
      const place = path.slice(0, slash) + conflictCopyName(path.slice(slash), time, number);
      try {
        version = await client.create(place, written);
        return place;
      } catch (error) {
        // A locked name may mean a locked folder, where no other name helps.
        const names = error instanceof CloudConflictError ? 50 : statusOf(error) === LOCKED ? 2 : 0;
        if (number < names) continue;
        if (isUncertain(error)) begunCopy = { place, sent: [written] };
        throw error;
      }
    }
  };

  const writeBeside = async (written: Uint8Array): Promise<void> => {
    path = (await finishCopy(written)) ?? (await makeCopy(written));
    name = nameOf(path);
  };

  const save = async (written: Uint8Array): Promise<void> => {
    try {
      // The same content may have arrived, in part or whole, from a window that was closed while it saved.
      version = await writeOver(written, current ? unanswered : [...unanswered, written]).catch((error) => {
        if (!(error instanceof CloudConflictError) || !(version || unanswered.length > 0)) throw error;
        // A newer version with the contents known here is nobody's work: the folder was listed long before, for
        // instance, or a save that was given up has arrived after all. When a line breaks, browsers send a file once
        // more by themselves, and meet the half of it that is there.
        version = undefined;
        return writeOver(written, [...unanswered, written]);
      });
    } catch (error) {
      const status = statusOf(error);
      if (!(error instanceof CloudConflictError) && status !== GONE && status !== LOCKED) {
        // A gateway may have given up on a server that took the file all the same.
        unanswered.push(written);
        if (error instanceof UnstoredError && error.remains) unanswered.push(error.remains);
        if (status === 0) version = undefined;
        throw unsaved(error);
      }
      const before = name;
      await writeBeside(written).catch((failure) => {
        throw unsaved(failure, begunCopy?.place);
      });
      notify.info(`${before} ${reasonFor(status)}. Deine Fassung liegt daneben als „${name}“.`);
    }
    current = written;
    certain = version;
    unanswered = [];
    begunCopy = undefined;
  };

  const read = async (): Promise<Uint8Array> => {
    const found = await client.read(path);
    version = found.etag ?? (await client.etag(path));
    current = found.bytes;
    certain = version;
    return current;
  };

  return {
    kind: 'file',
    get name() {
      return name;
    },
    get cloudPath() {
      return path;
    },
    get serverFile() {
      return { ...client.account, name, path, address: client.addressOf(path), version: version ?? certain };
    },
    readFile: async () =>
      new File([(current ?? (await read())) as Uint8Array<ArrayBuffer>], name, { type: 'application/pdf' }),
    openWriter: async (signal) =>
      chunkWriter((written) => {
        // A save that was given up still has to find out what it leaves behind.
        const saved = last.then(() => {
          // Whoever has signed out leaves no login behind in the documents that are still open.
          const current = origin.signedIn(loginFor({ ...origin.account, name }));
          client = signal ? current.until(signal) : current;
          return save(written);
        });
        last = saved.catch(() => {});
        return saved;
      }),
    sameFileAs: async (other) => other.serverFile?.address === client.addressOf(path),
  };
}

/** The writable file behind an open document: the platform's own, or one that the desktop host or a cloud folder stands behind. */

import type { HostFile } from '../../preload/bridge.ts';

export interface FileWriter {
  write(bytes: Uint8Array): Promise<void>;
  /** What was written replaces the file's content only now. */
  close(): Promise<void>;
  /** Drops what was written and leaves the file as it was. */
  abort?(): Promise<void>;
}

interface FileAccess {
  mode: 'readwrite';
}

export interface FileHandle {
  readonly kind: 'file';
  /** Read it again after a write: a cloud file that met a conflict was written under another name. */
  readonly name: string;
  readFile(): Promise<File>;
  /** Its time and length now, without reading it whole. Absent where these tell nothing about changes. */
  look?(): Promise<Pick<File, 'lastModified' | 'size'>>;
  /** Only a writer to a server minds the signal, which ends the write. */
  openWriter(signal?: AbortSignal): Promise<FileWriter>;
  /** Lies on a server, which may keep whoever writes to it waiting. */
  readonly serverFile?: ServerFile;
  sameFileAs(other: FileHandle): Promise<boolean>;
  /** Gives "granted" when the file may be read and written without asking. */
  queryAccess?(access: FileAccess): Promise<string>;
  /** Asks the person. The platform allows that only shortly after a click or a key. */
  requestAccess?(access: FileAccess): Promise<string>;
  /** The platform's own handle behind this one. Only that can be kept in the device store; the others hold functions. */
  readonly native?: FileSystemFileHandle;
  /** When the desktop host stands behind this handle. */
  readonly hostFile?: HostFile;
  /** What the file held when it was last read or written here; see `file-changes.ts`. */
  seen?: SeenFile;
}

/** What it takes to find a file on a server again, but for the password. */
export interface ServerFile {
  name: string;
  /** Of the server, as the person typed it. */
  url: string;
  user: string;
  /** From the server's root. */
  path: string;
  /** Of the file itself. */
  address: string;
  /** What the server called the content that was last read or written here; absent when that is uncertain. */
  version?: string;
}

export interface SeenFile {
  /** Milliseconds since the epoch. */
  modified: number;
  /** Bytes. */
  size: number;
  /** SHA-256; absent for large files. */
  digest?: string;
}

/** TypeScript's platform types don't know the permission calls yet. */
interface PermissionCalls {
  queryPermission?(access: FileAccess): Promise<string>;
  requestPermission?(access: FileAccess): Promise<string>;
}

/** The browser copies what a call gives it in one go, and holds the window meanwhile. */
const PIECE = 4 * 1024 * 1024;

export function platformFileHandle(native: FileSystemFileHandle): FileHandle {
  const permissions = native as FileSystemFileHandle & PermissionCalls;
  return {
    kind: 'file',
    native,
    get name() {
      return native.name;
    },
    readFile: () => native.getFile(),
    look: () => native.getFile(),
    openWriter: async () => {
      const stream = await native.createWritable();
      return {
        async write(bytes) {
          for (let at = 0; at < bytes.length; at += PIECE) {
            await stream.write(bytes.subarray(at, at + PIECE) as Uint8Array<ArrayBuffer>);
          }
        },
        close: () => stream.close(),
        abort: () => stream.abort(),
      };
    },
    sameFileAs: async (other) => !!other.native && native.isSameEntry(other.native),
    queryAccess: permissions.queryPermission && ((access) => permissions.queryPermission!(access)),
    requestAccess: permissions.requestPermission && ((access) => permissions.requestPermission!(access)),
  };
}

const READ_WRITE: FileAccess = { mode: 'readwrite' };

/** True when writing will ask the person for access. */
export async function needsAccess(handle: FileHandle): Promise<boolean> {
  return !!handle.queryAccess && (await handle.queryAccess(READ_WRITE)) !== 'granted';
}

const NO_ACCESS = 'Parvela darf diese Datei nicht ändern.';
const GONE = 'Die Datei liegt nicht mehr an ihrem Ort, oder das Laufwerk ist nicht verbunden.';
const PROTECTED = 'Die Datei ist schreibgeschützt oder gerade in einem anderen Programm geöffnet.';
const FULL = 'Der Speicherplatz reicht nicht.';

/** By the platform's names of errors, and by the codes of the desktop host's system. */
const REASONS: Record<string, string> = {
  NotAllowedError: NO_ACCESS,
  SecurityError: NO_ACCESS,
  NotFoundError: GONE,
  ENOENT: GONE,
  ENOTDIR: GONE,
  NoModificationAllowedError: PROTECTED,
  EACCES: PROTECTED,
  EPERM: PROTECTED,
  EROFS: PROTECTED,
  EBUSY: PROTECTED,
  QuotaExceededError: FULL,
  ENOSPC: FULL,
  EDQUOT: FULL,
};

/** Why a file couldn't be written, as a sentence. */
export class WriteError extends Error {}

export const isGone = (error: unknown) => writeError(error).message === GONE;

function writeError(error: unknown): WriteError {
  if (error instanceof WriteError) return error;
  const { name, message } = error instanceof Error || error instanceof DOMException ? error : new Error();
  const code = /^E[A-Z]+(?=:)/.exec(message)?.[0] ?? name;
  return new WriteError(REASONS[code] ?? 'Die Datei ließ sich nicht schreiben.', { cause: error });
}

/** Fails with a `WriteError` when the person or the platform refuses. */
export async function requestAccess(handle: FileHandle): Promise<void> {
  let isGranted: boolean;
  try {
    isGranted = !(await needsAccess(handle)) || (await handle.requestAccess?.(READ_WRITE)) === 'granted';
  } catch (error) {
    throw writeError(error);
  }
  if (!isGranted) throw new WriteError(NO_ACCESS);
}

/** Fails with a `WriteError`; the file then keeps its old content. */
export async function writeToHandle(handle: FileHandle, bytes: Uint8Array, signal?: AbortSignal): Promise<void> {
  let writer: FileWriter | undefined;
  try {
    await requestAccess(handle);
    writer = await handle.openWriter(signal);
    await writer.write(bytes);
    await writer.close();
  } catch (error) {
    await writer?.abort?.().catch(() => {});
    throw writeError(error);
  }
}

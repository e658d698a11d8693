/** The writable file behind an open document: the platform's own, or one that the desktop host or a cloud folder stands behind. */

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
  openWriter(): Promise<FileWriter>;
  sameFileAs(other: FileHandle): Promise<boolean>;
  /** Gives "granted" when the file may be read and written without asking. */
  queryAccess?(access: FileAccess): Promise<string>;
  /** Asks the person. The platform allows that only shortly after a click or a key. */
  requestAccess?(access: FileAccess): Promise<string>;
  /** The platform's own handle behind this one. Only that can be kept in the device store; the others hold functions. */
  readonly native?: FileSystemFileHandle;
}

/** TypeScript's platform types don't know the permission calls yet. */
interface PermissionCalls {
  queryPermission?(access: FileAccess): Promise<string>;
  requestPermission?(access: FileAccess): Promise<string>;
}

export function platformFileHandle(native: FileSystemFileHandle): FileHandle {
  const permissions = native as FileSystemFileHandle & PermissionCalls;
  return {
    kind: 'file',
    native,
    get name() {
      return native.name;
    },
    readFile: () => native.getFile(),
    openWriter: async () => {
      const stream = await native.createWritable();
      return {
        write: (bytes) => stream.write(bytes as Uint8Array<ArrayBuffer>),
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

/** False when the person refuses access or the write fails; the file then keeps its old content. */
export async function writeToHandle(handle: FileHandle, bytes: Uint8Array): Promise<boolean> {
  let writer: FileWriter | undefined;
  try {
    if ((await needsAccess(handle)) && (await handle.requestAccess?.(READ_WRITE)) !== 'granted') return false;
    writer = await handle.openWriter();
    await writer.write(bytes);
    await writer.close();
    return true;
  } catch (error) {
    console.error(error);
    await writer?.abort?.().catch(() => {});
    return false;
  }
}

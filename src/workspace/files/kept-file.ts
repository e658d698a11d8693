/** The tie of a document to its file, as the device keeps it for the next start. */

import type { HostFile } from '../../preload/bridge.ts';
import { loadConverter } from '../tools/contributed.ts';
import { desktopBridge } from './desktop/desktop-bridge.ts';
import { desktopFileHandle } from './desktop/desktop-file-handle.ts';
import { type FileHandle, platformFileHandle, type SeenFile, type ServerFile } from './file-handle.ts';

export interface KeptFile {
  handle?: FileSystemFileHandle;
  /** Instead of `handle`, in the desktop program. */
  hostFile?: HostFile;
  /** Instead of both, for a file on a server. */
  serverFile?: ServerFile;
  /** Absent in older records. */
  seen?: SeenFile;
}

export function keptFile(handle: FileHandle | undefined): KeptFile {
  return { handle: handle?.native, hostFile: handle?.hostFile, serverFile: handle?.serverFile, seen: handle?.seen };
}

/** Asks who is connected to that server only when the file is read or written. */
function serverFileHandle(file: ServerFile): FileHandle {
  let reached: FileHandle | undefined;
  const reach = async () => {
    reached ??= await (await loadConverter('serverFiles'))(file);
    return reached;
  };
  return {
    kind: 'file',
    get name() {
      return reached?.name ?? file.name;
    },
    get serverFile() {
      return reached?.serverFile ?? file;
    },
    readFile: async () => (await reach()).readFile(),
    openWriter: async (signal) => (await reach()).openWriter(signal),
    sameFileAs: async (other) => other.serverFile?.address === (reached?.serverFile ?? file).address,
  };
}

export function fileOf({ handle: native, hostFile, serverFile, seen }: KeptFile): FileHandle | undefined {
  if (serverFile) return serverFileHandle(serverFile);
  const handle = native
    ? platformFileHandle(native)
    : hostFile && desktopBridge && desktopFileHandle(desktopBridge, hostFile);
  return handle ? Object.assign(handle, { seen }) : undefined;
}

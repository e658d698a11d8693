/** The tie of a document to its file, as the device keeps it for the next start. A file on a server has none. */

import type { HostFile } from '../../preload/bridge.ts';
import { desktopBridge } from './desktop/desktop-bridge.ts';
import { desktopFileHandle } from './desktop/desktop-file-handle.ts';
import { type FileHandle, platformFileHandle, type SeenFile } from './file-handle.ts';

export interface KeptFile {
  handle?: FileSystemFileHandle;
  /** Instead of `handle`, in the desktop program. */
  hostFile?: HostFile;
  /** Absent in older records. */
  seen?: SeenFile;
}

export function keptFile(handle: FileHandle | undefined): KeptFile {
  return { handle: handle?.native, hostFile: handle?.hostFile, seen: handle?.seen };
}

export function fileOf({ handle: native, hostFile, seen }: KeptFile): FileHandle | undefined {
  const handle = native
    ? platformFileHandle(native)
    : hostFile && desktopBridge && desktopFileHandle(desktopBridge, hostFile);
  return handle ? Object.assign(handle, { seen }) : undefined;
}

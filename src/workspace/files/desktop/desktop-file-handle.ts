/** The file behind a document that the desktop host opened: saving goes back to the host, which writes it. */

import type { DesktopBridge, OpenedFile } from '../../../preload/bridge.ts';
import { chunkWriter } from '../chunk-writer.ts';
import type { FileHandle } from '../file-handle.ts';

/** Files of the same name may lie in different folders. */
const paths = new WeakMap<FileHandle, string>();

export function desktopFileHandle(bridge: Pick<DesktopBridge, 'save'>, { name, path, bytes }: OpenedFile): FileHandle {
  let current = bytes;
  const handle: FileHandle = {
    kind: 'file',
    name,
    readFile: async () => new File([current as Uint8Array<ArrayBuffer>], name, { type: 'application/pdf' }),
    openWriter: async () =>
      chunkWriter(async (written) => {
        await bridge.save(path, written);
        current = written;
      }),
    sameFileAs: async (other) => paths.get(other) === path,
  };
  paths.set(handle, path);
  return handle;
}

/** The file behind a document that the desktop host opened: reading and saving go through the host. */

import type { DesktopBridge, HostFile, OpenedFile } from '../../../preload/bridge.ts';
import { chunkWriter } from '../chunk-writer.ts';
import type { FileHandle } from '../file-handle.ts';

type FileBridge = Pick<DesktopBridge, 'save' | 'reread' | 'look'>;

export function fileFromHost({ name, bytes, modified }: OpenedFile): File {
  const type = /\.pdf$/i.test(name) ? 'application/pdf' : '';
  return new File([bytes as Uint8Array<ArrayBuffer>], name, { type, lastModified: modified });
}

const placeOf = (file: HostFile | undefined) => file && (file.place ?? file.path);

/** Also for a file from an earlier start. */
export function desktopFileHandle(bridge: FileBridge, { path, ticket, place }: HostFile): FileHandle {
  const hostFile: HostFile = { path, ticket, place };
  return {
    kind: 'file',
    name: path.split(/[\\/]/).at(-1)!,
    hostFile,
    async readFile() {
      const opened = await bridge.reread({ path, ticket });
      hostFile.place = opened.place;
      return fileFromHost(opened);
    },
    async look() {
      const { modified, size } = await bridge.look({ path, ticket });
      return { lastModified: modified, size };
    },
    openWriter: async () => chunkWriter(async (written) => void (await bridge.save(path, written))),
    // Files of the same name may lie in different folders, and one file can be reached by several names.
    sameFileAs: async (other) => placeOf(other.hostFile) === placeOf(hostFile),
  };
}

/** Finds the file of a document again that came from a server before the program was started anew. */

import { type FileHandle, type ServerFile, WriteError } from '../files/file-handle.ts';
import { cloudFileHandle } from './cloud-file-handle.ts';
import { cloudStore, connectionTo } from './cloud-store.ts';
import { cloudClient } from './webdav-client.ts';

/** Fails when the person isn't connected to that server. */
export async function reachCloudFile(file: ServerFile): Promise<FileHandle> {
  await cloudStore.getState().load();
  const connection = connectionTo(file);
  if (!connection) {
    throw new WriteError(
      `${file.name} liegt auf ${new URL(file.url).host}, und Parvela ist dort nicht mehr angemeldet.`,
    );
  }
  return cloudFileHandle(cloudClient(connection), file, file.version, undefined);
}

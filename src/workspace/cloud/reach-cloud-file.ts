/** Finds the file of a document again that came from a server before the program was started anew. */

import type { FileHandle, ServerFile } from '../files/file-handle.ts';
import { cloudFileHandle } from './cloud-file-handle.ts';
import { cloudStore, loginFor } from './cloud-store.ts';
import { cloudClient } from './webdav-client.ts';

/** Fails when the person isn't connected to that server. */
export async function reachCloudFile(file: ServerFile): Promise<FileHandle> {
  await cloudStore.getState().load();
  return cloudFileHandle(cloudClient(loginFor(file)), file, file.version, undefined);
}

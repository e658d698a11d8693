/** Which files of a server Parvela opens, and how they become documents. */

import { documentStore } from '../documents/document-store.ts';
import { openOnce } from '../files/already-open.ts';
import { openDocumentBytes } from '../files/open-document.ts';
import { openFiles } from '../files/open-files.ts';
import { cloudFileHandle } from './cloud-file-handle.ts';
import type { WebDavClient } from './webdav-client.ts';
import type { CloudEntry } from './webdav-xml.ts';

const CLOUD_FILE_PATTERN = /\.(pdf|png|jpe?g|txt|md|html?|docx|odt|xlsx|ods|pptx|odp|xml)$/i;

/** What the browser lists: folders, and files that Parvela opens, whose name holds the searched text. */
export function visibleEntries(entries: readonly CloudEntry[], search: string): CloudEntry[] {
  // Some systems name files with "u" and its dots as two signs.
  const plain = (name: string) => name.normalize('NFC').toLocaleLowerCase('de');
  const text = plain(search.trim());
  return entries.filter(({ folder, name }) => (folder || CLOUD_FILE_PATTERN.test(name)) && plain(name).includes(text));
}

interface ReadCloudFile {
  bytes: Uint8Array;
  etag?: string;
}

/** A PDF is saved back to the server; anything else becomes a new document. */
export async function openCloudFile(client: WebDavClient, entry: CloudEntry, file: ReadCloudFile): Promise<void> {
  const { name, type } = entry;
  const { bytes } = file;
  if (!/\.pdf$/i.test(name) && type !== 'application/pdf') {
    await openFiles([{ file: new File([bytes as Uint8Array<ArrayBuffer>], name, { type }) }]);
    return;
  }
  // Browsers hide the answer's version unless the server shows it. The listed one can only be older, never newer.
  const handle = cloudFileHandle(client, entry, file.etag ?? entry.etag, bytes);
  const id = await openOnce(handle, bytes, () => openDocumentBytes(name, bytes, { handle }));
  if (id) documentStore.getState().activate(id);
}

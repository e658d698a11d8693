/** What can be done with an earlier state of a document. */

import { isConfidential, type OpenDocument, toggleTool } from '../../documents/document-store.ts';
import { runDocumentTask } from '../../documents/document-task.ts';
import { bytesOfState } from '../../documents/drawing-steps.ts';
import { replaceDocumentBytes } from '../../documents/edit-document.ts';
import { handOffForCompare } from '../../documents/versions/compare-handoff.ts';
import type { VersionEntry } from '../../documents/versions/version-entries.ts';
import { readFileBytes } from '../../files/files.ts';
import { openDocumentBytes, reportUnreadable } from '../../files/open-document.ts';

/**
 * A version may hold its content as a Blob, which is read as it is. Otherwise bytes and input go
 * to bytesOfState together, with the password at hand.
 */
const bytesOfVersion = ({ bytes, input }: VersionEntry, password?: string): Promise<Uint8Array> =>
  bytes instanceof Blob ? readFileBytes(bytes) : bytesOfState({ bytes, input }, password);

export async function compareWithVersion({ id, password }: OpenDocument, version: VersionEntry): Promise<void> {
  // The bytes are awaited before anything is handed over, so a version that can't be read rejects
  // here and leaves the compare tool untouched.
  handOffForCompare(id, { name: version.fileName, bytes: await bytesOfVersion(version, password) });
  toggleTool(id, 'compare');
}

/** The states of a protected document are plain after its first edit, so the copy takes the protection along. */
export async function openVersion(doc: OpenDocument, version: VersionEntry): Promise<void> {
  const { fileName } = version;
  const bytes = await bytesOfVersion(version, doc.password);
  const options = { dirty: true, protection: doc.protection, confidential: isConfidential(doc) };
  await openDocumentBytes(fileName, bytes, options).catch((error) => reportUnreadable(fileName, error));
}

export function restoreVersion({ id }: OpenDocument, version: VersionEntry): Promise<void> {
  const { restoreLabel, file } = version;
  // The password is taken from what the task passes in, not from the document given to this
  // function. The version's file goes along, so that a state from before a redaction gets its own
  // name and handle back.
  return runDocumentTask(id, 'Wiederherstellen', async ({ password }) =>
    replaceDocumentBytes(id, await bytesOfVersion(version, password), restoreLabel, undefined, file),
  );
}
